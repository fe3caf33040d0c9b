import type { Message } from '../../protocol/message';
import type { ClientMsgPatchEnvelope } from '../../protocol/server_envelopes';

/** The pieces by which a reply grew, in their order. */
export type ReplyPieces = readonly Pick<ClientMsgPatchEnvelope, 'text' | 'done' | 'cardPayload'>[];

/**
 * What the live link brought since a page of history was asked for. A page is as old as the moment
 * in which the server wrote it, and may know none of that.
 */
export class LiveSince {
  /** By message id; none for a message that came whole. */
  readonly pieces = new Map<string, ClientMsgPatchEnvelope[]>();
  /** Changes of messages, which do no harm when they are made again. */
  readonly changes: (() => void)[] = [];

  /** Makes the changes again, on the messages of the page. */
  replayChanges(): void {
    for (const change of this.changes) change();
  }
}

/** The pages of a chat's history that were asked for and have not come. */
export class PagesOnTheWay {
  readonly #pages = new Set<LiveSince>();

  async wait(
    request: Promise<readonly Message[]>,
  ): Promise<{ page: readonly Message[]; since: LiveSince }> {
    const since = new LiveSince();
    this.#pages.add(since);
    try {
      return { page: await request, since };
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
