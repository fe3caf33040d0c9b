/*
 * Watches a task's snapshot for the task to vanish, notes what was being typed there, and, for
 * those who came from a chat, pops the stack to this page, then pops the page itself and tells
 * them once it is gone.
 */
import { useEffect, useEffectEvent } from 'react';
import { useValue } from '../../../core/use_value';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { useTellGone } from '../use_tell_gone';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

export const goneText = '任务不存在或已不可见';

/** Whoever came from a conversation to a task that is gone is taken back, and told why. */
export function useLeaveWhenGone(
  { snapshot }: ProjectTaskDetailController,
  { fromChat }: { fromChat: boolean },
): void {
  const stack = usePageStack();
  const page = usePage();
  const { note, tell } = useTellGone(goneText);
  const state = useValue(snapshot);
  // An undefined snapshot is not taken for a gone task; only one that is there and lacks the task
  // is.
  const isGone = state !== undefined && state.task === undefined;
  useEffect(
    () =>
      snapshot.listen((next, before) => {
        if (before?.task && !next?.task) note();
      }),
    [snapshot, note],
  );
  const leave = useEffectEvent(() => {
    if (!fromChat || !page) return;
    stack.popUntil(page);
    page.pop();
    void page.gone.then(tell);
  });
  useEffect(() => {
    if (isGone) leave();
  }, [isGone]);
}
