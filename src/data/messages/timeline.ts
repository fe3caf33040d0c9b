import type { Message } from '../../protocol/message';

/** The session scope of messages that belong to no project. */
export const plainScope = 'none';

export function scopeKeyOf(message: Message): string {
  return message.projectKey ?? plainScope;
}

/** The order of a conversation: by time, then by the server's sequence, then by id. */
export function compareMessages(a: Message, b: Message): number {
  if (a.ts !== b.ts) return a.ts - b.ts;
  if (a.orderSeq !== b.orderSeq) return a.orderSeq - b.orderSeq;
  if (a.id === b.id) return 0;
  return a.id < b.id ? -1 : 1;
}

/** Those before the first that may be missing, or lack something: a reply that still grew may have grown on. */
export function withoutHoles(messages: readonly Message[], doubtFrom: Message | undefined) {
  if (!doubtFrom) return messages;
  const last = doubtFrom.status === 'streaming' ? -1 : 0;
  return messages.filter((message) => Math.sign(compareMessages(message, doubtFrom)) <= last);
}

/** Messages in their order, each id once. One without an id is none. */
export class Timeline {
  #messages: readonly Message[] = [];
  #byId = new Map<string, Message>();
  /** From this message on there may be holes until the newest page comes. */
  doubtFrom?: Message;

  constructor(messages: Iterable<Message> = []) {
    this.replaceAll(messages);
  }

  /** A new list after every change; a list once read never changes. */
  get messages(): readonly Message[] {
    return this.#messages;
  }

  get(id: string): Message | undefined {
    return this.#byId.get(id);
  }

  has(id: string): boolean {
    return this.#byId.has(id);
  }

  /** Adds the message or puts it in place of the copy with its id. */
  put(message: Message): void {
    if (!message.id) return;
    const held = this.#byId.get(message.id);
    this.#byId.set(message.id, message);
    if (held && compareMessages(held, message) === 0) {
      this.#messages = this.#messages.with(this.#indexOf(held), message);
      return;
    }
    const others = held ? this.#messages.toSpliced(this.#indexOf(held), 1) : this.#messages;
    this.#messages = others.toSpliced(placeAfter(others, message), 0, message);
  }

  /** Adds those that are missing and returns how many they were. */
  addMissing(messages: readonly Message[]): number {
    const before = this.#messages.length;
    const missing = messages.filter((message) => !this.has(message.id));
    if (missing.length > 0) this.replaceAll([...this.#messages, ...missing]);
    return this.#messages.length - before;
  }

  replaceAll(messages: Iterable<Message>): void {
    this.#byId = new Map();
    for (const message of messages) if (message.id) this.#byId.set(message.id, message);
    this.#messages = [...this.#byId.values()].sort(compareMessages);
  }

  remove(id: string): boolean {
    const held = this.#byId.get(id);
    if (!held) return false;
    this.#messages = this.#messages.toSpliced(this.#indexOf(held), 1);
    return this.#byId.delete(id);
  }

  #indexOf(held: Message): number {
    return placeAfter(this.#messages, held) - 1;
  }
}

/** Where a message goes so that it stands after all that sort before it or like it. */
function placeAfter(messages: readonly Message[], message: Message): number {
  let low = 0;
  let high = messages.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (compareMessages(messages[middle] as Message, message) > 0) high = middle;
    else low = middle + 1;
  }
  return low;
}
