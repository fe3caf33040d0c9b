import type { OwnReads } from '../link/steady_reads';
import { SharedFeed } from './shared_feed';

interface Shelved {
  readonly rank: number;
  readonly drop: () => void;
}

const mostUnwatched = 6;

/** Keeps the last few records that nobody watches any more, so that going back shows them at once. */
export class FeedShelf {
  readonly reads: () => OwnReads;
  /** The one left first is the first. */
  readonly #unwatched = new Map<object, Shelved>();

  constructor(reads: () => OwnReads) {
    this.reads = reads;
  }

  /** A kind of record; of the unwatched, those of the lowest rank go first. */
  kind<T extends object>(setup: FeedKindSetup<T>): FeedKind<T> {
    return new FeedKind(this, setup);
  }

  add(feed: object, shelved: Shelved): void {
    this.#unwatched.set(feed, shelved);
    if (this.#unwatched.size <= mostUnwatched) return;
    const lowest = Math.min(...[...this.#unwatched.values()].map(({ rank }) => rank));
    const oldest = [...this.#unwatched.values()].find(({ rank }) => rank === lowest);
    oldest?.drop();
  }

  remove(feed: object): void {
    this.#unwatched.delete(feed);
  }
}

interface FeedKindSetup<T> {
  readonly rank?: number;
  fetch(id: string): Promise<T>;
  onLeft?(id: string): void;
  onClosed?(id: string): void;
}

/** The feeds of one kind of record, by its id. */
export class FeedKind<T extends object> {
  readonly #shelf: FeedShelf;
  readonly #setup: FeedKindSetup<T>;
  readonly #feeds = new Map<string, SharedFeed<T>>();

  constructor(shelf: FeedShelf, setup: FeedKindSetup<T>) {
    this.#shelf = shelf;
    this.#setup = setup;
  }

  /** The feed, if somebody has asked for it. */
  get(id: string): SharedFeed<T> | undefined {
    return this.#feeds.get(id);
  }

  of(id: string): SharedFeed<T> {
    const known = this.#feeds.get(id);
    if (known) return known;
    const { fetch, onLeft, rank = 1 } = this.#setup;
    const feed: SharedFeed<T> = new SharedFeed<T>({
      fetch: () => fetch(id),
      reads: this.#shelf.reads(),
      onWatched: () => this.#shelf.remove(feed),
      onLeft: () => {
        onLeft?.(id);
        if (this.#feeds.get(id) === feed) {
          this.#shelf.add(feed, { rank, drop: () => this.#close(id, feed) });
        }
      },
    });
    this.#feeds.set(id, feed);
    return feed;
  }

  reloadWatched(isWanted: (id: string, feed: SharedFeed<T>) => boolean = () => true): void {
    for (const [id, feed] of this.#feeds) if (isWanted(id, feed)) void feed.reloadIfWatched();
  }

  closeAll(): void {
    for (const [id, feed] of [...this.#feeds]) this.#close(id, feed);
  }

  #close(id: string, feed: SharedFeed<T>): void {
    this.#shelf.remove(feed);
    if (this.#feeds.get(id) === feed) this.#feeds.delete(id);
    feed.close();
    this.#setup.onClosed?.(id);
  }
}
