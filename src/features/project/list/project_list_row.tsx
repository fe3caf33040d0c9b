/*
 * Draws one row of the project list: tile, name, progress, owner line and a strip of counts. The
 * counts are derived once per render, and the same object feeds both the visible marks and the
 * sentence for screen readers, so a change in how they are counted reaches both. The strip shows
 * just the figures above zero.
 */
import type { ReactNode } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { ContentSwap, TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import type { ProjectView } from '../../../protocol/project';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ProjectProgressRing } from '../marks/project_progress_ring';
import { ProjectTile } from '../marks/project_tile';
import { useOwnerName } from '../use_owner_name';
import styles from './project_list_row.module.css';
import * as ProjectRowTexts from './project_row_texts';

/** A project of the list, with how far it is and what goes on in it. */
export function ProjectListRow({
  project,
  selected,
  divided,
  onOpen,
}: {
  project: ProjectView;
  /** It stands beside the list. */
  selected: boolean;
  divided: boolean;
  /** Absent for a row on its way out. */
  onOpen?: (project: ProjectView) => void;
}) {
  const { projectId, name, memberCount } = project;
  // Shown under the name and also spoken as the second part of the row's label.
  const sub = `${useOwnerName(project.orgId)} · ${memberCount} 成员`;
  // Undefined for a project without task counts: the row then has neither ring nor strip, even if
  // questions wait for the member. The ring also needs a total above zero, which avoids dividing 0
  // by 0; 4 done of 8 fill it by 0.5.
  const counts = ProjectRowTexts.countsOf(project);
  // Flags that are false turn into undefined so that React leaves the attribute out.
  // `data-divided={false}` would be written as "false" and still match a selector for the
  // attribute's presence. Without `onOpen` the row gets no click handler.
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      aria-label={ProjectRowTexts.spokenRow(name, sub, counts)}
      aria-current={selected || undefined}
      data-divided={divided || undefined}
      data-testid={`project-row-${projectId}`}
      onClick={onOpen && (() => onOpen(project))}
    >
      <span className={styles.tile}>
        <ProjectTile projectId={projectId} name={name} size="medium" />
      </span>
      <span className={styles.texts}>
        <span className={styles.head}>
          <TextSwap text={name} className={styles.name} data-testid="project-row-name" />
          {counts && counts.total > 0 && (
            <ArriveFade className={styles.progress}>
              <ProjectProgressRing
                size={18}
                value={counts.done / counts.total}
                className={styles.ring}
                data-testid="project-row-ring"
              />
              {counts.done}/{counts.total}
            </ArriveFade>
          )}
        </span>
        <span className={styles.sub}>{sub}</span>
        {counts && <Strip counts={counts} />}
      </span>
    </Pressable>
  );
}

function Strip({ counts }: { counts: ProjectRowTexts.ProjectRowCounts }) {
  // `queued` is already 0 here whenever `waitingMe` is above 0, because `countsOf` hides the queue
  // then. With 2 questions, 7 queued and 1 alert, the strip shows the questions and the alert.
  const { waitingMe, running, queued, alert } = counts;
  // No wrapper is left behind when there is nothing to say, so the fade mounts together with the
  // first count. Inside it the swap key changes when the first question comes or the last one
  // goes, not when 1 becomes 2.
  if (waitingMe + running + queued + alert === 0) return null;
  return (
    <ArriveFade>
      <ContentSwap swapKey={waitingMe > 0}>
        <span className={styles.strip}>
          {waitingMe > 0 && (
            <span className={styles.waiting} data-testid="project-row-waiting-me">
              {ProjectRowTexts.waitingMeText(waitingMe)}
            </span>
          )}
          {running > 0 && (
            <Count mark={<i className={styles.running} />}>
              {ProjectRowTexts.runningText(running)}
            </Count>
          )}
          {queued > 0 && (
            <Count mark={<i className={styles.queued} />}>
              {ProjectRowTexts.queuedText(queued)}
            </Count>
          )}
          {alert > 0 && (
            <span className={styles.alert}>
              <Count mark={<KelvoLineIcon kind="triangleAlert" size={12} />}>
                {ProjectRowTexts.alertText(alert)}
              </Count>
            </span>
          )}
        </span>
      </ContentSwap>
    </ArriveFade>
  );
}

/**
 * Sets a mark before its text. Whether a count is worth showing is decided by the caller.
 */
function Count({ mark, children }: { mark: ReactNode; children: ReactNode }) {
  return (
    <span className={styles.count}>
      {mark}
      {children}
    </span>
  );
}
