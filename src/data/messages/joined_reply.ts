/** So many letters before a place and after it tell how a text that repeats itself goes on there. The surest first. */
const telling = [
  { before: 32, after: 8 },
  { before: 16, after: 8 },
  { before: 8, after: 8 },
  { before: 4, after: 4 },
];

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
  /** How much of what came stands in the page, once nothing that comes can change that. */
  #shared?: number;

  constructor(page: string, pieces: readonly string[]) {
    this.#page = page;
    for (const piece of pieces) this.add(piece);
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
    const lengths = this.#possibleLengths();
    // Most links are nearly in time: of equal rows in a table, those that come are new ones.
    for (const { before, after } of telling) {
      const length = lengths.find((length) =>
        this.#hasGoneOnWith(since.slice(length, length + after), before),
      );
      if (length !== undefined) return length;
    }
    // The page may be far ahead.
    if (!isDone && page.includes(since)) return since.length;
    return lengths.at(-1) ?? 0;
  }

  /** The page ends where a piece does, with all that it shares. The shortest first. */
  #possibleLengths(): readonly number[] {
    const lengths = [0];
    let length = 0;
    for (const piece of this.#pieces) {
      length += piece.length;
      if (this.#page.endsWith(this.#since.slice(0, length))) lengths.push(length);
    }
    return lengths;
  }

  /** Whether the text has gone on like that before, after the same last letters. */
  #hasGoneOnWith(next: string, letters: number): boolean {
    // After the page it stands in any case.
    const before = (this.#page + next).slice(0, -1);
    return next !== '' && before.includes(this.#page.slice(-letters) + next);
  }
}
