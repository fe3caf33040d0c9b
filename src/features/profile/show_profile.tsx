import type { KelvoRestClient } from '../../data/api/kelvo_rest_client';
import type { ChannelRepository } from '../../data/channels/channel_repository';
import type { ContactsRepository } from '../../data/people/contacts_repository';
import type { KelvoOverlays } from '../../widgets/overlays/kelvo_overlays';
import type { KelvoToast } from '../../widgets/overlays/kelvo_toast';
import { ProfileBody } from './profile_body';
import { ProfileCard, type ProfileOpener } from './profile_card';
import { ProfileController } from './profile_controller';
import type { ProfileRequest } from './profile_opener';

interface Surroundings {
  readonly memberId: string;
  readonly client: KelvoRestClient;
  readonly contacts: ContactsRepository;
  readonly channels: ChannelRepository;
  readonly overlays: KelvoOverlays;
  readonly toast: KelvoToast;
  readonly opener: ProfileOpener;
  readonly pad: boolean;
}

/** A card over the lower edge, or on tablets beside what was tapped; resolves once it is closed. */
export async function showProfile(profile: ProfileRequest, around: Surroundings): Promise<void> {
  const { userId, isAgent, anchor, source } = profile;
  const { overlays, pad, ...surroundings } = around;
  const controller = new ProfileController(surroundings, { id: userId, source, isAgent });
  const card = new ProfileCard({
    ...surroundings,
    overlays,
    controller,
    popover: pad && anchor !== undefined,
  });
  void controller.load();
  await overlays.showCard(() => <ProfileBody card={card} />, {
    preferPopover: pad,
    anchor,
    behind: card.behind,
  });
  card.dispose();
}
