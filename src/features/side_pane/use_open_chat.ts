import { nowMs } from '../../core/time_stamp_util';
import { useProvider } from '../../core/use_provider';
import { usePageStack, useRootStack } from '../../motion/pages/page_context';
import { useOverlayHost } from '../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../widgets/overlays/overlay_frame';
import { chatOpener } from '../chat/chat_opener';
import type { PadChat } from '../chat_list/chat_list_controller';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { searchPane } from './search_pane';
import { sidePane } from './side_pane';

/** Opens a conversation from a screen that one can lead to: on phones over it, on tablets beside the tabs. */
export function useOpenChat(): (chat: Omit<PadChat, 'locateSeq'>) => void {
  const { metrics } = useOverlayHost();
  const stack = usePageStack();
  const rootStack = useRootStack();
  const openPage = useProvider(chatOpener);
  const { selected } = useProvider(ChatListProviders.controller);
  const search = useProvider(searchPane);
  const side = useProvider(sidePane);
  return (chat) => {
    if (!overlayFrameOf(metrics.value).pad) {
      openPage(stack, chat);
      return;
    }
    search.close();
    side.close();
    selected.value = { ...chat, locateSeq: chat.locateMessageId === undefined ? 0 : nowMs() };
    // What covers the tabs covers the conversation as well.
    rootStack.popAll();
  };
}
