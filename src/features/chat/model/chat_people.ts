import { dmPeerIdOf } from '../../../data/messages/chat_session_store';
import { everyoneId } from '../../../data/messages/mention_rule';
import { isAgentPeer } from '../../../data/people/is_agent_peer';
import type { ChannelSummary } from '../../../protocol/channel';
import type { Message } from '../../../protocol/message';
import type { ChatViewSetup } from './chat_view_setup';

const nobody: readonly string[] = [];

/** Who is in the chat: names, pictures, and who of them is an agent. */
export class ChatPeople {
  readonly #setup: ChatViewSetup;
  #names: ReadonlyMap<string, string> = new Map();
  #avatars: ReadonlyMap<string, string> = new Map();

  constructor(setup: ChatViewSetup) {
    this.#setup = setup;
  }

  /** The agents of a group, as far as they are known. */
  get agentIds(): readonly string[] {
    const { channelId, members } = this.#setup;
    const agents =
      members.agentsOf(channelId) ??
      members.knownOf(channelId).filter(({ memberType }) => memberType === 'agent');
    return agents.map(({ id }) => id);
  }

  /** Asks everybody who knows names and pictures; whoever is asked later knows better. */
  refresh(row: ChannelSummary | undefined, messages: readonly Message[]): void {
    const { channelId, myAgents, members, contacts, auth } = this.#setup;
    const { memberId, name, account, avatar } = auth.value;
    const names = new Map<string, string>();
    const avatars = new Map<string, string>();
    const learn = (id: string, name?: string, avatar?: string) => {
      if (name) names.set(id, name);
      if (avatar) avatars.set(id, avatar);
    };
    for (const { id, name, avatar } of myAgents.guides) learn(id, name, avatar);
    for (const { id, name, avatar } of members.knownOf(channelId)) learn(id, name, avatar);
    if (row) {
      const ids = new Set<string>();
      for (const one of messages) {
        ids.add(one.senderId);
        for (const id of mentionedIn(one)) ids.add(id);
      }
      for (const id of this.agentIds) ids.add(id);
      for (const id of ids) learn(id, contacts.nameOf(id), contacts.avatarOf(id));
      const peerId = peerIdOf(row, memberId);
      if (peerId) learn(peerId, row.remark || row.name, row.avatar);
    }
    for (const { senderId, senderName } of messages) learn(senderId, senderName);
    if (memberId) learn(memberId, name || account, avatar);
    this.#names = names;
    this.#avatars = avatars;
  }

  /** Whether the message names nobody who is new here, or has another name now. */
  fits(message: Message): boolean {
    const { senderId, senderName } = message;
    const isOwn = senderId === this.#setup.auth.value.memberId;
    const knowsSender = isOwn || !senderName || this.#names.get(senderId) === senderName;
    return knowsSender && mentionedIn(message).every((id) => this.#names.has(id));
  }

  nameOf(userId: string): string | undefined {
    return this.#names.get(userId);
  }

  /** The name that a sheet or an alert can show of anybody. */
  displayNameOf(userId: string, fallback = 'Agent'): string {
    const { channelId, members } = this.#setup;
    return this.nameOf(userId) || members.memberOf(channelId, userId)?.name || fallback;
  }

  avatarOf(userId: string): string | undefined {
    return this.#avatars.get(userId) ?? this.#setup.contacts.avatarOf(userId);
  }

  /** Whether the other member of this direct chat is an agent. */
  isAgentPeer(userId: string): boolean {
    return isAgentPeer(this.#setup, this.#setup.channelId, userId);
  }

  /** Whether a member of this chat is an agent that takes commands. */
  isAgentMember(userId: string): boolean {
    const { myAgents, contacts, presence } = this.#setup;
    return (
      contacts.isAgentMember(userId) ??
      (presence.agentStatusOf(userId) !== undefined ||
        userId.startsWith('agent_') ||
        myAgents.guides.some(({ id }) => id === userId))
    );
  }
}

/** What agents write mentions nobody, whatever it looks like. */
function mentionedIn({ senderType, mentions }: Message): readonly string[] {
  if (!mentions || senderType === 'agent') return nobody;
  return mentions.filter((id) => id !== everyoneId);
}

/** What view models are made from. */
export interface ChatSources {
  readonly setup: ChatViewSetup;
  readonly people: ChatPeople;
}

/** The other member; undefined in a group. */
export function peerIdOf(
  row: ChannelSummary | undefined,
  myId: string | undefined,
): string | undefined {
  return row?.channelType === 'dm' ? dmPeerIdOf(row, myId) : undefined;
}
