import { useRef } from 'react';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { useIsShown } from '../../core/use_is_shown';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { usePageStack } from '../../motion/pages/page_context';
import type { PageStack } from '../../motion/pages/page_stack';
import { useTapPlace } from '../../motion/use_tap_place';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../widgets/overlays/overlay_frame';
import { useOpenChat } from '../side_pane/use_open_chat';

export interface ProfileRequest {
  readonly userId: string;
  /** Whether it is an agent, if the caller knows. */
  readonly isAgent?: boolean;
  /** What was tapped, in the window: on tablets the card stands beside it. */
  readonly anchor?: DOMRect;
  /** How the member came upon them, such as 好友申请; the card of a stranger tells it. */
  readonly source?: string;
}

type OpenArchive = (stack: PageStack, agentId: string) => void;

/** `useOpenProfile`, for the archive itself: that cannot import what opens it. */
export function useProfileOpener(
  openArchive: OpenArchive,
): (profile: ProfileRequest) => Promise<void> {
  const auth = useProvider(DataProviders.authStore);
  const surroundings = {
    client: useProvider(DataProviders.restClient),
    contacts: useProvider(DataProviders.contactsRepository),
    channels: useProvider(DataProviders.channelRepository),
    overlays: useOverlays(),
    toast: useOverlayHost().toast,
  };
  const stack = usePageStack();
  const noteTap = useTapPlace();
  const opener = {
    isShown: useIsShown(),
    openArchive: (agentId: string) => openArchive(stack, agentId),
    openChat: useOpenChat(),
  };
  const { metrics } = useOverlayHost();
  const opening = useRef(false);
  return async (profile) => {
    const { memberId } = auth.value;
    const { userId } = profile;
    if (!userId || !memberId || userId === memberId || opening.current) return;
    opening.current = true;
    const isInSight = noteTap();
    try {
      const { showProfile } = await import('./show_profile');
      if (!isInSight()) return;
      await showProfile(profile, {
        ...surroundings,
        opener: { ...opener, isInSight, isSignedIn: () => auth.value.memberId === memberId },
        memberId,
        pad: overlayFrameOf(metrics.value).pad,
      });
    } catch {
      // The code of the card could not be loaded.
      surroundings.toast.show('alert', KelvoApiError.noReply().error, { failed: true });
    } finally {
      opening.current = false;
    }
  };
}
