import type { MissionCardPayload, MissionCardTaskRow } from '../../../protocol/card_payloads';

const most = 8;

/** What there is room for: tasks that are still open come before the others, all in the order of the card. */
export function visibleRows(tasks: readonly MissionCardTaskRow[]): readonly MissionCardTaskRow[] {
  if (tasks.length <= most) return tasks;
  const open = tasks.filter(isOpen);
  const closed = tasks.filter((task) => !isOpen(task));
  const shown = new Set([...open, ...closed].slice(0, most));
  return tasks.filter((task) => shown.has(task));
}

/** What a newer version of a card brought, for the member to notice. */
export interface MissionCardChanges {
  /** Another number for each version that has any. */
  readonly version: number;
  readonly taskIds: ReadonlySet<string>;
  readonly status: boolean;
}

export const noChanges: MissionCardChanges = { version: 0, taskIds: new Set(), status: false };

export function changesBetween(
  before: MissionCardPayload,
  after: MissionCardPayload,
): MissionCardChanges {
  const known = new Map(before.tasks.map((task) => [task.taskId, stateOf(task)]));
  const changed = after.tasks.filter((task) => known.get(task.taskId) !== stateOf(task));
  return {
    version: after.version,
    taskIds: new Set(changed.map(({ taskId }) => taskId)),
    status: before.status !== after.status,
  };
}

export function isBlocked({ status, blockedByCount = 0 }: MissionCardTaskRow): boolean {
  return status === 'todo' && blockedByCount > 0;
}

function isOpen({ status }: MissionCardTaskRow): boolean {
  return status !== 'done' && status !== 'cancelled';
}

/** Two states that the member can tell apart give two texts. */
function stateOf(task: MissionCardTaskRow): string {
  const { status, autoStarted, waitingInput, blockedByCount = 0 } = task;
  return [status, autoStarted, waitingInput, blockedByCount > 0].join();
}
