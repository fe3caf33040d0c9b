import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { openSearch } from '../../search/open';
import { searchPane } from '../../side_pane/search_pane';
import { chatOpener } from '../chat_opener';
import type { OpenConversation } from './open_conversation';

/**
 * Opens the search in the conversation: as a page over it, or in its place when it stands beside the list. A message
 * that the member chooses there is shown in the conversation that it belongs to.
 */
export function useChatSearch(
  conversation: OpenConversation,
  /** Called before the search gives way to what the member chose. */
  onHit?: () => void,
): () => void {
  const isPage = usePage() !== undefined;
  const stack = usePageStack();
  const pane = useProvider(searchPane);
  const channels = useProvider(DataProviders.channelRepository);
  const openChat = useProvider(chatOpener);
  const { channelId } = conversation;
  return () => {
    if (!isPage) {
      pane.openScoped(channelId);
      return;
    }
    const page = openSearch(stack, {
      scopeChannelId: channelId,
      onOpen: (hit) => {
        onHit?.();
        if (hit.channelId !== channelId) {
          channels.clearMentioned(hit.channelId);
          openChat(stack, hit);
        }
        page.pop();
        if (hit.channelId === channelId && hit.locateMessageId !== undefined) {
          void conversation.locate(hit.locateMessageId);
        }
      },
    });
  };
}
