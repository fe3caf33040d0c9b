/**
 * A reply that a page of history brought while it was being written, and what the live link has brought of it since the
 * page was asked for. Either can be ahead of the other, and nothing numbers the pieces: their texts tell where the two
 * join. In a text that repeats itself this can be wrong, so the history is read once more when the reply has ended.
 */
export class JoinedReply {
  readonly #page: string;
  #since: string;
  /** The page has all of the first piece, or nothing of it. */
  #first: string;
  /** How much had come when the page came. A link that is in time has brought no less than the page. */
  readonly #before: number;
  /** How much of what came stands in the page, once nothing that comes can change that. */
  #shared?: number;

  constructor(page: string, pieces: readonly string[]) {
    this.#page = page;
    this.#since = pieces.join('');
    this.#first = pieces.find((piece) => piece !== '') ?? '';
    this.#before = this.#since.length;
  }

  /** With a newer page; the link has not broken meanwhile. */
  withPage(page: string): JoinedReply {
    return new JoinedReply(page, [this.#first, this.#since.slice(this.#first.length)]);
  }

  add(piece: string): void {
    this.#first ||= piece;
    this.#since += piece;
  }

  textOf({ isDone }: { isDone: boolean }): string {
    const shared = this.#shared ?? this.#sharedLength(isDone);
    if (!this.#page.includes(this.#since)) this.#shared = shared;
    return this.#page + this.#since.slice(shared);
  }

  #sharedLength(isDone: boolean): number {
    const [page, since, first] = [this.#page, this.#since, this.#first];
    if (since.startsWith(page)) return page.length;
    if (!isDone && page.includes(since) && this.#tells(since)) return since.length;
    for (let at = page.indexOf(first); first && at >= 0; at = page.indexOf(first, at + 1)) {
      const end = page.slice(at);
      if (since.startsWith(end) && this.#tells(end)) return end.length;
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
