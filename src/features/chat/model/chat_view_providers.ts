import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';
import { ChatViewController } from './chat_view_controller';

/** Opens a chat. Whoever calls it disposes what it gives. */
export const openChatView: Provider<(channelId: string) => ChatViewController> = provider(
  'openChatView',
  (ref) => (channelId) =>
    new ChatViewController({
      channelId,
      auth: ref.get(DataProviders.authStore),
      messages: ref.get(DataProviders.messageRepository),
      channels: ref.get(DataProviders.channelRepository),
      channelWindow: ref.get(DataProviders.channelWindow),
      members: ref.get(DataProviders.channelMemberDirectory),
      myAgents: ref.get(DataProviders.myAgents),
      presence: ref.get(DataProviders.presenceRepository),
      contacts: ref.get(DataProviders.contactsRepository),
      sessions: ref.get(DataProviders.chatSessionStore),
      sendQueue: ref.get(DataProviders.sendQueue),
      readMarker: ref.get(DataProviders.readMarker),
      reads: ref.get(DataProviders.steadyReads),
      resync: ref.get(DataProviders.resyncCoordinator),
    }),
);
