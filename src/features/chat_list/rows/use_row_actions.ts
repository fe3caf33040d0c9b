/*
 * Gives a function that runs one action on the channel of a row, waits for the answer and shows a
 * message when it is false. The answer is also returned, so a caller can tell whether the action
 * went through.
 */
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import { useReports } from '../../../widgets/overlays/use_reports';
import type { ChatListController } from '../chat_list_controller';
import type { ChatRowMenuAction } from './row_action_looks';

/** Carries out what is chosen for a row, and reports a failure. */
export function useRowActions(controller: ChatListController) {
  const reports = useReports();
  return async ({ channelId }: ChatRowVm, action: ChatRowMenuAction): Promise<boolean> => {
    const done = await run(controller, action, channelId);
    if (!done) reports.failed('操作失败，请稍后重试');
    return done;
  };
}

/**
 * Deleting a row means hiding its channel. A new action needs its own case, or the result would be
 * undefined instead of an answer.
 */
function run(controller: ChatListController, action: ChatRowMenuAction, channelId: string) {
  switch (action) {
    case 'mute':
      return controller.toggleMute(channelId);
    case 'pin':
      return controller.togglePin(channelId);
    case 'delete':
      return controller.hideChannel(channelId);
  }
}
