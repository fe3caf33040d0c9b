import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { useOpenProfile } from '../../profile/open';
import type { ChatPageSeam } from '../chat_page_seam';

/** Opens the card of somebody in the conversation, which tells a stranger's that it was there. */
export function useMemberProfile(channelId: string): ChatPageSeam['openProfile'] {
  const channels = useProvider(DataProviders.channelRepository);
  const openProfile = useOpenProfile();
  return (profile) => {
    const row = channels.channelOf(channelId);
    const isDm = row?.channelType === 'dm';
    void openProfile({
      ...profile,
      source: !isDm && row?.name ? `群聊「${row.name}」成员` : undefined,
    });
  };
}
