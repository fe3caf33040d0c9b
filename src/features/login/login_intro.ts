import type { ValueListenable } from '../../core/notifier';
import { type Curve, cubic, interval } from '../../motion/curves';
import type { FrameLoop } from '../../motion/frame_loop';
import { MotionDriver } from '../../motion/motion_driver';
import * as MotionTokens from '../../motion/motion_tokens';
import { lockupMetrics } from '../../widgets/brand/kelvo_lockup';

const inOutQuart = cubic(0.77, 0, 0.175, 1);

/** What appears around the brand, in this order. */
const parts = ['tagline', 'fields', 'error', 'buttons', 'version'] as const;
export type IntroPart = (typeof parts)[number];

/**
 * How the login page opens: the brand draws itself in the middle of the page and glides to its place, while the
 * rest appears around it, one part after another. One driver moves it all.
 */
export class LoginIntro {
  /** The language of the brand name that is drawn. */
  readonly zh: boolean;
  /** In seconds, for the drawing of the brand. */
  readonly lockupTime: ValueListenable<number>;
  /** From 0, the brand in the middle of the page, to 1, in its place. */
  readonly settle: ValueListenable<number>;
  readonly #driver: MotionDriver;
  /** When the brand is drawn, and when all is done, in seconds. */
  readonly #drawn: number;
  readonly #total: number;

  constructor(zh: boolean, loop?: FrameLoop) {
    this.zh = zh;
    this.#drawn = lockupMetrics(zh).duration;
    this.#total = this.#drawn + 0.96;
    this.#driver = new MotionDriver({ duration: this.#total * 1000, loop });
    this.lockupTime = this.#follow((t) => t * this.#total);
    this.settle = this.#span(this.#drawn, 0.6, inOutQuart);
  }

  /** From 0, not there yet, to 1. */
  reveal(part: IntroPart): ValueListenable<number> {
    const start = this.#drawn + 0.36 + 0.05 * parts.indexOf(part);
    return this.#span(start, 0.4, MotionTokens.quint);
  }

  play(): void {
    void this.#driver.forward();
  }

  /** Shows the finished page at once. */
  finish(): void {
    if (this.#driver.status !== 'completed') this.#driver.value = 1;
  }

  dispose(): void {
    this.#driver.stop();
  }

  #span(start: number, length: number, curve: Curve): ValueListenable<number> {
    const end = Math.min(1, (start + length) / this.#total);
    return this.#follow(interval(start / this.#total, end, curve));
  }

  #follow(curve: Curve): ValueListenable<number> {
    const driver = this.#driver;
    return {
      get value() {
        return curve(driver.value);
      },
      listen: (listener) =>
        driver.listen((next, previous) => {
          const [now, before] = [curve(next), curve(previous)];
          if (now !== before) listener(now, before);
        }),
    };
  }
}

/** How much larger the brand begins: as wide as the page lets it, and at most twice its size. */
export function startScale(availableWidth: number, lockupWidth: number): number {
  return Math.min(2, Math.max(1, (availableWidth - 40) / lockupWidth));
}
