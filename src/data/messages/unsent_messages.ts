import type { Message, MessageMedia } from '../../protocol/message';
import * as LocalMediaUrl from './local_media_url';
import { compareMessages } from './timeline';

/** How far the clock here may be ahead of the server's. */
const clockSlack = 10_000;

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
  /** Whoever sends it keeps it by other means, should the page go. */
  readonly isKept?: boolean;
  /** The server does not take it, however often it is sent. */
  readonly isRefused?: boolean;
}

/** A message that the member wrote and the server has not confirmed. */
export interface UnsentMessage {
  readonly clientMsgId: string;
  /** The copy that the conversation shows. */
  echo: Message;
  /** Goes out even when the quoted message is not held, and `echo` has no quote. */
  readonly replyToId?: string;
  /** Until it is uploaded. */
  staged?: StagedFile;
  state: SendState;
  /** The link has its frame, though it may not have left yet. */
  handedOver?: boolean;
  /** A frame left at some time: the server may have it, whatever followed. */
  wentOut?: boolean;
  /** The newest message of the server that the chat held when this one was written. */
  readonly after?: Message;
  /** The session that it was written in; none while the chat's session is not known. */
  scope?: string;
  /** While the session that it was written for is on its way: whether the chat shows that one in the end. */
  session?: Promise<boolean>;
  /** Local ids of the later messages of its batch. */
  followers: readonly string[];
  onSettle?: (settle: SendSettle) => void;
}

/** The id of a message here until it has the server's. */
export function localIdOf(clientMsgId: string): string {
  return `local-${clientMsgId}`;
}

/**
 * All that the member wrote and the server has not confirmed. It is kept apart from the timelines:
 * whatever happens to those, nothing that was typed goes with them.
 */
export class UnsentMessages {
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
    this.#byLocalId.set(message.echo.id, message);
  }

  /** Removes it and gives it back. */
  take(localId: string): UnsentMessage | undefined {
    const message = this.#byLocalId.get(localId);
    this.#byLocalId.delete(localId);
    return message;
  }

  /**
   * What a chat shows in one of its sessions, or all of the chat without one. A message written
   * before the session was known belongs to the first one that becomes known.
   */
  inScope(channelId: string, scope: string | undefined): readonly UnsentMessage[] {
    const shown: UnsentMessage[] = [];
    for (const message of this.#byLocalId.values()) {
      if (message.echo.channelId !== channelId) continue;
      if (!message.session) message.scope ??= scope;
      if (scope === undefined || (message.scope ?? scope) === scope) shown.push(message);
    }
    return shown;
  }

  /** Whether a message of the chat is with the link or the server. */
  isAnswerDue(channelId: string): boolean {
    return [...this.#byLocalId.values()].some(
      ({ echo, handedOver, state }) =>
        echo.channelId === channelId && handedOver && state === 'sending',
    );
  }

  noteConfirmed(serverId: string): void {
    this.#confirmed.add(serverId);
  }

  /**
   * Removes the failed ones that arrived after all, and gives their ids at the server by their local ids. History does
   * not tell client message ids, so that a copy is known by what it says; one still being sent has the first claim to it.
   */
  takeArrived(
    channelId: string,
    scope: string | undefined,
    messages: readonly Message[],
  ): ReadonlyMap<string, string> {
    const arrived = new Map<string, string>();
    const unsent = this.inScope(channelId, scope).filter(({ wentOut }) => wentOut);
    if (!unsent.some(({ state }) => state === 'failed')) return arrived;
    const copies = new Set(messages.filter(({ id }) => !this.#confirmed.has(id) && !this.has(id)));
    const isFailed = ({ state }: UnsentMessage) => Number(state === 'failed');
    for (const message of unsent.toSorted((a, b) => isFailed(a) - isFailed(b))) {
      const copy = [...copies].find((copy) => isCopyOf(message, copy));
      if (!copy) continue;
      copies.delete(copy);
      if (message.state !== 'failed') continue;
      this.noteConfirmed(copy.id);
      this.#byLocalId.delete(message.echo.id);
      arrived.set(message.echo.id, copy.id);
    }
    return arrived;
  }

  /** Empties it and gives back what was there. */
  takeAll(): readonly UnsentMessage[] {
    const all = [...this.#byLocalId.values()];
    this.#confirmed.clear();
    this.#byLocalId.clear();
    return all;
  }
}

function isCopyOf({ echo, replyToId, after }: UnsentMessage, copy: Message): boolean {
  return (
    copy.senderId === echo.senderId &&
    copy.msgType === echo.msgType &&
    copy.text === echo.text &&
    isSameFile(copy.media, echo.media) &&
    copy.replyTo?.id === replyToId &&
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
