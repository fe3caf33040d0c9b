import type { Message } from '../../protocol/message';

/** Unread messages that mention the member: their chats say so in the list. */
export class UnreadMentions {
  readonly #byChannel = new Map<string, readonly Message[]>();

  has(channelId: string): boolean {
    return this.#byChannel.has(channelId);
  }

  add(channelId: string, message: Message): void {
    this.#byChannel.set(channelId, [...(this.#byChannel.get(channelId) ?? []), message]);
  }

  /** Lets go of those that were read or withdrawn, else of all; tells whether the chat's last one went. */
  forget(channelId: string, isOver: (message: Message) => boolean = () => true): boolean {
    const left = this.#byChannel.get(channelId)?.filter((message) => !isOver(message));
    if (!left) return false;
    if (left.length > 0) this.#byChannel.set(channelId, left);
    else this.#byChannel.delete(channelId);
    return left.length === 0;
  }

  clear(): void {
    this.#byChannel.clear();
  }
}

/** Whether the message calls the member, alone or with everybody; their own never does. */
export function mentions({ senderId, mentions = [] }: Message, memberId: string | undefined) {
  if (!memberId || senderId === memberId) return false;
  return mentions.some((id) => id === memberId || id === 'all');
}
