import { useRef } from 'react';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { useIsShown } from '../../core/use_is_shown';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { usePageStack } from '../../motion/pages/page_context';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../widgets/overlays/overlay_frame';
import { openAgentArchive } from '../agents/open';
import { chatOpener } from '../chat/chat_opener';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { searchPane } from '../search/search_pane';
import { sidePane } from '../side_pane/side_pane';

export interface ProfileRequest {
  readonly userId: string;
  /** Whether it is an agent, if the caller knows. */
  readonly isAgent?: boolean;
  /** What was tapped, in the window: on tablets the card stands beside it. */
  readonly anchor?: DOMRect;
  /** How the member came upon them, such as 好友申请; the card of a stranger tells it. */
  readonly source?: string;
  /** The direct chat that the card is opened in. */
  readonly currentDmChannelId?: string;
}

/**
 * Opens the card of a person or an agent; resolves once it is closed. The member has none of their own. What the
 * card leads to opens on the screen that this view is on.
 */
export function useOpenProfile(): (profile: ProfileRequest) => Promise<void> {
  const auth = useProvider(DataProviders.authStore);
  const surroundings = {
    client: useProvider(DataProviders.restClient),
    contacts: useProvider(DataProviders.contactsRepository),
    channels: useProvider(DataProviders.channelRepository),
    overlays: useOverlays(),
    toast: useOverlayHost().toast,
  };
  const opener = useOpener();
  const isPad = useIsPad();
  const opening = useRef(false);
  return async (profile) => {
    const { memberId } = auth.value;
    const { userId } = profile;
    if (!userId || !memberId || userId === memberId || opening.current) return;
    opening.current = true;
    try {
      const { showProfile } = await import('./show_profile');
      if (!opener.isShown()) return;
      await showProfile(profile, { ...surroundings, opener, memberId, pad: isPad() });
    } catch {
      // The code of the card could not be loaded.
      surroundings.toast.show('alert', KelvoApiError.noReply().error, { failed: true });
    } finally {
      opening.current = false;
    }
  };
}

function useOpener() {
  const isShown = useIsShown();
  const isPad = useIsPad();
  const stack = usePageStack();
  const openPage = useProvider(chatOpener);
  const { selected } = useProvider(ChatListProviders.controller);
  const search = useProvider(searchPane);
  const side = useProvider(sidePane);
  return {
    isShown,
    openArchive: (agentId: string) => openAgentArchive(stack, agentId),
    openChat: (chat: { channelId: string; title: string }) => {
      if (!isPad()) {
        openPage(stack, chat);
        return;
      }
      search.close();
      side.close();
      selected.value = { ...chat, locateSeq: 0 };
    },
  };
}

function useIsPad(): () => boolean {
  const { metrics } = useOverlayHost();
  return () => overlayFrameOf(metrics.value).pad;
}
