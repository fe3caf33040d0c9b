import { Emitter } from '../../core/notifier';
import type { UserCard, UserCardsPage, UserUpdatedUser } from '../../protocol/user_card';

type FetchCards = (ids: readonly string[]) => Promise<UserCardsPage>;

const cardLimit = 2000;
const batchSize = 100;
const flushDelay = 50;
const longestPause = 30_000;

/** The cards of all users that any view shows: to read one is to have it fetched. */
export class UserCardCache {
  /** The users whose card changed. */
  readonly changes = new Emitter<ReadonlySet<string>>();

  readonly #fetch: FetchCards;
  /** The last read at the end. */
  readonly #cards = new Map<string, UserCard>();
  /** Cards to fetch again when they are next read. */
  readonly #stale = new Set<string>();
  /** Users that the server does not know. */
  readonly #missing = new Set<string>();
  readonly #queued = new Set<string>();
  /** Users whose card is on its way; true when it changed since it was asked for. */
  readonly #inFlight = new Map<string, boolean>();
  #timer?: ReturnType<typeof setTimeout>;
  /** Failed batches in a row. */
  #failures = 0;
  #background = false;
  /** Rises at the end of a sign-in: answers from before are dropped. */
  #signIn = 0;

  constructor(fetch: FetchCards) {
    this.#fetch = fetch;
  }

  read(id: string): UserCard | undefined {
    const card = this.#cards.get(id);
    if (card) this.#store(card);
    if (id && (card ? this.#stale.has(id) : !this.#missing.has(id))) this.#enqueue(id);
    return card;
  }

  /** The card if it is there; fetches nothing. */
  peek(id: string): UserCard | undefined {
    return this.#cards.get(id);
  }

  /** The member's own name for the user, else the user's. */
  nameOf(id: string): string | undefined {
    const card = this.read(id);
    return card && (card.remark || card.name);
  }

  /** Nothing while it is not known. */
  isAgent(id: string): boolean | undefined {
    const card = this.read(id);
    return card && card.memberType === 'agent';
  }

  /** Takes fresh cards from whoever read them, and who tells of them too. */
  writeAll(cards: readonly UserCard[]): void {
    for (const card of cards) {
      if (!card.id) continue;
      this.#store(card);
      this.#stale.delete(card.id);
      this.#missing.delete(card.id);
      this.#queued.delete(card.id);
    }
    this.#trim();
  }

  /** The card is fetched again when it is next read. */
  invalidate(id: string): void {
    if (this.#cards.has(id)) this.#stale.add(id);
    if (this.#inFlight.has(id)) this.#inFlight.set(id, true);
    this.#missing.delete(id);
  }

  applyUserUpdated({ id, displayName, avatar }: UserUpdatedUser): void {
    this.invalidate(id);
    const card = this.#cards.get(id);
    const name = displayName ?? card?.name ?? '';
    if (!card || (name === card.name && avatar === card.avatar)) return;
    this.#cards.set(id, { ...card, name, avatar });
    this.changes.emit(new Set([id]));
  }

  /** In the background nothing is fetched. */
  setBackground(background: boolean): void {
    if (background === this.#background) return;
    this.#background = background;
    if (background) this.#stopTimer();
    else if (this.#queued.size > 0) this.#schedule(flushDelay);
  }

  clear(): void {
    this.#signIn += 1;
    this.#stopTimer();
    this.#failures = 0;
    this.#cards.clear();
    this.#stale.clear();
    this.#missing.clear();
    this.#queued.clear();
    this.#inFlight.clear();
  }

  #enqueue(id: string): void {
    if (this.#inFlight.has(id) || this.#queued.has(id)) return;
    this.#queued.add(id);
    this.#schedule(this.#pause);
  }

  #schedule(delay: number): void {
    if (this.#background) return;
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      this.#flush();
    }, delay);
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #flush(): void {
    const ids = [...this.#queued];
    this.#queued.clear();
    for (let at = 0; at < ids.length; at += batchSize) {
      void this.#fetchBatch(ids.slice(at, at + batchSize));
    }
  }

  async #fetchBatch(ids: readonly string[]): Promise<void> {
    const signIn = this.#signIn;
    for (const id of ids) this.#inFlight.set(id, false);
    const page = await this.#fetch(ids).catch(() => undefined);
    if (signIn !== this.#signIn) return;
    const outdated = new Set(ids.filter((id) => this.#inFlight.get(id)));
    for (const id of ids) this.#inFlight.delete(id);
    if (page) {
      this.#failures = 0;
      this.#apply(page, outdated);
    } else {
      this.#failures += 1;
      for (const id of ids) this.#queued.add(id);
    }
    if (this.#queued.size > 0) this.#schedule(this.#pause);
  }

  /** Before the next batch; the longer, the more have failed. */
  get #pause(): number {
    if (this.#failures === 0) return flushDelay;
    return Math.min(1000 * 2 ** (this.#failures - 1), longestPause);
  }

  #apply({ cards, missing }: UserCardsPage, outdated: ReadonlySet<string>): void {
    const changed = new Set<string>();
    for (const card of cards) {
      if (!card.id) continue;
      this.#store(card);
      if (outdated.has(card.id)) this.#stale.add(card.id);
      else this.#stale.delete(card.id);
      changed.add(card.id);
    }
    for (const id of missing) {
      this.#missing.add(id);
      this.#stale.delete(id);
    }
    this.#trim();
    if (changed.size > 0) this.changes.emit(changed);
  }

  /** Puts the card at the recent end. */
  #store(card: UserCard): void {
    this.#cards.delete(card.id);
    this.#cards.set(card.id, card);
  }

  #trim(): void {
    for (const id of this.#missing) {
      if (this.#missing.size <= cardLimit) break;
      this.#missing.delete(id);
    }
    for (const id of this.#cards.keys()) {
      if (this.#cards.size <= cardLimit) break;
      this.#cards.delete(id);
      this.#stale.delete(id);
    }
  }
}
