import { createElement } from 'react';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageEntry, PageStack } from '../../motion/pages/page_stack';
import { OnDemand, ViewOnDemand } from '../../widgets/on_demand';

/** What the member chose among the results: a chat, or a message in it. */
export interface SearchHit {
  readonly channelId: string;
  readonly title: string;
  readonly locateMessageId?: string;
}

export interface ChatSearchProps {
  /** The chat to search in; everywhere when absent. */
  readonly scopeChannelId?: string;
  /** Beside the conversation list, on a tablet. */
  readonly inPane?: boolean;
  readonly onClose: () => void;
  readonly onOpen: (hit: SearchHit) => void;
  readonly onQueryChanged?: (query: string) => void;
}

export const chatSearch = new ViewOnDemand<ChatSearchProps>(async () => {
  const { ChatSearchPage } = await import('./page/chat_search_page');
  return ChatSearchPage;
});

/** Opens the search as a page of its own. It stays open until it is popped, also when a hit is chosen. */
export function openSearch(
  stack: PageStack,
  search: Pick<ChatSearchProps, 'scopeChannelId' | 'onOpen'>,
): PageEntry {
  return stack.open(
    MotionRoutes.push((page) => {
      const props = { ...search, onClose: () => page.pop() };
      return createElement(OnDemand<ChatSearchProps>, { of: chatSearch, props });
    }),
  ) as PageEntry;
}
