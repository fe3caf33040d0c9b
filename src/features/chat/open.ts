import { createElement } from 'react';
import { ValueNotifier } from '../../core/notifier';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageEntry, PageStack } from '../../motion/pages/page_stack';
import { ViewOnDemand } from '../../widgets/on_demand';
import { ChatRoute, pushedChats } from './chat_route';

export interface ChatToOpen {
  readonly channelId: string;
  readonly title: string;
  /** The message to show first; the newest ones when absent. */
  readonly locateMessageId?: string;
  /** Leads to the newest messages also where the chat is open already, and the member reads further up. */
  readonly atNewest?: boolean;
}

export interface ChatPaneProps {
  readonly chat: ChatToOpen & {
    /** Another number asks anew for the same message. */
    readonly locateSeq: number;
  };
  /** The connection banner floats over the pane. */
  readonly bannerShown: boolean;
}

/** The conversation beside the list, for `OnDemand`. */
export const chatPane = new ViewOnDemand<ChatPaneProps>(async () => {
  const { ChatPane } = await import('./page/chat_page');
  return ChatPane;
});

/** The same as a page of its own; see `openChat`. */
export const chatPage = new ViewOnDemand<{ readonly chat: ChatToOpen }>(async () => {
  const { PushedChat } = await import('./page/chat_page');
  return PushedChat;
});

/**
 * Opens a conversation as a page of its own, as phones show it; `instant` without a movement. Where it is open already,
 * the way leads back to it: a second page would not have what is being written on the first.
 */
export function openChat(
  stack: PageStack,
  chat: ChatToOpen,
  { instant = false }: { instant?: boolean } = {},
): PageEntry {
  const open = stack.entries.value.find(
    (page) => pushedChats.get(page)?.value.channelId === chat.channelId,
  );
  const asked = open && pushedChats.get(open);
  if (open && asked) {
    stack.popUntil(open);
    if (chat.locateMessageId !== undefined || chat.atNewest) asked.value = chat;
    return open;
  }
  const wish = new ValueNotifier(chat);
  const page = stack.open(
    MotionRoutes.push(() => createElement(ChatRoute, { view: chatPage, wish }), {
      instantEnter: instant,
    }),
  ) as PageEntry;
  pushedChats.set(page, wish);
  return page;
}
