import { useEffect } from 'react';
import { useValue } from '../../../core/use_value';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { useToast } from '../../../widgets/overlays/overlay_context';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

export const goneText = '任务不存在或已不可见';

/** Whoever came from a conversation to a task that is gone is taken back, and told why. */
export function useLeaveWhenGone(
  { snapshot }: ProjectTaskDetailController,
  { fromChat }: { fromChat: boolean },
): void {
  const stack = usePageStack();
  const page = usePage();
  const toast = useToast();
  const state = useValue(snapshot);
  const isGone = state !== undefined && state.task === undefined;
  useEffect(() => {
    if (!isGone || !fromChat || !page) return;
    stack.popUntil(page);
    page.pop();
    void page.gone.then(() => toast.show('alert', goneText, { failed: true }));
  }, [isGone, fromChat, page, stack, toast]);
}
