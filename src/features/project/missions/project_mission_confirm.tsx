/*
 * Shows a dialog on the root page stack and resolves to whether the member agreed to cancel the
 * mission. The page's `pop` carries the button's answer back to the awaiting caller; the
 * cancelling itself is left to that caller. The figures in the text come from `countsOf`, while
 * the list can show only loaded tasks, so the difference is told in a last row.
 */
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import type { PageEntry } from '../../../motion/pages/page_stack';
import type { MissionDetail } from '../../../protocol/mission';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { AlertButton, AlertCard } from '../../../widgets/overlays/alert_parts';
import { alertBarrier } from '../../../widgets/overlays/kelvo_overlays';
import { PersonPicture } from '../cards/person_picture';
import type { ProjectPerson } from '../people/project_people';
import * as ProjectMissionCancel from './project_mission_cancel';
import styles from './project_mission_confirm.module.css';

type PersonOf = (memberId: string) => ProjectPerson;

/** Asks before a mission is cancelled, and lists the tasks that end with it. */
export function useConfirmMissionCancel(): (
  detail: MissionDetail,
  personOf: PersonOf,
) => Promise<boolean> {
  const stack = useRootStack();
  return async (detail, personOf) => {
    // Waits until the dialog is gone.
    const answer = await stack.push(
      MotionRoutes.dialog<boolean>(
        (page) => <Confirm page={page} detail={detail} personOf={personOf} />,
        alertBarrier,
      ),
    );
    // A dialog closed without an answer counts as a no.
    return answer ?? false;
  };
}

function Confirm({
  page,
  detail,
  personOf,
}: {
  page: PageEntry<boolean>;
  detail: MissionDetail;
  personOf: PersonOf;
}) {
  const { mission } = detail;
  const tasks = ProjectMissionCancel.cancelOpenOrdered(detail.tasks);
  const { open, running, done } = countsOf(detail);
  // With 5 open by the counts and 3 of them loaded, the last row tells of 2 more. Zero or less,
  // when the counts lag behind the tasks, shows no such row.
  const unlisted = open - tasks.length;
  // Focus starts on the button that keeps the mission, so a hasty Enter doesn't cancel it.
  return (
    <AlertCard>
      <h2 className={styles.title}>{ProjectMissionCancel.confirmTitle(mission)}</h2>
      <div className={styles.body} data-testid="mission-confirm-body">
        <p>{ProjectMissionCancel.confirmLead(open, running)}</p>
        {tasks.length > 0 && (
          <ul className={styles.tasks}>
            {tasks.map((task) => (
              <Task key={task.taskId} task={task} personOf={personOf} />
            ))}
            {unlisted > 0 && (
              <li className={styles.more} data-testid="mission-confirm-more">
                {ProjectMissionCancel.confirmMore(unlisted)}
              </li>
            )}
          </ul>
        )}
        <p className={styles.cap}>
          {ProjectMissionCancel.confirmCap({
            hasCard: mission.cardMessageId !== undefined,
            done,
            anyOpen: open > 0,
          })}
        </p>
      </div>
      <div className={styles.buttons}>
        <AlertButton label="再想想" tone="neutral" autoFocus onClick={() => page.pop(false)} />
        <AlertButton label="取消 Mission" tone="danger" onClick={() => page.pop(true)} />
      </div>
    </AlertCard>
  );
}

/** The counts know of tasks that are not loaded. */
function countsOf({ counts, tasks }: MissionDetail) {
  if (counts) {
    const { todo, queued, inProgress, done } = counts;
    return { open: todo + queued + inProgress, running: inProgress, done };
  }
  // Without counts the loaded tasks are all there is to go by. `open` is then the length of the
  // very list that `Confirm` shows, so nothing is left unlisted.
  const countOf = (status: string) => tasks.filter((task) => task.status === status).length;
  return {
    open: ProjectMissionCancel.cancelOpenOrdered(tasks).length,
    running: countOf('in_progress'),
    done: countOf('done'),
  };
}

function Task({ task, personOf }: { task: ProjectTaskView; personOf: PersonOf }) {
  const { assigneeId, status, title } = task;
  // `undefined` leaves the `data-running` attribute out; `false` would be written as the text
  // "false", which a selector for the bare attribute still matches.
  return (
    <li className={styles.task}>
      <PersonPicture person={assigneeId ? personOf(assigneeId) : undefined} size={20} />
      <span className={styles.name}>{title}</span>
      <span className={styles.via} data-running={status === 'in_progress' || undefined}>
        {ProjectMissionCancel.confirmVia(task)}
      </span>
    </li>
  );
}
