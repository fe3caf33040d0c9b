import { ChangeNotifier } from '../../../core/notifier';
import type { MemoryCmdResult } from '../../../protocol/agent_admin';

interface PageSource<T> {
  /** Asks the agent's host for one page: the first without a cursor. */
  readonly ask: (cursor?: string) => Promise<MemoryCmdResult>;
  readonly itemsOf: (answer: MemoryCmdResult) => readonly T[];
  readonly keyOf: (item: T) => string;
}

/** A list that an agent's host gives page by page, one request at a time. */
export class MemoryPages<T> extends ChangeNotifier {
  readonly keyOf: (item: T) => string;
  readonly #source: PageSource<T>;
  #items: readonly T[] = [];
  /** Before the first page there is no cursor either. */
  #cursor: string | undefined;
  readonly #cursors = new Set<string>();
  #begun = false;
  #loading = false;
  #failure: string | undefined;

  constructor(source: PageSource<T>) {
    super();
    this.#source = source;
    this.keyOf = source.keyOf;
  }

  get items(): readonly T[] {
    return this.#items;
  }

  get hasMore(): boolean {
    return !this.#begun || this.#cursor !== undefined;
  }

  get loading(): boolean {
    return this.#loading;
  }

  /** The code of what went wrong last, empty when it has none; undefined when all went well. */
  get failure(): string | undefined {
    return this.#failure;
  }

  /** Loads the first page or the next one, also after a failure. */
  async load(): Promise<void> {
    if (this.#loading || !this.hasMore) return;
    this.#loading = true;
    this.notify();
    const answer = await this.#source.ask(this.#cursor).catch(() => undefined);
    this.#loading = false;
    if (answer?.ok) this.#append(answer);
    else this.#failure = answer?.unsent ? 'NOT_READY' : (answer?.code ?? '');
    this.notify();
  }

  /** When it was the last one here, the next page follows. */
  remove(key: string): void {
    this.#items = this.#items.filter((item) => this.keyOf(item) !== key);
    this.notify();
    if (this.#items.length === 0) void this.load();
  }

  #append(answer: MemoryCmdResult): void {
    const known = new Set(this.#items.map(this.keyOf));
    const news = this.#source.itemsOf(answer).filter((item) => !known.has(this.keyOf(item)));
    this.#items = [...this.#items, ...news];
    // Else a host that leads back to a page would be asked for ever.
    const isNew = answer.nextCursor && !this.#cursors.has(answer.nextCursor);
    this.#cursor = isNew ? answer.nextCursor : undefined;
    if (this.#cursor) this.#cursors.add(this.#cursor);
    this.#begun = true;
    this.#failure = undefined;
  }
}

/** For views that don't look at the items. */
export type AnyMemoryPages = Omit<MemoryPages<unknown>, 'keyOf'>;
