import type { Unsubscribe } from '../../../core/notifier';
import type { ResyncCoordinator } from '../../../data/link/resync_coordinator';

type Resync = Pick<ResyncCoordinator, 'activeChannelSource'>;

interface OpenChat {
  readonly channelId: string;
  /** The chat that lay above it was closed. */
  onUncovered(): void;
}

/** The chats that lie over each other, the top one last. */
const openChats = new WeakMap<Resync, OpenChat[]>();

/** From now on a reconnect reads this chat again, until it is closed or another one lies above it. */
export function showOnTop(resync: Resync, chat: OpenChat): Unsubscribe {
  const chats = openChats.get(resync) ?? [];
  openChats.set(resync, chats);
  chats.push(chat);
  resync.activeChannelSource = () => chats.at(-1)?.channelId;
  return () => {
    const wasTop = chats.at(-1) === chat;
    chats.splice(chats.indexOf(chat), 1);
    if (wasTop) chats.at(-1)?.onUncovered();
  };
}
