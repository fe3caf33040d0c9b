import { Emitter } from '../../core/notifier';
import { MeBadges } from '../../protocol/my_settings';
import type { OwnReads } from '../link/steady_reads';

const refreshDelay = 300;

/** How many friend requests and join requests wait for the member, by the server's count. */
export class MeBadgesSource {
  readonly changes = new Emitter();

  readonly #fetch: () => Promise<MeBadges>;
  readonly #reads: OwnReads;
  #badges = MeBadges.of({});
  #timer?: ReturnType<typeof setTimeout>;
  /** Rises with each refresh and at the end of a sign-in: only the last answer counts. */
  #generation = 0;

  constructor(fetch: () => Promise<MeBadges>, reads: OwnReads) {
    this.#fetch = fetch;
    this.#reads = reads;
  }

  get badges(): MeBadges {
    return this.#badges;
  }

  /** All that waits in the contacts tab. */
  get total(): number {
    const { friendPending, orgPending } = this.#badges;
    return [...orgPending.values()].reduce((sum, count) => sum + count, friendPending);
  }

  /** Reads the counts in a moment, once for all who ask until then. */
  refreshSoon(): void {
    this.#timer ??= setTimeout(() => {
      void this.#reads.readFor(this, () => this.refresh());
    }, refreshDelay);
  }

  /** Reads the counts now; fails with the server's error. */
  async refresh(): Promise<void> {
    const generation = this.#begin();
    const badges = await this.#fetch();
    if (generation === this.#generation) this.#set(badges);
  }

  clear(): void {
    this.#reads.stopTrying(this);
    this.#begin();
    this.#set(MeBadges.of({}));
  }

  #begin(): number {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#generation += 1;
    return this.#generation;
  }

  #set(badges: MeBadges): void {
    this.#badges = badges;
    this.changes.emit();
  }
}
