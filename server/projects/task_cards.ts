/*
 * Posts cards about tasks to a project's group and keeps the posted ones current. A card is a
 * snapshot taken when it is posted; later events rewrite its payload in two independent ways. Live
 * cards get the present state of the task, and cards with a waiting question get what became of
 * it.
 */
import type { CardPayload } from '../world/message';
import { post, updateCards } from '../world/posting';
import type { World } from '../world/world';
import { previewOf } from './preview';
import type { Task } from './records';

/** Tells the first group of the project what happened; the card goes on to follow its task. */
export function postTaskCard(
  world: World,
  task: Task,
  actorId: string,
  event: string,
  detail: Readonly<Record<string, unknown>> = {},
): void {
  const project = world.projects.get(task.projectId);
  // A Map keeps the order of insertion, so this is the group bound earliest of those still there.
  // A project without groups gets no card.
  const channel = world.channels.get([...(project?.channels.keys() ?? [])][0] ?? '');
  if (!project || !channel) return;
  const actor = world.user(actorId);
  post(world, channel, actor, {
    msgType: 'projectTaskCard',
    text: `[任务] ${task.title}`,
    cardPayload: {
      projectId: project.id,
      projectName: project.name,
      taskId: task.taskId,
      taskTitle: task.title,
      event,
      actorId,
      actorName: actor.name,
      actorAvatar: actor.avatar,
      question: task.question?.text,
      inputState: task.question && 'waiting',
      live: true,
      ts: Date.now(),
      version: 1,
      ...presentOf(world, task),
      ...detail,
    },
  });
}

/** Brings the cards that follow the task up to date, and those that wait for an answer about it. */
export function updateTaskCards(world: World, task: Task, actorId: string, event: string): void {
  // For 'inputRequested' this has to run before the new question's card is posted: that card is
  // waiting as well and would be marked superseded at once.
  const present = presentOf(world, task);
  const outcome = outcomeOf(world, actorId, event);
  updateCards(world, ({ taskId, live, inputState }) => {
    const settled = inputState === 'waiting' ? outcome : undefined;
    // A card that isn't live is still changed when its question is settled, but then gets only the
    // outcome; spreading false adds nothing.
    if (taskId !== task.taskId || !(live || settled)) return undefined;
    return { ...(live === true && present), ...settled };
  });
}

function presentOf(world: World, task: Task): CardPayload {
  const assignee = world.users.get(task.assigneeId ?? '');
  return {
    assigneeId: assignee?.id,
    assigneeName: assignee?.name,
    status: task.status,
    summaryPreview: previewOf(task.summary),
    waitingInput: task.question !== undefined,
  };
}

/** What becomes of a question that was open before the event. */
function outcomeOf(world: World, actorId: string, event: string): CardPayload | undefined {
  // Other events, such as 'started', leave a waiting question as it is.
  switch (event) {
    case 'inputReplied':
      return {
        inputState: 'answered',
        inputAnsweredById: actorId,
        inputAnsweredByName: world.user(actorId).name,
        inputAnsweredAt: Date.now(),
      };
    case 'inputRequested':
      return { inputState: 'superseded' };
    case 'cancelled':
    case 'completed':
    case 'reassigned':
      return { inputState: event };
    default:
      return undefined;
  }
}
