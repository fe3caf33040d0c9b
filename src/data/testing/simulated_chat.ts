import type { Message } from '../../protocol/message';
import {
  ClientMessageUpdatedEnvelope,
  ClientMsgNewEnvelope,
  ClientMsgPatchEnvelope,
  ClientMsgPurgedEnvelope,
  ClientMsgRecalledEnvelope,
} from '../../protocol/server_envelopes';
import { MessageRepository } from '../messages/message_repository';
import { pageSize } from '../messages/page_merge';
import { compareMessages, scopeKeyOf } from '../messages/timeline';
import { message, StandInPreviews } from './message_stand_ins';

interface Event {
  readonly apply: () => void;
  /** The message that it changes. */
  readonly about?: string;
}

interface Request {
  /** Hands over what the server saw when it answered; undefined while the request is on its way. */
  answer?: () => void;
  /** The last event that the server sent before it answered. */
  after?: Event;
  /** Lets the server answer now. */
  readonly serve: () => () => void;
  readonly reject: (error: Error) => void;
}

/**
 * One chat at the server for tests: the truth about it, and a repository that hears of it over a
 * link that loses what is on its way when it breaks, and by requests that take their time.
 */
export class SimulatedChat {
  readonly id = 'c';
  readonly client: MessageRepository;
  history: Message[] = [];
  online = true;
  /** The session that the member chose. */
  scope = 'none';
  events: Event[] = [];
  /** Changed while the client did not hold them or did not hear: its copies may be outdated. */
  readonly outdated = new Set<string>();
  requests: Request[] = [];
  /** What the member wrote and the client has not heard of from here, by client message id. */
  readonly unsent = new Map<string, { text: string; scope: string }>();
  readonly #accepted = new Map<string, string>();
  #clock = 1000;
  #seq = 0;

  constructor() {
    const older = (scope: string | undefined, before: { ts: number; orderSeq: number }) =>
      this.inScope(scope).filter((one) => compareMessages(one, { ...one, ...before }) < 0);
    this.client = new MessageRepository(new StandInPreviews(), {
      fetchMessages: (_, scope) => this.#ask(() => this.inScope(scope).slice(-pageSize)),
      fetchMessagesBefore: ({ before: { ts, orderSeq }, projectScope }) =>
        this.#ask(() => older(projectScope, { ts, orderSeq }).slice(-pageSize)),
      fetchMessagesAfter: (_, { ts, orderSeq }) =>
        this.#ask(() =>
          this.history
            .filter((one) => compareMessages(one, { ...one, ts, orderSeq }) > 0)
            .slice(0, pageSize),
        ),
      fetchMessageContext: ({ messageId }) =>
        this.#ask(() => {
          const at = this.history.findIndex(({ id }) => id === messageId);
          const messages = this.history.slice(Math.max(0, at - 25), at + 25);
          return { messages, hasMoreAfter: at + 25 < this.history.length };
        }),
      fetchMessageCard: () => Promise.reject(new Error('not simulated')),
    });
    this.client.attachSessionHooks({ scopeOf: () => this.scope, absorbForeign: () => {} });
  }

  inScope(scope: string | undefined): readonly Message[] {
    return this.history.filter((one) => scope === undefined || scopeKeyOf(one) === scope);
  }

  // What happens at the server

  post(values: Partial<Message>, clientMsgId?: string): void {
    const orderSeq = ++this.#seq;
    // Some messages share their time.
    if (orderSeq % 3 > 0) this.#clock += 10;
    const posted = message(`m${orderSeq}`, this.#clock, { orderSeq, ...values });
    this.history.push(posted);
    if (clientMsgId) this.#accepted.set(clientMsgId, posted.id);
    this.#tellNew(posted, clientMsgId);
  }

  /** Takes what the member sent; the second time it only repeats its answer. */
  accept(text: string, clientMsgId: string): void {
    const known = this.history.find(({ id }) => id === this.#accepted.get(clientMsgId));
    if (known) this.#tellNew(known, clientMsgId);
    else this.post({ text, senderId: 'me', ...inSession(this.scope) }, clientMsgId);
  }

  /** Tells once more of a reply as it was begun, if the client holds it by then. */
  repeatBeginning(messageId: string): void {
    this.#tell(() => {
      const reply = this.client.messagesOf(this.id).find(({ id }) => id === messageId);
      if (!reply) return;
      const begun = { ...reply, text: '', status: 'streaming' };
      const fields = { channelId: this.id, message: begun };
      this.client.applyServerMessage(ClientMsgNewEnvelope.of(fields));
    });
  }

  grow(messageId: string, done: boolean): void {
    const seq = ++this.#seq;
    const repeats = Number(messageId.slice(1)) % 3 === 0;
    const text = repeats ? '哈'.repeat(1 + (seq % 3)) : `<${seq}>`;
    // Only its newest page tells for sure how such a text goes on.
    if (repeats) this.outdated.add(messageId);
    this.#change(messageId, (old) => ({
      ...old,
      text: old.text + text,
      status: done ? 'done' : old.status,
    }));
    const patch = { channelId: this.id, messageId, seq, text, done };
    this.#tell(() => this.client.applyPatch(ClientMsgPatchEnvelope.of(patch)));
  }

  recall(messageId: string): void {
    this.#change(messageId, (old) => ({ ...old, status: 'recalled' }));
    const recalled = ClientMsgRecalledEnvelope.of({ channelId: this.id, messageId, ts: 1 });
    this.#tell(() => this.client.applyRecall(recalled), messageId);
  }

  edit(messageId: string): void {
    const edited = this.#change(messageId, (old) => ({ ...old, text: `edit ${++this.#seq}` }));
    const updated = ClientMessageUpdatedEnvelope.of({ channelId: this.id, message: edited });
    this.#tell(() => this.client.applyMessageUpdated(updated), messageId);
  }

  /** The client hears of it at once: one that missed it may go on showing what it holds. */
  purge(): void {
    if (!this.online) return;
    this.history = [];
    this.#accepted.clear();
    this.#tell(() => {
      this.client.applyPurged(ClientMsgPurgedEnvelope.of({ channelId: this.id }));
      this.load();
    });
    while (this.events.length > 0) this.deliver();
  }

  // The way between the two

  deliver(): void {
    const event = this.events.shift();
    const held = this.client.messagesOf(this.id).some(({ id }) => id === event?.about);
    if (event?.about && !held) this.outdated.add(event.about);
    event?.apply();
  }

  disconnect(): void {
    this.online = false;
    for (const { about } of this.events) if (about) this.outdated.add(about);
    this.events = [];
    // What the server has not answered by now it never will.
    for (const request of this.requests.filter(({ answer }) => !answer)) this.fail(request);
  }

  reconnect(): void {
    this.online = true;
    this.client.history.invalidateHistory();
    this.load();
  }

  load(): void {
    this.client.history.refetchHistory(this.id).catch(() => {});
  }

  /** Shows a message of long ago with those around it. */
  async locate(messageId: string): Promise<void> {
    const { client, id: channelId } = this;
    if (!client.history.isHistoryLoaded(channelId)) return;
    const target = { channelId, messageId, userId: 'me' };
    const { messages, hasMoreAfter } = await client.history.fetchContextWindow(target);
    // Another session is on show by now.
    if (!this.inScope(this.scope).some(({ id }) => id === messageId)) return;
    if (hasMoreAfter) {
      client.history.enterWindow(channelId, messages);
    } else {
      client.history.exitWindow(channelId);
      client.history.prependHistory(channelId, messages);
    }
  }

  switchSession(): void {
    this.scope = this.scope === 'none' ? 'project' : 'none';
    this.load();
  }

  /** The server answers now; its answer arrives with `reply`. */
  serve(request: Request): void {
    if (request.answer) return;
    request.answer = request.serve();
    request.after = this.events.at(-1);
  }

  /** An answer can overtake the last events that were sent before it, not many of them. */
  reply(request: Request): void {
    const { answer, after } = request;
    if (!answer || (after && this.events.indexOf(after) > 10)) return;
    this.requests.splice(this.requests.indexOf(request), 1);
    answer();
  }

  fail(request: Request): void {
    this.requests.splice(this.requests.indexOf(request), 1);
    request.reject(new Error('no network'));
  }

  #ask<T>(read: () => T): Promise<T> {
    return new Promise((resolve, reject) => {
      const serve = () => {
        const seen = read();
        return () => resolve(seen);
      };
      this.requests.push({ serve, reject });
    });
  }

  #tellNew(posted: Message, clientMsgId?: string): void {
    const fields = { channelId: this.id, message: posted, clientMsgId };
    this.#tell(() => {
      this.client.applyServerMessage(ClientMsgNewEnvelope.of(fields));
      if (clientMsgId) this.unsent.delete(clientMsgId);
    });
  }

  #tell(apply: () => void, about?: string): void {
    if (this.online) this.events.push({ apply, about });
    else if (about) this.outdated.add(about);
  }

  #change(messageId: string, change: (old: Message) => Message): Message {
    const index = this.history.findIndex(({ id }) => id === messageId);
    const changed = change(this.history[index] as Message);
    this.history = this.history.with(index, changed);
    return changed;
  }
}

export function inSession(scope: string): Partial<Message> {
  return { projectKey: scope === 'none' ? undefined : scope };
}
