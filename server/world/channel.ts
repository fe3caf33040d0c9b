import type { Draft, Message } from './message';
import type { User } from './user';

/** What one member has made of a conversation in the own list. */
export interface Membership {
  /** Order of the newest message that was read. */
  lastReadSeq: number;
  pinnedAt?: number;
  muted?: boolean;
  hidden: boolean;
  markedUnread?: boolean;
}

/** One conversation with its members and its whole history, oldest message first. */
export class Channel {
  status: 'active' | 'dissolved' = 'active';
  announcement?: string;
  announcementTs?: number;
  /** The project that a group belongs to. */
  projectId?: string;
  /** The project that a direct chat with an agent is set to. */
  projectKey?: string;
  readonly members = new Map<string, Membership>();
  readonly messages: Message[] = [];

  constructor(
    readonly id: string,
    readonly channelType: 'dm' | 'group',
    public name: string,
    readonly creatorId: string,
    readonly createdAt: number,
  ) {}

  get lastMessage(): Message | undefined {
    return this.messages.at(-1);
  }

  get lastActiveTs(): number {
    return this.lastMessage?.ts ?? this.createdAt;
  }

  /** The other side of a direct chat. */
  peerOf(userId: string): string | undefined {
    if (this.channelType !== 'dm') return undefined;
    for (const id of this.members.keys()) if (id !== userId) return id;
    return userId;
  }

  membershipOf(userId: string): Membership {
    const membership = this.members.get(userId);
    if (!membership) throw new Error(`${userId} is no member of ${this.id}`);
    return membership;
  }

  join(userId: string): Membership {
    const membership: Membership = {
      lastReadSeq: this.lastMessage?.orderSeq ?? 0,
      hidden: false,
    };
    this.members.set(userId, membership);
    return membership;
  }

  /** Adds a message as the newest one: time and order never run backwards. */
  append(id: string, sender: User, draft: Draft, at: number): Message {
    const last = this.lastMessage;
    const message: Message = {
      id,
      channelId: this.id,
      senderId: sender.id,
      senderName: sender.name,
      senderType: sender.memberType,
      msgType: 'text',
      text: '',
      status: 'done',
      ...draft,
      ts: Math.max(at, last?.ts ?? 0),
      orderSeq: (last?.orderSeq ?? 0) + 1,
    };
    this.messages.push(message);
    return message;
  }

  /** Unread messages of others, counted up to 100 as the badge does. */
  unreadOf(userId: string): number {
    const readSeq = this.members.get(userId)?.lastReadSeq ?? 0;
    let unread = 0;
    for (let index = this.messages.length - 1; index >= 0 && unread < 100; index--) {
      const message = this.messages[index];
      if (!message || message.orderSeq <= readSeq) break;
      if (message.senderId !== userId && message.status !== 'recalled') unread++;
    }
    return unread;
  }

  /** Everything up to a moment is read; what arrives later is not, whatever the reader's clock says. */
  markRead(userId: string, until: number): void {
    const membership = this.membershipOf(userId);
    const newest = this.messages.findLast((message) => message.ts <= until)?.orderSeq ?? 0;
    membership.lastReadSeq = Math.max(membership.lastReadSeq, newest);
    membership.markedUnread = false;
  }
}
