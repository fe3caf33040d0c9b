import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../core/notifier';
import type { WsConnectionState } from '../../data/link/kelvo_ws_client';

/** A shorter loss is nobody's business. */
const patience = 1000;
/** How long the banner stays once the link is back. */
const relief = 300;

/** `leaving`: on its way out, which ends with `gone()`. */
export type BannerPhase = 'hidden' | 'shown' | 'leaving';

/** Decides when the member hears that the live link is lost. */
export class ConnectionWatch extends ValueNotifier<BannerPhase> {
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    super('hidden');
  }

  /** Returns what ends it. */
  follow(link: ValueListenable<WsConnectionState>): Unsubscribe {
    const stop = link.listen((state, before) => {
      // Further attempts to connect are the same loss.
      if ((state === 'connected') !== (before === 'connected')) this.#take(state);
    });
    this.#take(link.value);
    return () => {
      stop();
      clearTimeout(this.#timer);
    };
  }

  /** The banner has left the screen. */
  gone(): void {
    if (this.value === 'leaving') this.value = 'hidden';
  }

  #take(state: WsConnectionState): void {
    clearTimeout(this.#timer);
    if (state !== 'connected') {
      if (this.value === 'hidden') this.#become('shown', patience);
      else this.value = 'shown';
    } else if (this.value === 'shown') {
      this.#become('leaving', relief);
    }
  }

  #become(phase: BannerPhase, delay: number): void {
    this.#timer = setTimeout(() => {
      this.value = phase;
    }, delay);
  }
}
