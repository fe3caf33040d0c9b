import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { ProjectPagedList } from '../../data/project_paged_list';
import { ChatAvatarImage } from '../../widgets/chat_row/chat_avatar_image';
import type { AvatarPicture } from '../../widgets/chat_row/group_mosaic';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { SharePicker } from './share_picker';

/** Makes the list of conversations to choose from. */
export function useSharePicker(): () => SharePicker {
  const auth = useProvider(DataProviders.authStore);
  const channels = useProvider(DataProviders.channelRepository);
  const myAgents = useProvider(DataProviders.myAgents);
  const contacts = useProvider(DataProviders.contactsRepository);
  const mosaics = useProvider(DataProviders.channelMosaicDirectory);
  const channelWindow = useProvider(DataProviders.channelWindow);
  const chats = useProvider(ChatListProviders.controller);
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  return () =>
    new SharePicker({
      sources: [channels.changes, myAgents.changes, contacts.cards.changes, mosaics.changes],
      channels,
      facts: () => {
        const { guides } = myAgents;
        return {
          guideAgents: guides,
          guideChannelIds: guides.length > 1 ? myAgents.guideChannelIds : new Set(),
          myId: auth.value.memberId,
          isAgentMember: (id) => contacts.isAgentMember(id),
          nameOf: (id) => contacts.nameOf(id),
          memberProfileOf: (channelId, id) => chats.memberProfileOf(channelId, id),
          mosaicIdsOf: (id, count) => mosaics.idsOf(id, count),
          projectBindOf: (id) => channels.projectBindOf(id),
        };
      },
      mosaics,
      list: channelWindow,
      pages: new ProjectPagedList({
        reads,
        fetch: async ({ cursor }) => {
          const memberId = auth.value.memberId ?? '';
          const page = await client.fetchChannelPage({ memberId, cursor });
          return { items: page.channels, nextCursor: page.nextCursor };
        },
        idOf: ({ id }) => id,
      }),
      search: (q, signal) => client.globalSearch({ userId: auth.value.memberId ?? '', q, signal }),
    });
}

export function useRowPicture(): AvatarPicture {
  const cache = useProvider(DataProviders.attachmentCache);
  return (avatar) => <ChatAvatarImage cache={cache} avatar={avatar} />;
}
