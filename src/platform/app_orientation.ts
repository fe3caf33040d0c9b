import * as BreakpointResolver from '../core/breakpoint_resolver';
import type { ValueListenable } from '../core/notifier';

/** The part of `screen.orientation` that is used here. Only an app without the browser's frame may lock. */
export interface ScreenLock {
  lock?(orientation: 'portrait-primary'): Promise<void>;
  unlock(): void;
}

/** Keeps a phone upright while a screen asks for it; otherwise the device decides. */
export class AppOrientation {
  readonly #screen: ScreenLock;
  readonly #window: ValueListenable<{ readonly width: number; readonly height: number }>;
  #holds = 0;
  #locked = false;

  constructor(screen: ScreenLock, window: ValueListenable<{ width: number; height: number }>) {
    this.#screen = screen;
    this.#window = window;
  }

  /** Returns what ends the hold. A larger window stays free to turn, also when it shrinks meanwhile. */
  holdPortrait(): () => void {
    this.#holds++;
    if (!this.#locked && BreakpointResolver.resolve(this.#window.value) === 'phone') {
      this.#locked = true;
      // Where it is refused, the screen has to do as it is.
      this.#screen.lock?.('portrait-primary').catch(() => {});
    }
    let held = true;
    return () => {
      if (!held) return;
      held = false;
      this.#holds--;
      if (this.#holds > 0 || !this.#locked) return;
      this.#locked = false;
      this.#screen.unlock();
    };
  }
}
