/** So many letters at the same place are hardly a chance. */
const telling = 4;

/**
 * A reply that a page of history brought while it was being written, and what the live link has brought of it since the
 * page was asked for. Either can be ahead of the other, and nothing numbers the pieces: their texts tell where the two
 * join. In a text that repeats itself this can be wrong, so the history is read once more when the reply has ended.
 */
export class JoinedReply {
  readonly #page: string;
  readonly #pieces: string[] = [];
  /** All of them. */
  #since = '';
  /** How much of what had come when the page came stands at its end: all that it can have if the link is in time. */
  readonly #inTime: number;
  /** How much of what came stands in the page, once nothing that comes can change that. */
  #shared?: number;

  constructor(page: string, pieces: readonly string[]) {
    this.#page = page;
    for (const piece of pieces) this.add(piece);
    this.#inTime = this.#atEnd(() => true);
    const isAll = this.#inTime === this.#since.length;
    if (isAll && this.#inTime >= telling) this.#shared = this.#inTime;
  }

  /** With a newer page; the link has not broken meanwhile. */
  withPage(page: string): JoinedReply {
    return new JoinedReply(page, this.#pieces);
  }

  add(piece: string): void {
    this.#pieces.push(piece);
    this.#since += piece;
  }

  textOf({ isDone }: { isDone: boolean }): string {
    const shared = this.#shared ?? this.#sharedLength(isDone);
    if (!this.#page.includes(this.#since)) this.#shared = shared;
    return this.#page + this.#since.slice(shared);
  }

  #sharedLength(isDone: boolean): number {
    const [page, since] = [this.#page, this.#since];
    if (since.startsWith(page)) return page.length;
    // A few letters wait until more tell where they belong.
    const isFew = since.length < telling;
    const isInside = page.includes(since) && (isFew || this.#tells(since));
    if (!isDone && (isInside || page.startsWith(since))) return since.length;
    return Math.max(
      this.#inTime,
      this.#atEnd((end) => this.#tells(end)),
    );
  }

  /** How much of what came the page ends with. It ends where a piece does. */
  #atEnd(isSure: (end: string) => boolean): number {
    let length = this.#since.length;
    for (const piece of this.#pieces.toReversed()) {
      const end = this.#since.slice(0, length);
      if (this.#page.endsWith(end) && isSure(end)) return length;
      length -= piece.length;
    }
    return 0;
  }

  /** Whether the page must have this text already: after the same letters, equal rows of a table may well be new ones. */
  #tells(text: string): boolean {
    const next = text.slice(this.#inTime);
    // It stands at the end in any case.
    const before = (this.#page + next).slice(0, -1);
    return !before.includes(this.#page.slice(-telling) + next);
  }
}
