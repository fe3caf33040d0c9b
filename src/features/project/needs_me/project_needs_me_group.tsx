/*
 * Turns the items of the queue into cards and ties the actions of each card to its task id.
 * Opening, sending and acknowledging go to the queue, whose changed items then render the group
 * again. A failed send ends here as a report to the member, and some refusals also ask the caller
 * for fresh questions.
 */
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useValue } from '../../../core/use_value';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { useReports } from '../../../widgets/overlays/use_reports';
import type { ProjectPerson } from '../people/project_people';
import { failTextOf } from '../task/project_task_fail_text';
import type { NeedsMeQueue } from './needs_me_queue';
import * as NeedsMeText from './needs_me_text';
import { ProjectNeedsMeCard } from './project_needs_me_card';
import styles from './project_needs_me_shelf.module.css';

/** The questions to the member, one card each. */
export function ProjectNeedsMeGroup({
  queue,
  personOf,
  onOpen,
  onOutdated,
}: {
  queue: NeedsMeQueue;
  personOf: (memberId: string) => ProjectPerson;
  onOpen: (taskId: string) => void;
  /** The questions are no longer what they were. */
  onOutdated: () => void;
}) {
  const items = useValue(queue.items);
  const reports = useReports();
  // Catches what the queue throws, since the card calls it with void and nobody else would handle
  // the rejection.
  const send = async (taskId: string) => {
    try {
      await queue.send(taskId);
    } catch (error) {
      // Only a final API error is a refusal with its own text. Anything else, such as a lost
      // connection, gets the general words that ask to try again.
      const isRefused = error instanceof KelvoApiError && error.isFinal;
      const refusal = isRefused ? failTextOf(error, 'reply') : undefined;
      reports.failed(refusal?.text ?? '没能发出回答，请检查网络后重试');
      // A refusal has to ask for it: after a general failure the questions stay as they are.
      if (refusal?.refresh) onOutdated();
    }
  };
  return items.map((item) => {
    const { ask, route, isBorn, isLeaving } = item;
    const { taskId, assigneeId } = ask.task;
    // An item that leaves stays in the list until its row has closed and onGone tells the queue.
    // The task id as key keeps a card's state with its question when others come or go.
    return (
      <RowCollapse key={taskId} born={isBorn} leaving={isLeaving} onGone={() => queue.gone(taskId)}>
        <div className={styles.card} data-testid={`needs-me-row:${taskId}`}>
          <ProjectNeedsMeCard
            item={item}
            person={assigneeId ? personOf(assigneeId) : undefined}
            via={NeedsMeText.viaOf(ask, route, (id) => personOf(id).name)}
            onOpenCard={() => queue.open(taskId)}
            onOpenTask={() => onOpen(taskId)}
            onSend={() => void send(taskId)}
            onAcknowledge={() => queue.acknowledge(taskId)}
          />
        </div>
      </RowCollapse>
    );
  });
}
