import type { Curve } from '../../motion/curves';

/** One piece of a value's way, in seconds. One of no length sets the value. */
export interface Tween {
  readonly start: number;
  readonly length: number;
  readonly from: number;
  readonly to: number;
  readonly ease: Curve;
  /** Goes there, and back in the same time. */
  readonly yoyo?: boolean;
}

/** What the tweens, in the order of their starts, say for a moment. */
export function valueAt(tweens: readonly Tween[], time: number): number {
  const tween = tweens.findLast(({ start }) => start <= time);
  if (!tween) return tweens[0]?.from ?? 0;
  const { start, length, from, to, ease, yoyo } = tween;
  const end = yoyo ? from : to;
  const passed = time - start;
  if (passed >= (yoyo ? 2 * length : length)) return end;
  const phase = passed / length;
  return from + (to - from) * ease(phase <= 1 ? phase : 2 - phase);
}
