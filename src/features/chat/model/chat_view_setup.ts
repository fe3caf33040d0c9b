/*
 * Names, as types alone, the channel, repositories and services that an open chat works with.
 * ChatViewState takes the whole bundle in its constructor and passes it on to its helpers, while
 * ChatWriting asks for just four of its members. Where a field is a Pick, the chat can reach only
 * the listed members of that service.
 */
import type { ValueListenable } from '../../../core/notifier';
import type { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import type { ChannelRepository } from '../../../data/channels/channel_repository';
import type { ChannelWindow } from '../../../data/channels/channel_window';
import type { ResyncCoordinator } from '../../../data/link/resync_coordinator';
import type { SteadyReads } from '../../../data/link/steady_reads';
import type { ChatSessionStore } from '../../../data/messages/chat_session_store';
import type { MessageRepository } from '../../../data/messages/message_repository';
import type { ReadMarker } from '../../../data/messages/read_marker';
import type { SendQueue } from '../../../data/messages/send_queue';
import type { ContactsRepository } from '../../../data/people/contacts_repository';
import type { MyAgents } from '../../../data/people/my_agents';
import type { PresenceRepository } from '../../../data/people/presence_repository';

/** What an open chat is made from. */
export interface ChatViewSetup {
  readonly channelId: string;
  readonly messages: MessageRepository;
  readonly channels: ChannelRepository;
  readonly channelWindow: Pick<ChannelWindow, 'ensure' | 'chatClosed'>;
  readonly members: ChannelMemberDirectory;
  readonly myAgents: MyAgents;
  readonly presence: PresenceRepository;
  readonly contacts: ContactsRepository;
  readonly sessions: ChatSessionStore;
  readonly sendQueue: Pick<SendQueue, 'send' | 'sendMedia' | 'retry'>;
  readonly readMarker: Pick<ReadMarker, 'markRead'>;
  /**
   * Chats that cover each other need the same object here: showOnTop keeps their stack under it
   * and sets its activeChannelSource to name the top one.
   */
  readonly resync: Pick<ResyncCoordinator, 'activeChannelSource' | 'refreshMyAgents'>;
  readonly reads: Pick<SteadyReads, 'read'>;
  readonly auth: ValueListenable<SignedInMember>;
}

interface SignedInMember {
  /**
   * Compared with the senderId of a message to tell the member's own messages from those of
   * others.
   */
  readonly memberId?: string;
  readonly name?: string;
  readonly account?: string;
  readonly avatar?: string;
}
