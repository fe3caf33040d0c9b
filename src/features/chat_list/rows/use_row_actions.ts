import { useEffect, useRef } from 'react';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import { useToast } from '../../../widgets/overlays/overlay_context';
import type { ChatListController } from '../chat_list_controller';
import type { ChatRowMenuAction } from './row_action_looks';

/** Carries out what is chosen for a row, and reports a failure while the list is there. */
export function useRowActions(controller: ChatListController) {
  const toast = useToast();
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);
  return async ({ channelId }: ChatRowVm, action: ChatRowMenuAction): Promise<boolean> => {
    const done = await run(controller, action, channelId);
    if (!done && shown.current) toast.show('alert', '操作失败，请稍后重试', { failed: true });
    return done;
  };
}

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
