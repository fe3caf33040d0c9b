import type { ProjectTaskView } from '../../../protocol/project_task';
import { waitingCoordinator } from '../../../protocol/project_task';
import type { ProjectCardAsk } from '../cards/project_card_ask';
import * as ProjectLiveText from '../cards/project_live_text';
import * as ProjectTaskLogic from '../rules/project_task_logic';

/** Who looks at the cards, and what they may do. */
export interface CardAskFacts {
  readonly myId: string;
  /** The member governs the project. */
  readonly govern: boolean;
  isMyAgent(agentId: string): boolean;
  nameOf(memberId: string): string;
  onTakeOver(taskId: string): void;
}

/** Only who is asked. */
export function askedOf(
  task: ProjectTaskView,
  { myId, nameOf }: Pick<CardAskFacts, 'myId' | 'nameOf'>,
): ProjectCardAsk | undefined {
  const ask = ProjectTaskLogic.askWord(task, myId, nameOf);
  return ask && { word: ask.word, highlight: ask.mine || !task.waitingTargetId };
}

/** What the card of a task tells of its question; nothing when there is none. */
export function cardAskOf(task: ProjectTaskView, facts: CardAskFacts): ProjectCardAsk | undefined {
  const ask = askedOf(task, facts);
  if (!ask) return undefined;
  const { taskId, waitingSince, questionPreview, inputRouteLite } = task;
  const isCoordinators = waitingCoordinator(task);
  if (!isCoordinators && (ask.highlight || !questionPreview)) return ask;
  return {
    word: ask.word,
    highlight: false,
    question: ProjectLiveText.oneLine(questionPreview ?? task.waitingQuestion ?? ''),
    askedSince: inputRouteLite?.escalatedAt ?? waitingSince,
    workedMs: task.clock.workedMs,
    onTakeOver:
      isCoordinators && canTakeOver(task, facts) ? () => facts.onTakeOver(taskId) : undefined,
  };
}

/** Whoever may answer for people may answer for the coordinator. */
function canTakeOver(task: ProjectTaskView, { myId, govern, isMyAgent }: CardAskFacts): boolean {
  const { assigneeId, creatorId, waitingTargetId, inputRoute, inputRouteLite } = task;
  if (assigneeId && isMyAgent(assigneeId)) return true;
  const mayAnswer = inputRouteLite
    ? [inputRouteLite.humanTargetId]
    : [creatorId, waitingTargetId, inputRoute?.humanTargetId];
  return govern || (myId !== '' && mayAnswer.includes(myId));
}
