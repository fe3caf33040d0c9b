import { ValueNotifier } from '../../../core/notifier';
import { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import { ChannelRepository } from '../../../data/channels/channel_repository';
import { KnownMembers } from '../../../data/channels/known_members';
import { UserCardCache } from '../../../data/channels/user_card_cache';
import { SteadyReads } from '../../../data/link/steady_reads';
import { ChatSessionStore } from '../../../data/messages/chat_session_store';
import { MessageRepository } from '../../../data/messages/message_repository';
import { SendQueue } from '../../../data/messages/send_queue';
import { type ContactsClient, ContactsRepository } from '../../../data/people/contacts_repository';
import { MyAgents } from '../../../data/people/my_agents';
import { PresenceRepository } from '../../../data/people/presence_repository';
import { StandInCalls, settled } from '../../../data/testing/message_stand_ins';
import { ChannelSummary } from '../../../protocol/channel';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import { DmProjectSelection } from '../../../protocol/dm_project';
import type { Message } from '../../../protocol/message';
import {
  ClientMsgNewEnvelope,
  ClientMsgPatchEnvelope,
  ClientPresenceUpdateEnvelope,
} from '../../../protocol/server_envelopes';
import type { UserCard } from '../../../protocol/user_card';
import { ChatViewController } from '../model/chat_view_controller';
import type { ChatViewSetup } from '../model/chat_view_setup';

interface SentFrame {
  readonly clientMsgId: string;
  readonly text: string;
}

/** For tests: the member "me" with the chat "c", real stores, and a server that answers when told to. */
export class TestChat {
  readonly auth = new ValueNotifier({ memberId: 'me', name: '我', avatar: 'me.png' });
  readonly server = new StandInCalls();
  readonly frames: SentFrame[] = [];
  readonly readMarks: string[] = [];
  agentReloads = 0;
  /** What the server says about the sessions of the chat. */
  selection = DmProjectSelection.of({});
  selectionFails = false;
  groupMembers: readonly ChannelMemberLite[] = [];

  readonly channels = new ChannelRepository(() => 'me');
  readonly myAgents = new MyAgents();
  readonly messages = new MessageRepository(this.channels, this.server.calls);
  readonly presence = new PresenceRepository(
    {
      fetchPresenceSnapshot: async () => new Map(),
      fetchHumanPresence: async () => new Map(),
    },
    new SteadyReads(),
  );
  readonly members = new ChannelMemberDirectory({
    known: new KnownMembers(),
    reads: new SteadyReads(),
    client: {
      fetchChannelMemberPage: async () => ({ items: [], nextCursor: undefined }),
      fetchChannelAgents: async () => ({ items: this.groupMembers, nextCursor: undefined }),
    },
    currentMemberId: () => 'me',
  });
  readonly contacts = new ContactsRepository({
    client: {} as ContactsClient,
    cards: new UserCardCache(async () => ({ cards: [], missing: [] })),
    currentMemberId: () => 'me',
    knownAgents: () => undefined,
    onRemark: () => {},
  });
  readonly sessions = new ChatSessionStore({
    memberId: () => 'me',
    calls: {
      getChannelProjectSelection: async () => {
        if (this.selectionFails) throw new Error('no network');
        return this.selection;
      },
      putChannelProjectSelection: async (_, projectId) =>
        DmProjectSelection.of({ hasOptions: true, effectiveProjectId: projectId }),
      fetchChannelProjectSummary: async () => [],
      pageChannelProjectOptions: async () => ({ items: [], nextCursor: undefined }),
    },
    channels: this.channels,
    myAgents: this.myAgents,
    messages: this.messages.history,
    ownMessages: this.messages.own,
    presence: this.presence,
    contacts: this.contacts,
    reads: new SteadyReads(),
  });
  readonly resync: ChatViewSetup['resync'] = {
    activeChannelSource: undefined,
    refreshMyAgents: async () => {
      this.agentReloads++;
    },
  };

  constructor(row: Partial<ChannelSummary> = {}) {
    this.messages.attachSessionHooks(this.sessions);
    this.setRow(row);
  }

  setRow(row: Partial<ChannelSummary>): void {
    const known = this.channels.channelOf('c') ?? ChannelSummary.of({ id: 'c', name: '群' });
    this.channels.setChannels([{ ...known, ...row }], new Set());
  }

  /** The chat, or another one, on its page. */
  open(channelId = 'c'): ChatViewController {
    const chat = this.make(channelId);
    chat.setForeground(true);
    return chat;
  }

  /** Its page is not there yet. */
  make(channelId = 'c'): ChatViewController {
    const { auth, channels, messages, myAgents, presence, members, contacts } = this;
    const { sessions, resync } = this;
    return new ChatViewController({
      channelId,
      auth,
      channels,
      channelWindow: { ensure: async () => {}, chatClosed: () => {} },
      messages,
      myAgents,
      presence,
      members,
      contacts,
      sessions,
      resync,
      reads: new SteadyReads(),
      readMarker: { markRead: (id) => void this.readMarks.push(id) },
      sendQueue: new SendQueue({
        memberId: () => 'me',
        memberName: () => '我',
        messages,
        sessions,
        sendFrame: (frame) => this.frames.push(frame as SentFrame) > 0,
        suspectHalfOpen: () => {},
        upload: () => new Promise(() => {}),
        warm: () => {},
      }),
    });
  }

  /** Opens the chat with these as its newest messages. */
  async openWith(history: readonly Message[]): Promise<ChatViewController> {
    const chat = this.open();
    const loading = chat.history.ensureHistory();
    await settled();
    await this.server.next().answer(history);
    await loading;
    return chat;
  }

  learn(cards: readonly UserCard[]): void {
    this.contacts.cards.writeAll(cards);
  }

  // What comes over the live link

  arrive(message: Message, clientMsgId?: string): void {
    const { channelId } = message;
    const envelope = ClientMsgNewEnvelope.of({ channelId, message, clientMsgId });
    this.channels.applyMsgNew(envelope);
    this.messages.applyServerMessage(envelope);
  }

  write(messageId: string, seq: number, text: string, done = false): void {
    const piece = { channelId: 'c', messageId, seq, text, done };
    this.messages.applyPatch(ClientMsgPatchEnvelope.of(piece));
  }

  agentDoes(agentId: string, status: Partial<ClientPresenceUpdateEnvelope>): void {
    // To be told of an agent, one must follow it.
    this.presence.agentStatusOf(agentId);
    this.presence.applyAgent(ClientPresenceUpdateEnvelope.of({ agentId, ...status }));
  }
}
