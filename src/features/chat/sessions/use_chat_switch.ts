import { useRef } from 'react';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { useTapPlace } from '../../../motion/use_tap_place';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import * as ChatListProviders from '../../chat_list/chat_list_providers';
import { chatOpener } from '../chat_opener';
import type { ChatPageSeam } from '../chat_page_seam';
import { useAttachSheet } from '../media/chat_attach_sheet';
import type { ChatViewController } from '../model/chat_view_controller';
import { chooseSession } from './choose_session';

/** What the header's switch does: leads to another device or to another session of the chat. */
export function useChatSwitch(
  page: ChatPageSeam & { readonly chat: ChatViewController },
): (anchor: DOMRect) => void {
  const { chat, channelId } = page;
  const overlays = useOverlays();
  const menu = useAttachSheet();
  const { metrics } = useOverlayHost();
  const channels = useProvider(DataProviders.channelRepository);
  const myAgents = useProvider(DataProviders.myAgents);
  const openOther = useOtherChat();
  const isShown = useIsShown();
  const noteTap = useTapPlace();
  const asking = useRef(false);

  const ask = async (anchor: DOMRect) => {
    const isInSight = noteTap();
    const { askSwitch } = await import('./ask_switch');
    if (!isInSight()) return;
    const sheet = { anchor, preferPopover: overlayFrameOf(metrics.value).pad };
    const choice = await askSwitch({ chat, overlays, menu, sheet, isShown });
    if (!choice || !isShown()) return;
    if ('scope' in choice) {
      const tell = (text: string) => page.hint(text);
      void chooseSession(choice.scope, { history: chat.history, isShown, tell });
      return;
    }
    const guide = myAgents.guides.find(({ id }) => id === choice.agentId);
    const otherId = guide?.dmChannelId;
    if (!otherId || otherId === channelId) return;
    const row = channels.channelOf(otherId);
    openOther({ channelId: otherId, title: row?.remark || row?.name || '' });
  };

  return (anchor) => {
    if (asking.current) return;
    asking.current = true;
    ask(anchor)
      // The code could not be loaded.
      .catch(() => page.hint(KelvoApiError.noReply().error))
      .finally(() => {
        asking.current = false;
      });
  };
}

/** Opens another chat in the place of this one. */
function useOtherChat(): (chat: { channelId: string; title: string }) => void {
  const stack = usePageStack();
  const page = usePage();
  const { selected } = useProvider(ChatListProviders.controller);
  const openChat = useProvider(chatOpener);
  return (chat) => {
    if (!page) {
      selected.value = { ...chat, locateSeq: 0 };
      return;
    }
    openChat(stack, chat);
    page.pop();
  };
}
