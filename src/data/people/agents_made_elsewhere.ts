import type { ChannelRepository } from '../channels/channel_repository';
import type { UserCardCache } from '../channels/user_card_cache';
import type { MyAgents } from './my_agents';

interface Sources {
  readonly channels: Pick<ChannelRepository, 'channelOf' | 'rowChanges' | 'rowSetChanges'>;
  readonly cards: Pick<UserCardCache, 'read' | 'peek' | 'changes'>;
  readonly myAgents: Pick<MyAgents, 'page' | 'has'>;
  readonly memberId: () => string | undefined;
}

/** No news tells of an agent that the member made on another device; but its chat comes up, and then its card. */
export function onAgentMadeElsewhere(
  { channels, cards, myAgents, memberId }: Sources,
  tell: () => void,
): void {
  const readPeer = (channelId = '') => {
    // Until the agents were first read, none is missed.
    if (myAgents.page) cards.read(channels.channelOf(channelId)?.peerId ?? '');
  };
  channels.rowChanges.listen(readPeer);
  channels.rowSetChanges.listen((channelIds) => {
    for (const channelId of channelIds) readPeer(channelId);
  });
  const isNew = (userId: string) => {
    const { memberType, ownerId, deactivated } = cards.peek(userId) ?? {};
    const isMine = memberType === 'agent' && ownerId === memberId() && !deactivated;
    return isMine && !myAgents.has(userId);
  };
  cards.changes.listen((userIds) => {
    if (myAgents.page && [...userIds].some(isNew)) tell();
  });
}
