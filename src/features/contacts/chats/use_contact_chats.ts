import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { usePageStack } from '../../../motion/pages/page_context';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import { openChat } from '../../chat/open';
import * as ChatListProviders from '../../chat_list/chat_list_providers';
import { useFailureToast } from '../failure_toast';
import { contactsChatOpener } from './contacts_chat_opener';

/** Opens chats from a list of contacts: on phones over the page, on tablets beside the tabs. */
export function useContactChats() {
  const channels = useProvider(DataProviders.channelRepository);
  const { selected } = useProvider(ChatListProviders.controller);
  const opener = useProvider(contactsChatOpener);
  const { metrics } = useOverlayHost();
  const stack = usePageStack();
  const isShown = useIsShown();
  const tellFailure = useFailureToast();

  const enter = (channelId: string, title: string) => {
    channels.clearMentioned(channelId);
    // What else stands beside the tabs gives way to the chat.
    if (overlayFrameOf(metrics.value).pad) selected.value = { channelId, title, locateSeq: 0 };
    else openChat(stack, { channelId, title });
  };
  const openPeer = async (userId: string, title: string) => {
    try {
      const channelId = await opener.find(userId);
      if (channelId !== undefined && isShown()) enter(channelId, title);
    } catch (error) {
      if (isShown()) tellFailure(error, '发起私聊失败，请稍后重试');
    }
  };
  return { enter, openPeer: (userId: string, title: string) => void openPeer(userId, title) };
}

/** The chat with the contact is being opened, and it takes a while. */
export function useIsOpening(userId: string): boolean {
  const { opening } = useProvider(contactsChatOpener);
  return useRead(opening, () => opening.value === userId);
}
