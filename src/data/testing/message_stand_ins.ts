import { Message } from '../../protocol/message';
import type { MessageCalls } from '../messages/message_history';
import type { MessagePreviews } from '../messages/message_repository';

/** Neighbours of the message layer for tests. */

export function message(id: string, ts: number, values: Partial<Message> = {}): Message {
  return Message.of({ id, ts, channelId: 'c', senderId: 'other', text: id, ...values });
}

/** Messages "m<from>" to "m<to>", at those times. */
export function messages(from: number, to: number, values: Partial<Message> = {}): Message[] {
  return Array.from({ length: to - from + 1 }, (_, i) => message(`m${from + i}`, from + i, values));
}

export function ids(list: readonly Message[]): string {
  return list.map(({ id }) => id).join(' ');
}

/** Lets everything go on that waits for an answer which is there. */
export function settled(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}

/** The conversation list: one last message a chat. */
export class StandInPreviews implements MessagePreviews {
  readonly last = new Map<string, Message>();
  readonly failed = new Map<string, Message | undefined>();

  channelOf(channelId: string) {
    return { lastMessage: this.last.get(channelId) };
  }

  touchLastMessage(channelId: string, last: Message): void {
    this.last.set(channelId, last);
  }

  withdrawLastMessage(channelId: string, messageId: string, previous?: Message): void {
    if (this.last.get(channelId)?.id !== messageId) return;
    if (previous) this.last.set(channelId, previous);
    else this.last.delete(channelId);
  }

  setFailed(channelId: string, message?: Message): void {
    this.failed.set(channelId, message);
  }

  applyCardPreview(channelId: string, messageId: string, cardPayload: unknown): void {
    this.#change(channelId, messageId, { cardPayload });
  }

  applyRecall(channelId: string, messageId: string, recalledAt: number): void {
    this.#change(channelId, messageId, { status: 'recalled', recalledAt });
  }

  #change(channelId: string, messageId: string, values: Partial<Message>): void {
    const last = this.last.get(channelId);
    if (last?.id === messageId) this.last.set(channelId, { ...last, ...values });
  }
}

/** Chats that have no sessions. */
export const noSessions = { chosenSession: () => undefined, chooseAgain: () => undefined };

interface Asked {
  readonly call: keyof MessageCalls;
  readonly args: readonly unknown[];
  answer(value: unknown): Promise<void>;
  fail(error?: Error): Promise<void>;
}

/** The server's message calls, each answered by the test when it wants. */
export class StandInCalls {
  readonly asked: Asked[] = [];

  readonly calls: MessageCalls = {
    fetchMessages: (...args) => this.#ask('fetchMessages', args),
    fetchMessagesBefore: (...args) => this.#ask('fetchMessagesBefore', args),
    fetchMessagesAfter: (...args) => this.#ask('fetchMessagesAfter', args),
    fetchMessageContext: (...args) => this.#ask('fetchMessageContext', args),
    fetchMessageCard: (...args) => this.#ask('fetchMessageCard', args),
  };

  /** The oldest call without an answer. */
  next(): Asked {
    const asked = this.asked.shift();
    if (!asked) throw new Error('nothing was asked for');
    return asked;
  }

  #ask<T>(call: Asked['call'], args: readonly unknown[]): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      this.asked.push({
        call,
        args,
        answer: (value) => {
          resolve(value as T);
          return settled();
        },
        fail: (error = new Error('no network')) => {
          reject(error);
          return settled();
        },
      });
    });
  }
}
