/*
 * Draws the head of a task from its props alone: project, title, creator, time of creation and, if
 * there is one, the conversation behind it. Names must have been looked up by the caller.
 */
import { DateTime } from '../../../../widgets/date_time';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { PersonPicture } from '../../cards/person_picture';
import { ProjectTile } from '../../marks/project_tile';
import type { ProjectPerson } from '../../people/project_people';
import styles from './task_identity_section.module.css';

export interface TaskIdentity {
  readonly projectId: string;
  readonly projectName: string;
  readonly title: string;
  readonly creator: ProjectPerson;
  readonly createdAt: number;
  /** The conversation that it came from; empty when its name is not known. */
  readonly sourceName: string | undefined;
}

/**
 * `sourceName` has three cases. Undefined leaves the last line out, an empty name keeps the line
 * but falls back to the general word 会话, and a real name is quoted as it is. This is why the line
 * is tested against undefined while its text uses `||`; a plain truth test on the line would lose
 * the middle case.
 */
export function TaskIdentitySection({
  projectId,
  projectName,
  title,
  creator,
  createdAt,
  sourceName,
}: TaskIdentity) {
  return (
    <div className={styles.section}>
      <ProjectTile projectId={projectId} name={projectName} size="medium" />
      <div className={styles.text}>
        <div className={styles.project}>任务 · {projectName}</div>
        <h2 className={styles.title}>{title}</h2>
        <div className={styles.line}>
          <PersonPicture person={creator} size={16} />
          <b>{creator.name}</b>
          <span>
            创建于 <DateTime at={createdAt} />
          </span>
        </div>
        {sourceName !== undefined && (
          <div className={styles.line}>
            <KelvoLineIcon kind="msgCircle" size={12} />
            <span>来自「{sourceName || '会话'}」的对话</span>
          </div>
        )}
      </div>
    </div>
  );
}
