import { nowMs } from '../../core/time_stamp_util';
import type { Message, MessageMedia } from '../../protocol/message';
import type { HeldMessages } from './held_messages';
import { compareMessages } from './timeline';
import {
  type ComingSession,
  localIdOf,
  type SendSettle,
  type UnsentMessage,
} from './unsent_messages';

/** Milliseconds for which something else waits for the answer to a message. */
const answerPatience = 3000;

/** The conversation list, whose rows show the last message of each chat. */
export interface LastMessages {
  touchLastMessage(channelId: string, message: Message): void;
  /** The message is no longer there; `previous` is the chat's last one, as far as it is known. */
  withdrawLastMessage(channelId: string, messageId: string, previous?: Message): void;
  /** The newest message of the chat that waits to be sent again; none when there is none. */
  setFailed(channelId: string, message?: Message): void;
}

interface ConfirmedEcho {
  /** None when the message was not written here, or was given up. */
  readonly echoId: string | undefined;
  readonly wasShown: boolean;
  readonly settle: () => void;
}

/** The member's own messages on their way: what the chat shows of them, and who waits for their end. */
export class OwnMessages {
  readonly #held: HeldMessages;
  readonly #previews: LastMessages;

  constructor(held: HeldMessages, previews: LastMessages) {
    this.#held = held;
    this.#previews = previews;
    held.unsent.changes.listen(({ echo: { channelId } }) => {
      previews.setFailed(channelId, held.unsent.failedIn(channelId));
    });
  }

  /** Shows a message that is about to be sent. */
  appendLocalMessage(
    echo: Message,
    sending: Pick<UnsentMessage, 'clientMsgId' | 'replyToId' | 'staged' | 'session' | 'isKept'>,
  ): void {
    const { channelId } = echo;
    const { main } = this.#held.cache.touch(channelId);
    this.#held.unsent.add({
      ...sending,
      echo,
      scope: this.#held.scopeOf(channelId),
      after: this.#held.confirmedOf(main).at(-1),
      state: 'sending',
      followers: [],
      ...this.#waitFor(sending.session, echo),
    });
    main.put(echo);
    this.#held.cache.trim(channelId);
    this.#previews.touchLastMessage(channelId, echo);
    this.#held.changes.emit({ channelId, type: 'append', messageId: echo.id });
  }

  /** Shows a message of an earlier page in its place. */
  bringBack(message: Omit<UnsentMessage, 'followers'>): void {
    const { echo, scope } = message;
    const { channelId } = echo;
    this.#held.unsent.add({ ...message, followers: [] });
    const main = this.#held.cache.get(channelId)?.main;
    const shownScope = this.#held.scopeOf(channelId);
    if (!main || (scope ?? shownScope) !== shownScope) return;
    main.put(echo);
    this.#held.settleArrived(channelId);
    this.#held.changes.emit({ channelId, type: 'reset' });
  }

  /** With a `session`, it goes out once the chat shows that one. */
  markSending(localId: string, session?: ComingSession): void {
    const echo = this.#held.unsent.get(localId)?.echo;
    if (!echo) return;
    this.#held.unsent.change(localId, {
      state: 'sending',
      isHandedOver: false,
      isLeft: false,
      ...this.#waitFor(session, echo),
    });
    this.#emitPatch(echo);
  }

  noteHandedOver(localId: string): void {
    this.#held.unsent.change(localId, { isHandedOver: true });
  }

  /** Its frame has left. */
  noteWentOut(localId: string): void {
    this.#held.unsent.change(localId, { isHandedOver: true, sentAt: nowMs() });
  }

  markSendFailed(localId: string): void {
    const { unsent } = this.#held;
    const message = unsent.change(localId, { state: 'failed', isLeft: false, followers: [] });
    if (!message) return;
    // A page may have brought its copy meanwhile.
    this.#held.settleArrived(message.echo.channelId);
    if (!unsent.has(localId)) return;
    if (message.onSettle) unsent.change(localId, { onSettle: undefined });
    if (message.isKept) this.#hide(message.echo);
    else this.#emitPatch(message.echo);
    message.onSettle?.({});
  }

  /** The server does not take the message's file. */
  noteFileRefused(localId: string, refusal?: string): void {
    const staged = this.#held.unsent.get(localId)?.staged;
    if (!staged) return;
    this.#held.unsent.change(localId, { staged: { ...staged, isRefused: true, refusal } });
  }

  /** Whether the chat shows the session that it was written in, as far as that is known. */
  isInShownSession(localId: string): boolean {
    const { channelId } = this.#held.unsent.get(localId)?.echo ?? {};
    if (channelId === undefined) return false;
    const scope = this.#held.scopeOf(channelId);
    return this.#held.unsent.inScope(channelId, scope).some(({ echo }) => echo.id === localId);
  }

  /** The file is uploaded: from now on the message shows the server's copy. */
  updateLocalMedia(localId: string, media: MessageMedia): void {
    const message = this.#held.unsent.get(localId);
    if (!message) return;
    const echo = { ...message.echo, media };
    this.#replaceEcho(echo, { staged: undefined });
    this.#emitPatch(echo);
  }

  dropLocalMessage(localId: string): void {
    const message = this.#held.unsent.take(localId);
    if (message) this.#hide(message.echo);
  }

  /** Keeps the messages of a batch in this order while the server's copies come back one by one. */
  chainLocalOrder(localIds: readonly string[]): void {
    for (const [index, localId] of localIds.entries()) {
      this.#held.unsent.change(localId, { followers: localIds.slice(index + 1) });
    }
  }

  /** It goes out before these, which stood above it. */
  letPass(localId: string, passedIds: readonly string[]): void {
    const message = this.#held.unsent.get(localId);
    const passed = passedIds.flatMap((id) => this.#held.unsent.get(id) ?? []);
    if (!message) return;
    this.#pushBelow(message.echo.ts, passed);
    this.#held.changes.emit({ channelId: message.echo.channelId, type: 'reset' });
  }

  /**
   * Calls `onSettle` once, when the server took or refused the message or no answer came. After that last one, it can
   * be watched again: it may have arrived all the same.
   */
  watchSettle(clientMsgId: string, onSettle: (settle: SendSettle) => void): void {
    this.#held.unsent.change(localIdOf(clientMsgId), { onSettle });
  }

  /** Resolves once the server has answered all that went out to the chat, or takes too long for it. */
  answered(channelId: string): Promise<void> {
    const { unsent, changes } = this.#held;
    if (!unsent.isAnswerDue(channelId)) return Promise.resolve();
    return new Promise((resolve) => {
      const end = () => {
        stop();
        clearInterval(timer);
        resolve();
      };
      const stop = changes.listen(() => {
        if (!unsent.isAnswerDue(channelId)) end();
      });
      const timer = setInterval(() => {
        // What waits for a link goes out once there is one, or fails soon.
        if (!unsent.isLeaving(channelId)) end();
      }, answerPatience);
    });
  }

  // What the server says of them

  /** Its copy takes the place of the echo. Call `settle` once it shows. */
  confirm(clientMsgId: string | undefined, copy: Message): ConfirmedEcho {
    const { channelId, id, ts } = copy;
    const own = clientMsgId ? this.#held.unsent.take(localIdOf(clientMsgId)) : undefined;
    if (clientMsgId) this.#held.unsent.noteConfirmed(copy);
    const wasShown = own !== undefined && this.#held.cache.get(channelId)?.main.remove(own.echo.id);
    if (own && wasShown) this.#pushFollowers(own, ts);
    const settle = () => own?.onSettle?.({ serverId: id });
    return { echoId: own?.echo.id, wasShown: wasShown === true, settle };
  }

  /** Which message a refusal means. Without an id, one that has failed was told as such, and stays. */
  refusedOf(channelId: string, clientMsgId: string | undefined): UnsentMessage | undefined {
    const { unsent } = this.#held;
    if (clientMsgId) return unsent.get(localIdOf(clientMsgId));
    return unsent
      .inScope(channelId, this.#held.scopeOf(channelId))
      .filter(({ state }) => state === 'sending')
      .sort((a, b) => compareMessages(a.echo, b.echo))
      .at(-1);
  }

  clearOnLogout(): void {
    const unsent = this.#held.unsent.takeAll();
    // Whoever waits for an answer would wait for ever.
    for (const { onSettle } of unsent) onSettle?.({});
  }

  #waitFor(session: ComingSession | undefined, { id, channelId }: Message): Partial<UnsentMessage> {
    if (!session) return {};
    void session.shown.then((isShown) => {
      const scope = this.#held.scopeOf(channelId) ?? session.scope;
      this.#held.unsent.change(id, { session: undefined, scope });
      // The member sees where it stands, and may send it there.
      if (!isShown) this.markSendFailed(id);
    });
    return { session, scope: undefined };
  }

  /** The chat no longer shows it. */
  #hide({ channelId, id }: Message): void {
    const main = this.#held.cache.get(channelId)?.main;
    const wasShown = main?.remove(id);
    this.#previews.withdrawLastMessage(channelId, id, main?.messages.at(-1));
    if (wasShown) this.#held.changes.emit({ channelId, type: 'reset' });
  }

  /** Keeps what was written after the message, and the rest of its batch, below the place that the server gave it. */
  #pushFollowers({ echo, scope, followers }: UnsentMessage, ts: number): void {
    const later = this.#held.unsent
      .inScope(echo.channelId, scope)
      .filter((other) => followers.includes(other.echo.id) || other.echo.ts > echo.ts);
    this.#pushBelow(ts, later);
  }

  #pushBelow(ts: number, later: readonly UnsentMessage[]): void {
    let last = ts;
    for (const { echo } of later.toSorted((a, b) => compareMessages(a.echo, b.echo))) {
      last = Math.max(echo.ts, last + 1);
      if (last !== echo.ts) this.#replaceEcho({ ...echo, ts: last });
    }
  }

  #replaceEcho(echo: Message, values: Partial<UnsentMessage> = {}): void {
    this.#held.unsent.change(echo.id, { ...values, echo });
    const main = this.#held.cache.get(echo.channelId)?.main;
    if (main?.has(echo.id)) main.put(echo);
  }

  #emitPatch({ channelId, id: messageId }: Message): void {
    this.#held.changes.emit({ channelId, type: 'patch', messageId });
  }
}
