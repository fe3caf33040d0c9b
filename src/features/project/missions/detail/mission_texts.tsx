/*
 * Shows the two long texts of a mission as Markdown: the closing summary and the goal. The summary
 * is a derived value that is undefined until there is something to show, and its place on the page
 * receives that value. The goal section always stands, with a placeholder when there is no
 * description.
 */
import { formatDateTime } from '../../../../core/time_stamp_util';
import { KelvoMarkdownView } from '../../../../widgets/markdown/kelvo_markdown_view';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { TaskPlace } from '../../task/task_place';
import type { MissionPartProps } from './mission_part';
import styles from './mission_texts.module.css';
import { useMissionNames } from './use_mission_names';

/** What the coordinator says of a completed mission. */
export function MissionSummary({ controller, detail: { mission } }: MissionPartProps) {
  const { personOf } = useMissionNames(controller);
  const { missionId, status, summary, completedAt, updatedAt, coordinatorAgentId } = mission;
  // Needs both the completed status and a text, so a summary on a mission that still runs stays
  // hidden. A mission without completedAt is dated by its last update instead.
  const shows =
    status === 'completed' && summary
      ? {
          summary,
          name: personOf(coordinatorAgentId, true).name,
          at: formatDateTime(completedAt ?? updatedAt),
        }
      : undefined;
  return (
    <TaskPlace shows={shows}>
      {(shown) => (
        <KelvoGroupSection title="Mission 汇总">
          <div className={styles.text} data-testid="mission-summary">
            <p className={styles.by}>
              <b>{shown.name}</b>的汇总 · {shown.at}
            </p>
            <KelvoMarkdownView messageId={`mission-summary-${missionId}`} text={shown.summary} />
          </div>
        </KelvoGroupSection>
      )}
    </TaskPlace>
  );
}

export function MissionGoal({ detail: { mission } }: MissionPartProps) {
  const { missionId, description } = mission;
  return (
    <KelvoGroupSection title="目标">
      <div className={styles.text}>
        {description ? (
          <KelvoMarkdownView messageId={`mission-goal-${missionId}`} text={description} />
        ) : (
          <p className={styles.none}>（无描述）</p>
        )}
      </div>
    </KelvoGroupSection>
  );
}
