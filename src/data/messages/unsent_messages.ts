import { Emitter } from '../../core/notifier';
import type { Message, MessageMedia } from '../../protocol/message';
import * as LocalMediaUrl from './local_media_url';
import { compareMessages } from './timeline';

const localPrefix = 'local-';
/** How far the clock here may be ahead of the server's. */
const clockSlack = 10_000;
/** How long a frame may be on its way, and how far the clock here may be behind. */
const longestWay = 300_000;

export type SendState = 'sending' | 'failed';

/** How a send ended: with the server's id, with its reason for a refusal, or without an answer. */
export interface SendSettle {
  readonly serverId?: string;
  readonly reason?: string;
}

/** A file that its message still waits for. */
export interface StagedFile {
  readonly file: Blob;
  /** A large one is not put into the attachment cache after the upload. */
  readonly capWarm: boolean;
  /** The server does not take it, however often it is sent. */
  readonly isRefused?: boolean;
  /** Why, for the member, where it is the file itself that is wrong: it is not uploaded again. */
  readonly refusal?: string;
}

/** A session that was chosen for a chat, while the server may not have it yet. */
export interface ComingSession {
  readonly scope: string;
  /** Whether the chat shows it in the end. */
  readonly shown: Promise<boolean>;
}

/** A message that the member wrote and the server has not confirmed. */
export interface UnsentMessage {
  readonly clientMsgId: string;
  /** The copy that the conversation shows. */
  readonly echo: Message;
  /** Goes out even when the quoted message is not held, and `echo` has no quote. */
  readonly replyToId?: string;
  /** Until it is uploaded. */
  readonly staged?: StagedFile;
  readonly state: SendState;
  /** The link has its frame, though it may not have left yet. */
  readonly isHandedOver?: boolean;
  /** When its frame left last: the server may have it, whatever followed. */
  readonly sentAt?: number;
  /** It went out from an earlier page, or on a link that is gone: history may show that it arrived before an answer does. */
  readonly isLeft?: boolean;
  /** The newest message of the server that the chat held when this one was written. */
  readonly after?: Message;
  /** The server's ids of messages that say the same and are known to be others. */
  readonly others?: readonly string[];
  /** The session that it was written in; none while the chat's session is not known. */
  scope?: string;
  /** The one that it was written for, while that is on its way: the chat shows the message meanwhile, whatever its session. */
  readonly session?: ComingSession;
  /** Whoever sends it keeps what it says, and offers to send that again: the chat does not show it once it has failed. */
  readonly isKept?: boolean;
  /** Local ids of the later messages of its batch. */
  readonly followers: readonly string[];
  readonly onSettle?: (settle: SendSettle) => void;
}

/** The id of a message here until it has the server's. */
export function localIdOf(clientMsgId: string): string {
  return localPrefix + clientMsgId;
}

/**
 * All that the member wrote and the server has not confirmed, whatever it is. It is kept apart from the timelines:
 * whatever happens to those, nothing that was typed goes with them. `KeptMessages` has it outlive the page.
 */
export class UnsentMessages {
  /** One that came, changed or went. */
  readonly changes = new Emitter<UnsentMessage>();
  readonly #byLocalId = new Map<string, UnsentMessage>();
  /** The server's ids of messages whose client message id is known: they are copies of nothing else. */
  readonly #confirmed = new Set<string>();

  get(localId: string): UnsentMessage | undefined {
    return this.#byLocalId.get(localId);
  }

  has(localId: string): boolean {
    return this.#byLocalId.has(localId);
  }

  add(message: UnsentMessage): void {
    for (const id of message.others ?? []) this.#confirmed.add(id);
    this.#byLocalId.set(message.echo.id, message);
    this.changes.emit(message);
  }

  /** The message as it is then; undefined when there is none. */
  change(localId: string, values: Partial<UnsentMessage>): UnsentMessage | undefined {
    const message = this.#byLocalId.get(localId);
    if (!message) return undefined;
    const changed = { ...message, ...values };
    this.#byLocalId.set(localId, changed);
    this.changes.emit(changed);
    return changed;
  }

  /** Removes it and gives it back. */
  take(localId: string): UnsentMessage | undefined {
    const message = this.#byLocalId.get(localId);
    if (this.#byLocalId.delete(localId) && message) this.changes.emit(message);
    return message;
  }

  /** The newest one of the chat that waits for the member to send it again, in whatever session. */
  failedIn(channelId: string): Message | undefined {
    return this.#failedIn(channelId)
      .map(({ echo }) => echo)
      .sort(compareMessages)
      .at(-1);
  }

  /** Whether one that was written in this session waits for that. */
  hasFailed(channelId: string, scope: string): boolean {
    return this.#failedIn(channelId).some((message) => message.scope === scope);
  }

  /** There is a new link. Gives the chats with messages that may have arrived without an answer. */
  noteNewLink(): ReadonlySet<string> {
    const unsure = [...this.#byLocalId.values()].filter(
      // A kept one that has failed may never arrive, and nobody drops it: it is looked for where history loads anyway.
      ({ sentAt, isKept, state }) => sentAt !== undefined && !(isKept && state === 'failed'),
    );
    for (const { echo, state } of unsure) {
      if (state === 'sending') this.change(echo.id, { isLeft: true });
    }
    return new Set(unsure.map(({ echo }) => echo.channelId));
  }

  /**
   * What a chat shows in one of its sessions, or all of the chat without one. A message written
   * before the session was known belongs to the first one that becomes known.
   */
  inScope(channelId: string, scope: string | undefined): readonly UnsentMessage[] {
    return this.#inChannel(channelId).filter((message) => {
      if (!message.session) message.scope ??= scope;
      return scope === undefined || (message.scope ?? scope) === scope;
    });
  }

  /** Whether a message of the chat is with the link or the server. */
  isAnswerDue(channelId: string): boolean {
    return this.#inChannel(channelId).some(
      ({ isHandedOver, state }) => isHandedOver && state === 'sending',
    );
  }

  /** Whether the link has a message of the chat that could not leave yet. */
  isLeaving(channelId: string): boolean {
    return this.#inChannel(channelId).some(
      ({ isHandedOver, state, sentAt }) => isHandedOver && state === 'sending' && !sentAt,
    );
  }

  /** The server's copy of a message whose client message id is known. */
  noteConfirmed(copy: Message): void {
    this.#confirmed.add(copy.id);
    for (const message of this.#inChannel(copy.channelId)) {
      const { echo, others = [] } = message;
      if (saysTheSame(message, copy)) this.change(echo.id, { others: [...others, copy.id] });
    }
  }

  /**
   * Removes those that arrived without an answer, and gives them with their ids at the server. History does not tell
   * client message ids, so that a copy is known by what it says; one that waits for its answer has the first claim to it.
   */
  takeArrived(
    channelId: string,
    scope: string | undefined,
    messages: readonly Message[],
  ): ReadonlyMap<UnsentMessage, string> {
    const arrived = new Map<UnsentMessage, string>();
    const unsent = this.inScope(channelId, scope).filter(({ sentAt }) => sentAt !== undefined);
    const isOpen = ({ state, isLeft }: UnsentMessage) => state === 'failed' || isLeft === true;
    if (!unsent.some(isOpen)) return arrived;
    const copies = new Set(messages.filter(({ id }) => !this.#confirmed.has(id) && !this.has(id)));
    for (const message of unsent.toSorted((a, b) => Number(isOpen(a)) - Number(isOpen(b)))) {
      const copy = [...copies].find((copy) => isCopyOf(message, copy));
      if (!copy) continue;
      copies.delete(copy);
      if (!isOpen(message)) continue;
      this.take(message.echo.id);
      this.noteConfirmed(copy);
      arrived.set(message, copy.id);
    }
    return arrived;
  }

  /** Empties it and gives back what was there. */
  takeAll(): readonly UnsentMessage[] {
    const all = [...this.#byLocalId.values()];
    this.#confirmed.clear();
    for (const { echo } of all) this.take(echo.id);
    return all;
  }

  #failedIn(channelId: string): readonly UnsentMessage[] {
    return this.#inChannel(channelId).filter(({ state, isKept }) => state === 'failed' && !isKept);
  }

  #inChannel(channelId: string): readonly UnsentMessage[] {
    return [...this.#byLocalId.values()].filter(({ echo }) => echo.channelId === channelId);
  }
}

/** When in doubt it is none: sent again under its client message id, a message arrives but once. */
function isCopyOf(message: UnsentMessage, copy: Message): boolean {
  const { sentAt = 0 } = message;
  return saysTheSame(message, copy) && copy.ts <= sentAt + longestWay;
}

function saysTheSame({ echo, replyToId, after }: UnsentMessage, copy: Message): boolean {
  const ask = echo.replyTo?.decisionAsk;
  return (
    copy.senderId === echo.senderId &&
    copy.msgType === echo.msgType &&
    copy.text === echo.text &&
    isSameFile(copy.media, echo.media) &&
    copy.replyTo?.id === replyToId &&
    // One message can ask several things that have the same answer.
    (copy.replyTo?.decisionAsk ?? ask) === ask &&
    copy.ts >= echo.ts - clockSlack &&
    (!after || compareMessages(copy, after) > 0)
  );
}

/** The page that sent it may have gone before it noted the file's address at the server. */
function isSameFile(copy: MessageMedia | undefined, own: MessageMedia | undefined): boolean {
  if (!copy || !own) return copy === own;
  const isNoted = LocalMediaUrl.unwrap(own.url) === undefined;
  return isNoted ? copy.url === own.url : copy.name === own.name && copy.size === own.size;
}
