import type { ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';

/** What an answer answers. */
interface ProjectTaskReplyOf {
  readonly askTs: number | undefined;
  /** The coordinator was asked first; empty when its name is not known. */
  readonly coordinatorName: string | undefined;
  /** The coordinator had passed the question on. */
  readonly escalated: boolean;
  /** What the question offered to choose from. */
  readonly options: readonly string[];
}

/** What the lines of a task's events need to know besides the event that they tell of. */
export interface ProjectTaskActivityContext {
  readonly task: ProjectTaskView | undefined;
  readonly knownNameOf: (memberId: string | undefined) => string | undefined;
  /** When the task last asked something; 0 when it never did. */
  readonly latestAskTs: number;
  /** By the id of the answer's event. */
  readonly replies: ReadonlyMap<string, ProjectTaskReplyOf>;
  /** The limits in minutes that were set along with a review, by the id of the review's event. */
  readonly extendedTo: ReadonlyMap<string, number>;
  /** The last one seen; an id when nobody knows the name. */
  readonly coordinator: string | undefined;
  readonly coordinatorKnown: string | undefined;
}

/** A review and the new limit that came of it are two events, so close to each other. */
const sameMoment = 1000;

/** `events` are the oldest first. */
export function activityContext(
  events: readonly ProjectTaskEventView[],
  { task, knownNameOf }: Pick<ProjectTaskActivityContext, 'task' | 'knownNameOf'>,
): ProjectTaskActivityContext {
  const replies = new Map<string, ProjectTaskReplyOf>();
  let ask: ProjectTaskEventView | undefined;
  let escalated = false;
  let latestAskTs = 0;
  let coordinator: string | undefined;
  let coordinatorKnown: string | undefined;
  for (const event of events) {
    const { inputTargetName } = event;
    if (event.event === 'inputRequested') {
      ask = event;
      escalated = false;
      latestAskTs = Math.max(latestAskTs, event.ts);
      if (event.routeKind === 'coordinator' && inputTargetName) {
        coordinator = inputTargetName;
        coordinatorKnown = inputTargetName;
      }
    } else if (event.event === 'inputEscalated' || event.event === 'limitReviewed') {
      coordinatorKnown = knownActorName(event, knownNameOf);
      coordinator = coordinatorKnown ?? event.actorId;
      escalated ||= event.event === 'inputEscalated';
    } else if (event.event === 'inputReplied') {
      replies.set(event.eventId, replyTo(ask, escalated));
    }
  }
  const extendedTo = limitsSetWithReviews(events);
  return {
    task,
    knownNameOf,
    latestAskTs,
    replies,
    extendedTo,
    coordinator,
    coordinatorKnown,
  };
}

function replyTo(ask: ProjectTaskEventView | undefined, escalated: boolean): ProjectTaskReplyOf {
  return {
    askTs: ask?.ts,
    coordinatorName: ask?.routeKind === 'coordinator' ? (ask.inputTargetName ?? '') : undefined,
    escalated,
    options: ask?.inputOptions?.options ?? [],
  };
}

function limitsSetWithReviews(
  events: readonly ProjectTaskEventView[],
): ReadonlyMap<string, number> {
  const limits = new Map<string, number>();
  const changes = events.filter(({ event }) => event === 'limitChanged');
  for (const { event, eventId, actorId, ts } of events) {
    if (event !== 'limitReviewed') continue;
    const minutes = changes.findLast(
      (change) =>
        change.limitMinutes !== undefined &&
        change.actorId === actorId &&
        Math.abs(change.ts - ts) <= sameMoment,
    )?.limitMinutes;
    if (minutes !== undefined) limits.set(eventId, minutes);
  }
  return limits;
}

export function knownActorName(
  { actorId, actorName }: ProjectTaskEventView,
  knownNameOf: ProjectTaskActivityContext['knownNameOf'],
): string | undefined {
  return knownNameOf(actorId) || actorName || undefined;
}

/** The question that the task waits with now, told by the event that asked it. */
export function currentQuestion(
  { ts }: ProjectTaskEventView,
  { task, latestAskTs }: ProjectTaskActivityContext,
): string | undefined {
  if (!task?.waitingInput || latestAskTs === 0 || ts !== latestAskTs) return undefined;
  return task.waitingQuestion || undefined;
}
