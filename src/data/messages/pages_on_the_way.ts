import type { Message } from '../../protocol/message';
import type { ClientMsgPatchEnvelope } from '../../protocol/server_envelopes';

type ReplyPiece = Pick<ClientMsgPatchEnvelope, 'text' | 'done' | 'cardPayload'>;

/** The reply with one piece more. */
export function withPiece(reply: Message, { text, done, cardPayload }: ReplyPiece): Message {
  const grown = { ...reply, text: reply.text + text };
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

  /** A message of the page with the pieces that came since; it may end with the first of them. */
  grown(reply: Message): Message {
    const pieces = this.pieces.get(reply.id);
    if (!pieces || reply.status !== 'streaming') return reply;
    const textOf = (some: readonly ReplyPiece[]) => some.map(({ text }) => text).join('');
    let known = pieces.length;
    while (!reply.text.endsWith(textOf(pieces.slice(0, known)))) known--;
    return pieces.reduce(
      (copy, piece, index) => withPiece(copy, index < known ? { ...piece, text: '' } : piece),
      reply,
    );
  }

  /** Makes the changes again, on the messages of the page. */
  replayChanges(): void {
    for (const change of this.changes) change();
  }
}

/** The pages of a chat's history that were asked for and have not come. */
export class PagesOnTheWay {
  readonly #pages = new Set<LiveSince>();

  async wait<T>(request: Promise<T>): Promise<{ answer: T; since: LiveSince }> {
    const since = new LiveSince();
    this.#pages.add(since);
    try {
      return { answer: await request, since };
    } finally {
      this.#pages.delete(since);
    }
  }

  noteMessage(messageId: string): void {
    for (const { pieces } of this.#pages) pieces.set(messageId, []);
  }

  notePiece(patch: ClientMsgPatchEnvelope): void {
    for (const { pieces } of this.#pages) {
      const known = pieces.get(patch.messageId);
      if (known) known.push(patch);
      else pieces.set(patch.messageId, [patch]);
    }
  }

  noteChange(change: () => void): void {
    for (const { changes } of this.#pages) changes.push(change);
  }
}
