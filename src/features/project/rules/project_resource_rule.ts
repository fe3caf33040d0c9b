/*
 * Turns the resources a task holds or waits for into short Chinese lines for display. `heldOf` and
 * `waitingOf` give an empty list unless the status is `in_progress`, and both line builders read
 * through them, so other tasks yield undefined instead of a phrase without names.
 */
import * as NumText from '../../../core/num_text';
import type { ProjectTaskResourceWait, ProjectTaskView } from '../../../protocol/project_task';

/*
 * Things that only one task may use at a time, read as `ProjectResourceRule.heldOf(task)`. Only running tasks hold
 * them or wait for them.
 */

const minute = 60_000;

export function heldOf({ status, heldResources }: ProjectTaskView): readonly string[] {
  return status === 'in_progress' ? heldResources : [];
}

export function waitingOf(task: ProjectTaskView): readonly ProjectTaskResourceWait[] {
  return task.status === 'in_progress' ? task.waitingResources : [];
}

export function heldLineOf(task: ProjectTaskView): string | undefined {
  const held = heldOf(task);
  return held.length > 0 ? `占用 ${held.join('、')}` : undefined;
}

export function waitLineOf(task: ProjectTaskView): string | undefined {
  const waits = waitingOf(task);
  const [first] = waits;
  if (!first) return undefined;
  const line = `在等资源 ${waits.map(({ name }) => name).join('、')}`;
  const holder = first.heldBy;
  // The holder is named only if all waits share its task. Several waits without a holder also
  // compare equal, as undefined, so `holder` is tested as well.
  const isOneHolder = waits.every((wait) => wait.heldBy?.taskId === holder?.taskId);
  return holder && isOneHolder ? `${line} · ${heldBy(holder.title)}` : line;
}

export const heldBy = (title: string) => `被「${title}」占用`;
/**
 * At exactly 60,000 ms the duration takes over.
 */
export const waitFor = (ms: number) => (ms < minute ? '刚开始等' : `已等 ${NumText.duration(ms)}`);
export const heldFor = (ms: number) => (ms < minute ? '刚占上' : `已占 ${NumText.duration(ms)}`);
export const releaseTitle = (names: readonly string[]) => `释放 ${names.join('、')}？`;
export const releaseBody = (holderName: string) =>
  `${holderName}不会被打断。它要是还在用，可能和接下来拿到资源的单撞上。`;
