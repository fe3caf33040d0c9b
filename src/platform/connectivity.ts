import { type ValueListenable, ValueNotifier } from '../core/notifier';

export interface Connectivity {
  /** False when the device has no network at all; true promises no working one. */
  readonly online: ValueListenable<boolean>;
}

export class BrowserConnectivity implements Connectivity {
  readonly online = new ValueNotifier(navigator.onLine);
  readonly #ending = new AbortController();

  constructor() {
    const update = () => {
      this.online.value = navigator.onLine;
    };
    for (const event of ['online', 'offline']) {
      window.addEventListener(event, update, { signal: this.#ending.signal });
    }
  }

  dispose(): void {
    this.#ending.abort();
    this.online.dispose();
  }
}
