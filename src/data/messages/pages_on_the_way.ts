import type { ClientMsgPatchEnvelope } from '../../protocol/server_envelopes';

/** The pieces by which a reply grew, in their order. */
export type ReplyPieces = readonly Pick<ClientMsgPatchEnvelope, 'text' | 'done' | 'cardPayload'>[];

/**
 * The pages of a chat's history that were asked for, and what the live link brings until they are
 * here: a page is as old as the moment in which the server wrote it, and may know none of that.
 */
export class PagesOnTheWay {
  #count = 0;
  readonly #pieces = new Map<string, ClientMsgPatchEnvelope[]>();
  readonly #events: (() => void)[] = [];

  /** By message id; none for a message that came whole. */
  get pieces(): ReadonlyMap<string, ReplyPieces> {
    return this.#pieces;
  }

  async wait<T>(page: Promise<T>): Promise<T> {
    if (this.#count === 0) this.forgetNotes();
    this.#count++;
    try {
      return await page;
    } finally {
      this.#count--;
    }
  }

  /** The link broke: what was noted before it no longer joins on to what comes now. */
  forgetNotes(): void {
    this.#pieces.clear();
    this.#events.length = 0;
  }

  noteMessage(messageId: string): void {
    if (this.#count > 0) this.#pieces.set(messageId, []);
  }

  notePiece(patch: ClientMsgPatchEnvelope): void {
    if (this.#count === 0) return;
    const pieces = this.#pieces.get(patch.messageId);
    if (pieces) pieces.push(patch);
    else this.#pieces.set(patch.messageId, [patch]);
  }

  /** Notes an event that changes messages and does no harm when it is applied again. */
  noteEvent(apply: () => void): void {
    if (this.#count > 0) this.#events.push(apply);
  }

  /** Applies the events again, to the messages of a page that has come. */
  replayEvents(): void {
    for (const apply of this.#events) apply();
  }
}
