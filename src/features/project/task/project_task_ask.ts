import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskEventView } from '../../../protocol/project_task_event';
import type {
  ProjectTaskInputEscalation,
  ProjectTaskInputRoute,
} from '../../../protocol/project_task_input';
import { optionKey } from '../needs_me/needs_me_text';
import * as ProjectFlowText from '../rules/project_flow_text';

/** The name of a member, else the fallback, else the id. */
type NameOf = (memberId: string, fallback?: string) => string;

/** Whom a running task asks, and how the question got there. */
export interface ProjectTaskAsk {
  readonly word: ProjectFlowText.ProjectInputWord;
  readonly latestAsk: ProjectTaskEventView | undefined;
  readonly coordinatorId: string | undefined;
  /** As the task's events tell it; perhaps empty. */
  readonly knownCoordinatorName: string;
  readonly route: ProjectTaskInputRoute | undefined;
}

/** Nothing for a task that does not wait for an answer. */
export function askOf(
  task: ProjectTaskView,
  events: readonly ProjectTaskEventView[],
  myId: string,
): ProjectTaskAsk | undefined {
  const asked = ProjectFlowText.inputWordOfTask(task, myId);
  if (task.status !== 'in_progress' || !asked) return undefined;
  const { inputRoute: route } = task;
  const latestAsk = latest(events, 'inputRequested');
  const escalation = latest(events, 'inputEscalated');
  const toCoordinator = events.findLast(
    ({ event, routeKind, inputTargetName }) =>
      event === 'inputRequested' && routeKind === 'coordinator' && inputTargetName,
  );
  const nameOfAsked = toCoordinator?.inputTargetName ?? '';
  const common = { latestAsk, route };
  // It was meant for the coordinator, who could not take it.
  const word = asked === 'askYou' && route?.routeKind === 'unavailable' ? 'missed' : asked;
  if (word === 'askCoordinator') {
    const { waitingTargetId: coordinatorId } = task;
    return { ...common, word, coordinatorId, knownCoordinatorName: nameOfAsked };
  }
  if (word !== 'forwarded' && word !== 'missed') {
    return { ...common, word, coordinatorId: undefined, knownCoordinatorName: nameOfAsked };
  }
  const coordinatorId = route?.coordinatorId || escalation?.actorId || undefined;
  const isKnown = escalation && escalation.actorId === coordinatorId && escalation.actorName;
  const knownCoordinatorName = isKnown || nameOfAsked;
  // Else nobody can be told to have passed it on.
  const canTell = coordinatorId !== undefined || knownCoordinatorName !== '';
  return { ...common, word: canTell ? word : 'askYou', coordinatorId, knownCoordinatorName };
}

export function coordinatorNameOf(ask: ProjectTaskAsk, nameOf: NameOf): string {
  const { coordinatorId, knownCoordinatorName } = ask;
  if (!coordinatorId) return knownCoordinatorName;
  return nameOf(coordinatorId, knownCoordinatorName || undefined);
}

/** Since when somebody has been waited for. */
export function askedSince(ask: ProjectTaskAsk, task: ProjectTaskView): number | undefined {
  const wasPassedOn = ask.word === 'forwarded' || ask.word === 'missed';
  const passedOnAt = wasPassedOn ? ask.route?.escalation?.at : undefined;
  return passedOnAt ?? ask.latestAsk?.ts ?? task.waitingSince;
}

/** Why the question came straight to the member. */
export function directReason({ word, route }: ProjectTaskAsk): string | undefined {
  const isForPeople = route?.mustHuman || route?.routeKind === 'mustHuman';
  return word === 'askYou' && isForPeople ? '必须人来定，直接问你' : undefined;
}

/** What the coordinator would answer. */
export function suggestionOf(
  escalation: ProjectTaskInputEscalation | undefined,
): string | undefined {
  const { suggestionIndex = -1, suggestion } = escalation ?? {};
  if (suggestionIndex >= 0) return `建议：${optionKey(suggestionIndex)}`;
  return suggestion ? `建议：${suggestion}` : undefined;
}

export function askTitle(ask: ProjectTaskAsk, task: ProjectTaskView, nameOf: NameOf): string {
  const { word, latestAsk } = ask;
  if (word === 'askYou') return ProjectFlowText.inputWord(word);
  if (word !== 'askOther') return ProjectFlowText.inputWord(word, coordinatorNameOf(ask, nameOf));
  const { waitingTargetId } = task;
  const name = waitingTargetId ? nameOf(waitingTargetId, latestAsk?.inputTargetName) : '';
  return ProjectFlowText.inputWord(word, name);
}

/** Of events at the same time, the later in the list. */
function latest(
  events: readonly ProjectTaskEventView[],
  kind: string,
): ProjectTaskEventView | undefined {
  return events
    .filter(({ event }) => event === kind)
    .reduce<ProjectTaskEventView | undefined>(
      (last, event) => (last && last.ts > event.ts ? last : event),
      undefined,
    );
}
