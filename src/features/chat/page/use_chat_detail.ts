import { useEffect, useRef } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { usePage, usePageStack, useRootStack } from '../../../motion/pages/page_context';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { openChatDetail, openChatDetailDrawer } from '../../chat_detail/open';
import * as ChatListProviders from '../../chat_list/chat_list_providers';
import { noticeText } from '../model/chat_notice';
import { useConversationReset } from '../sessions/use_conversation_reset';
import type { OpenConversation } from './open_conversation';
import { useChatSearch } from './use_chat_search';

/** Opens the chat's information: as a page over the conversation, or in a drawer when it stands beside the list. */
export function useChatDetail(conversation: OpenConversation): () => void {
  const { chat, channelId } = conversation;
  const page = usePage();
  const stack = usePageStack();
  const rootStack = useRootStack();
  const channels = useProvider(DataProviders.channelRepository);
  const { selected } = useProvider(ChatListProviders.controller);
  const detail = useRef<PageEntry>(undefined);
  const close = () => detail.current?.pop();
  const search = useChatSearch(conversation, close);
  const reset = useConversationReset(conversation);
  // The drawer is about this conversation, and goes with it.
  useEffect(() => () => detail.current?.pop(), []);

  const actions = {
    chat,
    onSearch: () => {
      if (!page) close();
      search();
    },
    onReset: (anchor: DOMRect) => void reset(anchor),
    onLeft: () => {
      channels.removeChannelLocal(channelId);
      // First what is covered: it goes without a trace.
      page?.pop();
      close();
      if (selected.value?.channelId === channelId) selected.value = undefined;
    },
    onRemoved: () => {
      if (!detail.current) return;
      (page ? stack : rootStack).popUntil(detail.current);
      close();
    },
  };
  return () => {
    // Nothing is told any more of a group that the member is out of.
    if (channels.hasLeft(channelId)) return conversation.hint(noticeText(chat.notice.value));
    detail.current = page
      ? openChatDetail(stack, actions)
      : openChatDetailDrawer(rootStack, actions);
  };
}
