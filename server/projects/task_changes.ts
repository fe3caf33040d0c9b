import { ApiError } from '../core/api_error';
import type { User } from '../world/user';
import type { World } from '../world/world';
import { previewOf } from './preview';
import { inputOptions, routeKindOf } from './question_view';
import type { Task, TaskQuestion } from './records';
import { blockersOf, isOpen, tasksOf } from './task_rules';
import { downstreamOf } from './task_view';
import { tellTask } from './telling';

export const stateChanged = (message: string) => new ApiError(400, 'PROJECT_INVALID', message);

export type NewTask = Pick<Task, 'projectId' | 'title' | 'content' | 'creatorId'> & Partial<Task>;

/** A task with everything that it does not start with left empty. */
export const newTask = (world: World, given: NewTask): Task => {
  const now = Date.now();
  // The given fields come last and win over these defaults, even over the id and the times.
  const task: Task = {
    taskId: world.ids.next('task'),
    status: 'todo',
    blockedBy: [],
    workedMs: 0,
    holdAfterDone: false,
    artifacts: [],
    notes: [],
    events: [],
    contentRev: 0,
    createdAt: now,
    updatedAt: now,
    ...given,
  };
  world.tasks.set(task.taskId, task);
  return task;
};

/**
 * Puts an agent's task into its queue, unless it waits for another; it begins at once when the agent is free. People
 * choose for themselves.
 */
export function enqueue(world: World, task: Task, by: User): void {
  if (!task.assigneeId || !world.agents.has(task.assigneeId) || task.status !== 'todo') return;
  if (blockersOf(world, task).length > 0) return;
  // Counted before the status changes, or the task would count itself. With one running and one
  // queued the position is 2; with none ahead it is left out.
  const before = tasksOf(world, task.projectId).filter(
    (one) => one.assigneeId === task.assigneeId && ['queued', 'in_progress'].includes(one.status),
  );
  task.status = 'queued';
  task.queueOrder = Date.now();
  tellTask(world, task, by.id, 'queued', { queuePosition: before.length || undefined });
  startNext(world, task.projectId, task.assigneeId);
}

/** Starts the first task in an agent's queue that nothing holds up, unless it is busy with another. */
export function startNext(world: World, projectId: string, assigneeId: string): void {
  if (!world.agents.has(assigneeId)) return;
  const own = tasksOf(world, projectId).filter((task) => task.assigneeId === assigneeId);
  // A task that waits for an answer is still in progress, so its agent counts as busy and starts
  // nothing else.
  if (own.some((task) => task.status === 'in_progress')) return;
  const next = own
    .filter((task) => task.status === 'queued' && blockersOf(world, task).length === 0)
    .sort((a, b) => (a.queueOrder ?? 0) - (b.queueOrder ?? 0))[0];
  if (next) start(world, next, assigneeId, true);
}

export function start(world: World, task: Task, actorId: string, autoStarted: boolean): void {
  task.status = 'in_progress';
  // Keeps the first start if there was one, while the clock below begins a new stretch.
  task.startedAt ??= Date.now();
  task.workingSince = Date.now();
  tellTask(world, task, actorId, 'started', { autoStarted });
}

/** Stops the clock and keeps what was worked so far. */
export function pause(task: Task): void {
  // A second pause adds nothing. With 60,000 ms kept and a stretch of 120,000 ms, workedMs becomes
  // 180,000.
  if (task.workingSince === undefined) return;
  task.workedMs += Date.now() - task.workingSince;
  task.workingSince = undefined;
}

/** Works on, unless something else holds the task up. */
export function resume(task: Task): void {
  if (task.question || task.execAlert || task.wantedResources) return;
  // A clock that runs already keeps its beginning; setting it anew would lose the time since then.
  task.workingSince ??= Date.now();
}

export function ask(world: World, task: Task, question: Omit<TaskQuestion, 'since'>): void {
  // Time spent waiting for the answer doesn't count as work; the status stays as it is.
  pause(task);
  task.question = { ...question, since: Date.now() };
  tellTask(world, task, task.assigneeId ?? task.creatorId, 'inputRequested', {
    question: question.text,
    inputOptions: inputOptions(question),
    inputTargetName: world.user(question.targetId).name,
    routeKind: routeKindOf(question),
    targetId: question.targetId,
  });
}

export function answer(
  world: World,
  task: Task,
  by: User,
  replyText: string,
  detail: Readonly<Record<string, unknown>> = {},
): void {
  // Read before the question is cleared, since the reply and the waiting time are made from it.
  const { text: question = '', since = Date.now() } = task.question ?? {};
  task.question = undefined;
  task.workingSince = Date.now();
  task.lastInputReply = {
    question,
    replyText,
    responderId: by.id,
    responderName: by.name,
    repliedAt: Date.now(),
  };
  tellTask(world, task, by.id, 'inputReplied', {
    question,
    replyText,
    durationMs: Date.now() - since,
    ...detail,
  });
}

export function complete(world: World, task: Task, by: User, summary: string): void {
  if (!isOpen(task)) throw stateChanged('任务已经结束');
  pause(task);
  task.status = 'done';
  task.doneAt = Date.now();
  task.summary = summary;
  task.question = undefined;
  task.execAlert = undefined;
  tellTask(world, task, by.id, 'completed', { summaryPreview: previewOf(summary) });
  // Holding makes sense only if an open task depends on this one. The task is done either way, but
  // when held, moveOn is left to release.
  if (task.holdAfterDone && downstreamOf(world, task).some(isOpen)) {
    task.heldSince = Date.now();
    tellTask(world, task, by.id, 'held');
  } else moveOn(world, task, by);
}

export function release(world: World, task: Task, by: User, note?: string): string[] {
  // heldSince marks a hold that is still on, so a second release fails here and starts nothing
  // twice.
  if (task.heldSince === undefined) throw stateChanged('任务已经放行');
  const at = Date.now();
  const heldMs = at - task.heldSince;
  task.holdRelease = { at, byId: by.id, note, heldMs, reworkTaskIds: [], auto: false };
  task.heldSince = undefined;
  tellTask(world, task, by.id, 'released', { note, durationMs: heldMs });
  moveOn(world, task, by);
  // Returns every task that depends on this one, whether or not it could begin.
  return downstreamOf(world, task).map((one) => one.taskId);
}

/** `causeTaskId`: the task whose end takes this one along. */
export function cancel(world: World, task: Task, by: User, causeTaskId?: string): void {
  if (!isOpen(task)) throw stateChanged('任务已经结束');
  pause(task);
  task.status = 'cancelled';
  task.question = undefined;
  // Told before moveOn, so the cancellation is reported ahead of the starts that it leads to.
  tellTask(world, task, by.id, 'cancelled', { causeTaskId });
  moveOn(world, task, by);
}

/** The assignee takes the next task, and tasks that waited for this one may begin. */
function moveOn(world: World, task: Task, by: User): void {
  // Dependent tasks are queued first, then the assignee picks from its queue. The second call is
  // needed even without dependents, since this task's end has freed the assignee.
  for (const next of downstreamOf(world, task)) enqueue(world, next, by);
  if (task.assigneeId) startNext(world, task.projectId, task.assigneeId);
}
