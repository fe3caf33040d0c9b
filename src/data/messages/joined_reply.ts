/** So many letters at the same place are hardly a chance. */
const telling = 3;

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
  /** How much had come when the page came. A link that is in time has brought all that the page has. */
  readonly #before: number;
  /** How much of what came stands in the page, once nothing that comes can change that. */
  #shared?: number;

  constructor(page: string, pieces: readonly string[]) {
    this.#page = page;
    for (const piece of pieces) this.add(piece);
    this.#before = this.#since.length;
    if (this.#before >= telling && page.endsWith(this.#since)) this.#shared = this.#before;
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
    if (!isDone && page.includes(since) && this.#tells(since)) return since.length;
    // The page ends where a piece does.
    let length = since.length;
    for (const piece of this.#pieces.toReversed()) {
      const end = since.slice(0, length);
      if (page.endsWith(end) && this.#tells(end)) return length;
      length -= piece.length;
    }
    return 0;
  }

  /** Whether it is no chance that the page has this text, too: equal rows of a table, say, may well be new ones. */
  #tells(text: string): boolean {
    const page = this.#page;
    if (text.length <= this.#before || page.indexOf(text) === page.lastIndexOf(text)) return true;
    return (page.split(text).length - 1) * text.length < page.length / 4;
  }
}
