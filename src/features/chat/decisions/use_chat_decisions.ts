import { createContext, useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useTapPlace } from '../../../motion/use_tap_place';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOpenChat } from '../../side_pane/use_open_chat';
import type { ChatPageSeam } from '../chat_page_seam';
import { ChatDecisions, type ChatOfDecisions } from './chat_decisions';

/** Opens what waits for the member's decision, what that message asks first. */
export const OpenDecisionsContext = createContext<ChatDecisions['open'] | undefined>(undefined);

const loadSheet = () => import('./show_decision_sheet');

/** The decisions of the conversation on the page. */
export function useChatDecisions(
  page: ChatPageSeam & { readonly chat: ChatOfDecisions },
): ChatDecisions {
  const { channelId } = page;
  const overlays = useOverlays();
  const openChat = useOpenChat();
  const store = useProvider(DataProviders.decisionStore);
  const channels = useProvider(DataProviders.channelRepository);
  const surroundings = {
    store,
    channels,
    sessions: useProvider(DataProviders.chatSessionStore),
    noteTap: useTapPlace(),
  };
  const decisions = useOwned(
    () =>
      new ChatDecisions({
        page,
        chat: page.chat,
        ...surroundings,
        openAnew: (locateMessageId) => {
          const row = channels.channelOf(channelId);
          openChat({ channelId, title: row?.remark || row?.name || '', locateMessageId });
        },
        loadSheet: async () => {
          const { showDecisionSheet } = await loadSheet();
          return (request) => showDecisionSheet(overlays, request);
        },
      }),
  );
  useEffect(() => {
    decisions.load();
    // Nobody can take back any more what was dismissed here.
    return () => store.flushDismisses(channelId);
  }, [decisions, store, channelId]);
  const isAsked = useRead(decisions.openCount, () => decisions.openCount.value > 0);
  useEffect(() => {
    if (!isAsked) return;
    // Ahead of the tap; should it fail, the tap tries again.
    const idle = requestIdleCallback(() => void loadSheet().catch(() => {}));
    return () => cancelIdleCallback(idle);
  }, [isAsked]);
  return decisions;
}
