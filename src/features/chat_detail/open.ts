import { createElement } from 'react';
import { drawer } from '../../motion/pages/drawer_route';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageEntry, PageStack } from '../../motion/pages/page_stack';
import { GroupedViewOnDemand, OnDemand } from '../../widgets/on_demand';
import type { ChatViewController } from '../chat/model/chat_view_controller';
import { ChatDetailDrawer } from './chat_detail_drawer';

export interface ChatDetailProps {
  /** The open chat. */
  readonly chat: ChatViewController;
  /** Closes the drawer; a page has its way back. */
  readonly onClose?: () => void;
  readonly onSearch: () => void;
  /** `anchor` is the row that asked for it. */
  readonly onReset: (anchor: DOMRect) => void;
  /** The member has left the group. */
  readonly onLeft: () => void;
  /** Somebody else has removed the member from the group: there is nothing left to show. */
  readonly onRemoved: () => void;
}

const detailPage = new GroupedViewOnDemand<ChatDetailProps>(async () => {
  const { ChatDetailPage } = await import('./page/chat_detail_page');
  return ChatDetailPage;
});

/** Shows who is in a chat and what can be set for it, on a page of its own. */
export function openChatDetail(stack: PageStack, detail: ChatDetailProps): PageEntry {
  return stack.open(
    MotionRoutes.push(() =>
      createElement(OnDemand<ChatDetailProps>, { of: detailPage, props: detail }),
    ),
  ) as PageEntry;
}

/** The same at the right edge of a tablet; `stack` is that of the whole screen. */
export function openChatDetailDrawer(stack: PageStack, detail: ChatDetailProps): PageEntry {
  return stack.open(
    drawer((page) => {
      const props = { ...detail, onClose: () => page.pop() };
      const content = createElement(OnDemand<ChatDetailProps>, { of: detailPage, props });
      return createElement(ChatDetailDrawer, null, content);
    }, 'chat-detail-drawer'),
  ) as PageEntry;
}
