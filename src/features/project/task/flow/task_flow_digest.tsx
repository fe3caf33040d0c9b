/*
 * Tells of the work through the task's events, with a foot that depends on whether the work is
 * over. Events from the snapshot pass through `ledgerLine`, which drops those not about the work,
 * and the rest become rows in their given order.
 */
import { useValue } from '../../../../core/use_value';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { DateTime } from '../../../../widgets/date_time';
import { ProjectEventIcon } from '../../marks/project_event_icon';
import type { TaskPartProps } from '../task_part';
import { useTaskPeople } from '../use_task_people';
import { activityContext } from './activity_context';
import { ProjectTaskClampText } from './clamp_text';
import { EventsMissing } from './events_missing';
import { FlowCard, FlowStateRow } from './flow_section';
import { ledgerLine, ledgerTime } from './ledger_line';
import styles from './task_flow_digest.module.css';

/** The work as the task's events tell of it. */
export function TaskFlowDigest({
  controller,
  task,
  isOver,
}: TaskPartProps & { task: ProjectTaskView; isOver: boolean }) {
  const events = useValue(controller.snapshot)?.events;
  const { knownNameOf } = useTaskPeople(controller);
  const context = activityContext(events ?? [], { task, knownNameOf });
  // Each event gives one row or none: of 'started', an unknown kind and 'execAlert', two rows
  // remain.
  const rows = (events ?? []).flatMap((event) => {
    const line = ledgerLine(event, context);
    return line ? { event, line } : [];
  });
  // Used only once the events are there; until then `EventsMissing` stands in the card, and the
  // end foot is left out as there are no rows.
  const none = isOver ? '本任务没有留下执行记录' : '暂无执行事件';
  return (
    <>
      <FlowCard>
        {!events && <EventsMissing controller={controller} />}
        {events && rows.length === 0 && <FlowStateRow text={none} />}
        {rows.map(({ event: { eventId, event: kind, ts }, line }) => (
          <div key={eventId} className={styles.row}>
            <ProjectEventIcon event={kind} />
            <div className={styles.text}>
              <ProjectTaskClampText {...line} />
            </div>
            <time>{ledgerTime(ts)}</time>
          </div>
        ))}
      </FlowCard>
      {isOver ? (
        rows.length > 0 && <EndFoot task={task} />
      ) : (
        <OwnerFoot task={task} knownNameOf={knownNameOf} />
      )}
    </>
  );
}

function EndFoot({ task: { status, doneAt, updatedAt } }: { task: ProjectTaskView }) {
  // `doneAt` counts only for a done task. A cancelled task, or a done one without that time, falls
  // back to `updatedAt`.
  const endedAt = (status === 'done' && doneAt) || updatedAt;
  return (
    <p className={styles.foot}>
      执行已结束 · <DateTime at={endedAt} />
    </p>
  );
}

/**
 * Shown while the work is not over, even before any event has come. An assignee whose name is not
 * known appears by id.
 */
function OwnerFoot({
  task: { assigneeId },
  knownNameOf,
}: {
  task: ProjectTaskView;
  knownNameOf: (id: string | undefined) => string | undefined;
}) {
  return (
    <p className={styles.foot}>
      执行过程实况仅 <b>{knownNameOf(assigneeId) ?? assigneeId}</b> 的所属人可见 ·
      关键事件按事件账呈现
    </p>
  );
}
