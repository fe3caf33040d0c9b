import { useEffectEvent, useLayoutEffect, useState } from 'react';
import type { ValueNotifier } from '../../core/notifier';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { usePageStack } from '../../motion/pages/page_context';
import type { PageEntry } from '../../motion/pages/page_stack';
import { OnDemand, type ViewOnDemand } from '../../widgets/on_demand';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { searchPane } from '../side_pane/search_pane';
import { chatHandover } from './model/chat_handover';
import type { ChatToOpen } from './open';

/** The chats that are open as pages; another value asks for another message of the same chat. */
export const pushedChats = new WeakMap<PageEntry, ValueNotifier<ChatToOpen>>();

/** A conversation over the home shell. When the window grows, it moves into the pane beside the list. */
export function ChatRoute({
  view,
  wish,
}: {
  view: ViewOnDemand<{ readonly chat: ChatToOpen }>;
  wish: ValueNotifier<ChatToOpen>;
}) {
  const stack = usePageStack();
  const handover = useProvider(chatHandover);
  const { selected } = useProvider(ChatListProviders.controller);
  const search = useProvider(searchPane);
  const { pad } = useOverlayFrame();
  const [neverShown] = useState(pad);
  const moveToPane = useEffectEvent(() => {
    const { value: pages } = stack.entries;
    // There may be several, and one that the member has just left is none of them any more.
    const newest = pages.map((page) => pushedChats.get(page)?.value).findLast(Boolean);
    if (!newest) return;
    handover.capture(newest.channelId);
    handover.notifyExpandedToChat();
    const { channelId, title, locateMessageId } = newest;
    selected.value = {
      channelId,
      title,
      // Else the member may have scrolled on from there.
      locateMessageId: neverShown ? locateMessageId : undefined,
      locateSeq: 0,
    };
    search.close();
    stack.popAll();
    for (const { driver } of pages) driver.finish();
  });
  useLayoutEffect(() => {
    if (pad) moveToPane();
  }, [pad]);
  return <OnDemand of={view} props={{ chat: useValue(wish) }} />;
}
