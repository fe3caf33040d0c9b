import { KelvoApiError } from '../../core/kelvo_api_error';
import { ChannelBadge, ChannelBatch, ChannelPage, ChannelSummary } from '../../protocol/channel';
import { Message } from '../../protocol/message';
import {
  ClientChannelHiddenEnvelope,
  ClientChannelMemberUpdatedEnvelope,
  ClientChannelPatchEnvelope,
  ClientChannelUpsertEnvelope,
  ClientMsgNewEnvelope,
} from '../../protocol/server_envelopes';
import { sortedForList } from '../channels/channel_order';
import { ChannelRepository } from '../channels/channel_repository';
import { ChannelWindow } from '../channels/channel_window';
import { SteadyReads } from '../link/steady_reads';

const pageSize = 5;

/** A chat as the server keeps it for the member. */
interface Chat {
  readonly id: string;
  name: string;
  readonly createdAt: number;
  readonly messages: Message[];
  readSeq: number;
  pinnedAt?: number;
  muted: boolean;
  hidden: boolean;
  left: boolean;
}

interface Request {
  /** Hands over what the server saw when it answered; undefined while the request is on its way. */
  answer?: () => void;
  readonly serve: () => () => void;
  readonly reject: () => void;
}

/**
 * The member's conversations at the server for tests: the truth about them, and a list that hears of them over a link
 * that loses what is on its way when it breaks, and by requests whose answers come whenever they like.
 */
export class SimulatedChannels {
  readonly repository = new ChannelRepository(() => 'me');
  readonly reads = new SteadyReads();
  readonly window: ChannelWindow;
  readonly chats = new Map<string, Chat>();
  online = false;
  signIn = 1;
  events: (() => void)[] = [];
  requests: Request[] = [];
  #clock = 1000;
  #seq = 0;

  constructor(count: number) {
    for (let i = 0; i < count; i++) this.post(this.open().id);
    this.window = new ChannelWindow({
      client: this.client,
      reads: this.reads,
      repository: this.repository,
      myAgents: { guideChannelIds: new Set() },
      currentMemberId: () => 'me',
    });
  }

  /** What the member's list should show, in its order. */
  get rows(): readonly ChannelSummary[] {
    const listed = [...this.chats.values()].filter(({ hidden, left }) => !hidden && !left);
    return sortedForList(listed.map((chat) => this.rowOf(chat)));
  }

  /** Counted up to 100. */
  get badge(): ChannelBadge {
    const counts = this.rows.map(({ muted, unreadCount }) => (muted ? 0 : unreadCount));
    const unread = counts.reduce((sum, count) => sum + count, 0);
    return ChannelBadge.of({ unread: Math.min(unread, 100), capped: unread >= 100 });
  }

  rowOf(chat: Chat): ChannelSummary {
    const { id, name, createdAt, messages, muted, pinnedAt, readSeq } = chat;
    const unread = messages.filter((one) => one.orderSeq > readSeq && one.senderId !== 'me');
    const lastMessage = messages.at(-1);
    return ChannelSummary.of({
      id,
      name,
      createdAt,
      lastMessage,
      lastActiveTs: lastMessage?.ts ?? createdAt,
      unreadCount: unread.length,
      muted,
      pinned: pinnedAt !== undefined,
      pinnedAt,
      // Tells for which sign-in the row was read.
      orgId: `sign-in ${this.signIn}`,
    });
  }

  // What happens at the server

  open(): Chat {
    const id = `c${this.chats.size}`;
    const createdAt = this.#now();
    const chat: Chat = {
      ...{ id, name: id, createdAt, messages: [], readSeq: 0 },
      ...{ muted: false, hidden: false, left: false },
    };
    this.chats.set(id, chat);
    return chat;
  }

  post(id: string, senderId = 'ann'): void {
    const chat = this.#chat(id);
    const orderSeq = ++this.#seq;
    const facts = { id: `m${orderSeq}`, channelId: id, orderSeq, senderId };
    const message = Message.of({ ...facts, ts: this.#now() });
    chat.hidden = false;
    chat.messages.push(message);
    const event = ClientMsgNewEnvelope.of({ channelId: id, message });
    this.#tell(() => this.repository.applyMsgNew(event));
  }

  rename(id: string, name: string): void {
    this.#chat(id).name = name;
    const event = ClientChannelPatchEnvelope.of({ channelId: id, name });
    this.#tell(() => this.repository.applyChannelPatch(event));
  }

  /** The member reads on another device. */
  readElsewhere(id: string): void {
    this.#chat(id).readSeq = this.#seq;
    const event = ClientChannelPatchEnvelope.of({ channelId: id, unreadDirty: true });
    this.#tell(() => this.repository.applyChannelPatch(event));
  }

  set(id: string, values: Partial<Pick<Chat, 'muted' | 'pinnedAt'>>): void {
    const chat = this.#chat(id);
    Object.assign(chat, values);
    if (chat.hidden || chat.left) return;
    const event = ClientChannelUpsertEnvelope.of({ channel: this.rowOf(chat) });
    this.#tell(() => this.repository.applyChannelUpsert(event));
  }

  hide(id: string): void {
    this.#chat(id).hidden = true;
    const event = ClientChannelHiddenEnvelope.of({ channelId: id });
    this.#tell(() => this.repository.applyChannelHidden(event));
  }

  leave(id: string): void {
    this.#chat(id).left = true;
    const event = { channelId: id, action: 'removed', userIds: ['me'] };
    this.#tell(() =>
      this.repository.applyMemberUpdated(ClientChannelMemberUpdatedEnvelope.of(event)),
    );
  }

  // What the member does; the server hears of it as soon as it answers

  read(id: string): void {
    const seen = this.repository.channelOf(id)?.lastMessage?.orderSeq;
    if (!this.online || !seen) return;
    const chat = this.#chat(id);
    chat.readSeq = Math.max(chat.readSeq, seen);
    this.repository.markChannelRead(id);
  }

  readonly client = {
    fetchChannelPage: ({ cursor }: { cursor?: string }) => this.#ask(() => this.#page(cursor)),
    fetchChannelBatch: (_: string, ids: readonly string[]) =>
      this.#ask(() => {
        const known = ids.filter((id) => this.chats.get(id)?.left === false);
        const channels = known.map((id) => this.rowOf(this.#chat(id)));
        return ChannelBatch.of({ channels, missing: ids.filter((id) => !known.includes(id)) });
      }),
    fetchChannelBadge: () => this.#ask(() => this.badge),
    hideChannel: (id: string) => this.#ask(() => this.hide(id)),
    muteChannel: (id: string, muted: boolean) => this.#ask(() => this.set(id, { muted })),
    pinChannel: ({ channelId, pinned }: { channelId: string; pinned: boolean }) =>
      this.#ask(() => this.set(channelId, { pinnedAt: pinned ? this.#now() : undefined })),
  };

  /** The member's own message shows before the server has it, which takes none for a chat that was left. */
  write(id: string): void {
    if (!this.online || this.#chat(id).left) return;
    const echo = { id: `local-${++this.#seq}`, channelId: id, senderId: 'me' };
    this.repository.touchLastMessage(id, Message.of({ ...echo, ts: this.#clock + 1 }));
    this.post(id, 'me');
  }

  // The way between the two

  connect(): void {
    this.reads.handleConnectionState('connecting');
    this.online = true;
    void this.reads.read(() => this.window.loadFirst());
  }

  disconnect(): void {
    this.online = false;
    this.events = [];
    this.reads.handleConnectionState('disconnected');
    // What the server has not answered by now it never will.
    for (const request of this.requests.filter(({ answer }) => !answer)) this.fail(request);
  }

  signOut(): void {
    this.disconnect();
    this.signIn += 1;
    this.repository.clearOnLogout();
    this.window.clearOnLogout();
  }

  deliver(): void {
    this.events.shift()?.();
  }

  /** Everything arrives that is on its way by now. */
  settle(): void {
    while (this.events.length > 0) this.deliver();
    for (const request of [...this.requests]) {
      this.serve(request);
      this.reply(request);
    }
  }

  /** The server answers now; its answer arrives with `reply`, however many events overtake it. */
  serve(request: Request): void {
    request.answer ??= request.serve();
  }

  reply(request: Request): void {
    if (!request.answer) return;
    this.requests.splice(this.requests.indexOf(request), 1);
    request.answer();
  }

  fail(request: Request): void {
    this.requests.splice(this.requests.indexOf(request), 1);
    request.reject();
  }

  #ask<T>(read: () => T): Promise<T> {
    if (!this.online) return Promise.reject(KelvoApiError.noReply());
    return new Promise((resolve, reject) => {
      this.requests.push({
        serve: () => {
          const answer = read();
          return () => resolve(answer);
        },
        reject: () => reject(KelvoApiError.noReply()),
      });
    });
  }

  #page(cursor = ''): ChannelPage {
    const after = cursor && (JSON.parse(cursor) as ChannelSummary);
    // The cursor is a place in the order: rows that come or go make no gap.
    const rows = after
      ? sortedForList([after, ...this.rows.filter(({ id }) => id !== after.id)])
      : this.rows;
    const rest = after ? rows.slice(rows.indexOf(after) + 1) : rows;
    const channels = rest.slice(0, pageSize);
    const last = rest.length > pageSize ? channels.at(-1) : undefined;
    return ChannelPage.of({ channels, nextCursor: last && JSON.stringify(last) });
  }

  #tell(event: () => void): void {
    if (this.online) this.events.push(event);
  }

  #chat(id: string): Chat {
    const chat = this.chats.get(id);
    if (!chat) throw new Error(`no chat ${id}`);
    return chat;
  }

  #now(): number {
    this.#clock += 10;
    return this.#clock;
  }
}
