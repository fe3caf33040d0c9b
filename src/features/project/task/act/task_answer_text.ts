import type { ProjectTaskView } from '../../../../protocol/project_task';
import { optionKey } from '../../needs_me/needs_me_text';

/*
 * Answers to a task's question, and what is said of them, read as `TaskAnswerText.toSend(answer, task)`.
 */

export interface TaskAnswer {
  /** The place of the chosen option. */
  readonly optionIndex?: number;
  readonly text: string;
}

/** Undefined for an answer that says nothing. */
export function toSend(
  { optionIndex, text }: TaskAnswer,
  task: ProjectTaskView,
): { readonly optionIndex?: number; readonly text?: string } | undefined {
  const words = text.trim() || undefined;
  const chosen = labelOf(optionIndex, task) === undefined ? undefined : optionIndex;
  return chosen === undefined && !words ? undefined : { optionIndex: chosen, text: words };
}

/** Said once the answer is out. */
export function doneText(
  { optionIndex }: { readonly optionIndex?: number },
  task: ProjectTaskView,
  asker: string,
): string {
  // Servers that say no more of a question hand every answer straight to the agent.
  if (!isRouted(task)) return '回答已注入执行会话，任务继续执行';
  const label = labelOf(optionIndex, task);
  const chosen = label === undefined ? '' : `「${optionKey(optionIndex ?? 0)}　${label}」`;
  return `已回答${chosen}${asker && `，${asker}接着做`}`;
}

export const noteWhileWaiting = (name: string) => `已送达，${name}下一步读到；它还在等你回答`;

function isRouted({ inputOptions, inputRoute, inputStage }: ProjectTaskView): boolean {
  return Boolean(inputOptions || inputRoute || inputStage);
}

function labelOf(index: number | undefined, { inputOptions }: ProjectTaskView): string | undefined {
  return index === undefined ? undefined : inputOptions?.options[index];
}
