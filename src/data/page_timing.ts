import { afterFrame } from '../core/after_frame';
import { appVersion } from '../core/brand_name';
import type { Unsubscribe, ValueListenable } from '../core/notifier';

export interface PageTimingSample {
  readonly page: string;
  readonly ms: number;
}

interface Collaborators {
  /** Sends one batch; its failure loses the batch, which is accepted. */
  post(batch: {
    platform: string;
    appVersion: string;
    samples: readonly PageTimingSample[];
  }): Promise<void>;
  /** True when the process started with a stored login. */
  startedSignedIn: boolean;
  lifecycle: ValueListenable<string>;
  now?: () => number;
  afterFrame?: (work: () => void) => void;
}

const maxPending = 50;
const longest = 120_000;
const flushAfter = 60_000;
const backgroundStates = ['paused', 'hidden', 'detached'];

/**
 * Measures how long screens take to show their content and posts the samples in small batches. A sample
 * that can't be trusted (background, earlier sign-in, implausible length) is dropped, never corrected.
 */
export class PageTiming {
  readonly #post: Collaborators['post'];
  readonly #startedSignedIn: boolean;
  readonly #now: () => number;
  readonly #afterFrame: (work: () => void) => void;
  readonly #stopListening: Unsubscribe;
  #pending: PageTimingSample[] = [];
  #flushTimer: ReturnType<typeof setTimeout> | undefined;
  /** Raised by the background and by sign-out: what began before counts no more. */
  #generation = 0;
  #inBackground: boolean;
  #firstScreenDone = false;
  #disposed = false;

  constructor(collaborators: Collaborators) {
    this.#post = collaborators.post;
    this.#startedSignedIn = collaborators.startedSignedIn;
    this.#now = collaborators.now ?? (() => performance.now());
    this.#afterFrame = collaborators.afterFrame ?? afterFrame;
    const { lifecycle } = collaborators;
    this.#inBackground = backgroundStates.includes(lifecycle.value);
    this.#stopListening = lifecycle.listen((state) => this.#onLifecycle(state));
  }

  /** A running measurement, or none when no sample may be taken now. */
  begin(page: string): PageTimingMark | undefined {
    if (this.#disposed || this.#inBackground) return undefined;
    const startedAt = this.#now();
    const generation = this.#generation;
    let done = false;
    return {
      end: () => {
        if (!done) this.#land(page, startedAt, generation);
        done = true;
      },
      cancel: () => {
        done = true;
      },
    };
  }

  /** The one sample from launch to the first list of conversations; later calls do nothing. */
  firstScreen(): void {
    if (this.#disposed || this.#firstScreenDone) return;
    this.#firstScreenDone = true;
    if (this.#generation !== 0 || this.#inBackground || !this.#startedSignedIn) return;
    // The page's own clock starts with the launch.
    this.#land('conversations.first', 0, this.#generation);
  }

  clearOnLogout(): void {
    this.#generation += 1;
    this.#dropPending();
  }

  dispose(): void {
    this.#disposed = true;
    this.#stopListening();
    this.#dropPending();
  }

  /** The frame that shows the content belongs to the measured time. */
  #land(page: string, startedAt: number, generation: number): void {
    this.#afterFrame(() => {
      if (this.#disposed || generation !== this.#generation) return;
      const ms = Math.trunc(this.#now() - startedAt);
      if (ms < 0 || ms > longest || this.#pending.length >= maxPending) return;
      this.#pending.push({ page, ms });
      this.#flushTimer ??= setTimeout(() => this.#flush(), flushAfter);
    });
  }

  #onLifecycle(state: string): void {
    const inBackground = backgroundStates.includes(state);
    if (inBackground === this.#inBackground) return;
    this.#inBackground = inBackground;
    if (!inBackground) return;
    this.#generation += 1;
    this.#flush();
  }

  #flush(): void {
    const samples = this.#pending;
    this.#dropPending();
    if (samples.length === 0) return;
    this.#post({ platform: 'android', appVersion, samples }).catch(() => {});
  }

  #dropPending(): void {
    clearTimeout(this.#flushTimer);
    this.#flushTimer = undefined;
    this.#pending = [];
  }
}

export interface PageTimingMark {
  /** The content is there; the sample is taken with the next frame. */
  end(): void;
  cancel(): void;
}
