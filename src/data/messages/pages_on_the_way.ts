import type { Message } from '../../protocol/message';
import type { ClientMsgPatchEnvelope } from '../../protocol/server_envelopes';
import { JoinedReply } from './joined_reply';

type ReplyPiece = Pick<ClientMsgPatchEnvelope, 'text' | 'done' | 'cardPayload'>;

/** The reply with one piece more; `text` is all that it says then. */
export function withPiece(
  reply: Message,
  piece: ReplyPiece,
  text = reply.text + piece.text,
): Message {
  const { done, cardPayload } = piece;
  const grown = { ...reply, text };
  if (!done) return grown;
  return { ...grown, status: 'done', cardPayload: cardPayload ?? reply.cardPayload };
}

/**
 * What the live link brought since a page of history was asked for. A page is as old as the moment
 * in which the server wrote it, and may know none of that.
 */
export class LiveSince {
  /** The pieces by which replies grew, by message id; none for a message that came whole. */
  readonly pieces = new Map<string, ReplyPiece[]>();
  /** Changes of messages, which do no harm when they are made again. */
  readonly changes: (() => void)[] = [];

  /** A reply that the page brought half-written has ended since: only a newer page tells for sure what it says. */
  hasEnded = false;
  readonly #joined: Map<string, JoinedReply>;

  constructor(joined = new Map<string, JoinedReply>()) {
    this.#joined = joined;
  }

  /** A message of the page with the pieces that came since; `held` is all that had come of it, where that is known. */
  grown(reply: Message, held?: string): Message {
    const before = held === undefined ? undefined : this.#joined.get(reply.id);
    this.#joined.delete(reply.id);
    if (reply.status !== 'streaming') return reply;
    const pieces = this.pieces.get(reply.id) ?? [];
    const came = held === undefined ? pieces.map(({ text }) => text) : [held];
    const joined = before?.withPage(reply.text) ?? new JoinedReply(reply.text, came);
    const end = pieces.find(({ done }) => done);
    const text = joined.textOf({ isDone: end !== undefined });
    if (end) this.hasEnded = true;
    else this.#joined.set(reply.id, joined);
    return end ? withPiece(reply, end, text) : { ...reply, text };
  }

  /** Makes the changes again, on the messages of the page. */
  replayChanges(): void {
    for (const change of this.changes) change();
  }
}

/** The pages of a chat's history that were asked for and have not come. */
export class PagesOnTheWay {
  readonly #pages = new Set<LiveSince>();
  /** The replies that a page has brought while they were being written. */
  readonly #joined = new Map<string, JoinedReply>();

  async wait<T>(request: Promise<T>): Promise<{ answer: T; since: LiveSince }> {
    const since = new LiveSince(this.#joined);
    this.#pages.add(since);
    try {
      return { answer: await request, since };
    } finally {
      this.#pages.delete(since);
    }
  }

  noteMessage(messageId: string): void {
    this.#joined.delete(messageId);
    for (const { pieces } of this.#pages) pieces.set(messageId, []);
  }

  notePiece(patch: ClientMsgPatchEnvelope): void {
    for (const { pieces } of this.#pages) {
      const known = pieces.get(patch.messageId);
      if (known) known.push(patch);
      else pieces.set(patch.messageId, [patch]);
    }
  }

  /** The whole text with this piece, if a page has brought the reply while it was being written. */
  joinedWith({ messageId, text, done }: ClientMsgPatchEnvelope): string | undefined {
    const joined = this.#joined.get(messageId);
    joined?.add(text);
    if (done) this.#joined.delete(messageId);
    return joined?.textOf({ isDone: done });
  }

  noteChange(change: () => void): void {
    for (const { changes } of this.#pages) changes.push(change);
  }
}
