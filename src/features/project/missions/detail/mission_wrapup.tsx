/*
 * Shows the card for the stage between the last task and the coordinator's summary. wrapupOf
 * decides from the mission, the names and the current day whether there is anything to say; the
 * right to nudge is added to its result, and the card draws from that combined value. A nudge goes
 * straight to the repository.
 */
import { useToday } from '../../../../core/use_today';
import { ContentSwap } from '../../../../motion/content_swap';
import { TaskPlace } from '../../task/task_place';
import { ProjectNudgeButton } from '../project_nudge_button';
import { wrapupOf } from './mission_facts';
import type { MissionPartProps } from './mission_part';
import styles from './mission_wrapup.module.css';
import { useMayEnd } from './use_may_end';
import { useMissionNames } from './use_mission_names';

/** All tasks have ended, and the coordinator is still to sum up. */
export function MissionWrapup({ controller, detail }: MissionPartProps) {
  const { memberId, missionId, repository } = controller;
  const names = useMissionNames(controller);
  const mayNudge = useMayEnd(controller);
  const wrapup = wrapupOf({ detail, memberId, names }, useToday());
  // The && keeps undefined as it is; spreading it would give an object holding just mayNudge, and
  // the place would be told to show. Without the right to nudge, the text still shows but the
  // button does not.
  return (
    <TaskPlace shows={wrapup && { ...wrapup, mayNudge }} arrival="grow" steady>
      {(shown) => (
        <div className={styles.place}>
          <div className={styles.card} data-testid="mission-wrapup">
            <div className={styles.text} role="status">
              <ContentSwap swapKey={shown.text} data-testid="mission-wrapup-say">
                <p>{shown.text}</p>
              </ContentSwap>
            </div>
            {shown.mayNudge && (
              <ProjectNudgeButton
                wrapup={shown.wrapup}
                coordinatorName={shown.coordinatorName}
                onNudge={() => repository.nudgeMissionWrapup(missionId, shown.wrapup)}
              />
            )}
          </div>
        </div>
      )}
    </TaskPlace>
  );
}
