import type { ChannelBadge } from '../../protocol/channel';

export interface ChannelBadgeClient {
  fetchChannelBadge(): Promise<ChannelBadge>;
}

interface BadgeReaderSetup {
  client: ChannelBadgeClient;
  reads: { read(read: () => Promise<unknown>): Promise<void> };
  repository: { setBadge(badge: ChannelBadge): void };
  /** Rises when what is on its way counts no more. */
  generation: () => number;
}

const delay = 300;
/** A badge that the rows overtook while it was read is read again so often. */
const retryLimit = 2;
/** What the rows learn so soon after a reading may be counted in it already. */
const doubtTime = 2000;

/** Reads the server's unread badge, once for all who ask within a moment. */
export class BadgeReader {
  readonly #setup: BadgeReaderSetup;
  #timer?: ReturnType<typeof setTimeout>;
  /** The generation of the reading that runs. */
  #reading?: number;
  /** Somebody asked while it ran. */
  #again = false;
  /** The badge here moved since the last one began. */
  #shifted = false;
  #doubt?: ReturnType<typeof setTimeout>;

  constructor(setup: BadgeReaderSetup) {
    this.#setup = setup;
  }

  schedule(): void {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      void this.refresh();
    }, delay);
  }

  /** What the server is answering right now may leave a change out. */
  noteShifted(): void {
    this.#shifted = true;
  }

  /** Never fails: a badge that can't be read stays as it is until a later try succeeds. */
  refresh(): Promise<void> {
    return this.#setup.reads.read(() => this.#refresh());
  }

  async #refresh(): Promise<void> {
    const { client, repository, generation } = this.#setup;
    const begun = generation();
    if (this.#reading === begun) {
      this.#again = true;
      return;
    }
    this.#reading = begun;
    let retries = 0;
    do {
      this.#again = false;
      this.#shifted = false;
      let badge: ChannelBadge;
      try {
        badge = await client.fetchChannelBadge();
      } catch (error) {
        if (generation() !== begun) return;
        this.#reading = undefined;
        throw error;
      }
      // A reading of the newer generation does not wait for this one.
      if (generation() !== begun) return;
      if (this.#shifted && retries < retryLimit) {
        retries += 1;
        this.#again = true;
      } else {
        repository.setBadge(badge);
      }
    } while (this.#again);
    this.#reading = undefined;
    clearTimeout(this.#doubt);
    this.#doubt = setTimeout(() => {
      if (this.#shifted) void this.refresh();
    }, doubtTime);
  }

  clear(): void {
    clearTimeout(this.#timer);
    clearTimeout(this.#doubt);
    this.#timer = undefined;
  }
}
