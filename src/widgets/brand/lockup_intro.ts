import { type Curve, cubic, linear } from '../../motion/curves';
import { quint } from '../../motion/motion_tokens';
import { type Tween, valueAt } from './tween';
import type { WordmarkGeometry } from './wordmark_geometry';

const inOut = cubic(0.77, 0, 0.175, 1);
const quadOut: Curve = (t) => 1 - (1 - t) ** 2;
const quadInOut: Curve = (t) => (t < 0.5 ? 2 * t ** 2 : 1 - 2 * (1 - t) ** 2);
const cubicOut: Curve = (t) => 1 - (1 - t) ** 3;
const cubicInOut: Curve = (t) => (t < 0.5 ? 4 * t ** 3 : 1 - 4 * (1 - t) ** 3);
/** Shoots past its end and comes back. */
const backOut =
  (overshoot: number): Curve =>
  (t) =>
    (t - 1) ** 2 * ((overshoot + 1) * (t - 1) + overshoot) + 1;

/** The lockup's first scene: when it ends, and how each custom property of its drawing moves. */
export interface LockupIntro {
  readonly duration: number;
  readonly tracks: ReadonlyMap<string, readonly Tween[]>;
}

/** How fast the strokes are written: a stroke takes (its length + `pause`) / `speed` seconds. */
export interface Pen {
  readonly pause: number;
  readonly speed: number;
}

/**
 * The person and the agent meet alone in the middle, `markX` heights to the right of their place, and then make
 * room for the brand name, which is written stroke by stroke.
 */
export function lockupIntro(wordmark: WordmarkGeometry, pen: Pen, markX: number): LockupIntro {
  const tracks = new Map<string, readonly Tween[]>([
    ['--mark-x', [set(0, markX), move(1.12, 0.6, markX, 0, inOut)]],
    ['--person-scale', [move(0, 0.46, 0, 1, quint)]],
    ['--person-rotation', [move(0, 0.46, -10, 0, quint)]],
    ['--agent', [move(0.16, 0.08, 0, 1, linear)]],
    ['--agent-x', [move(0.16, 0.42, 30, 0, cubicOut)]],
    ['--agent-y', [move(0.16, 0.2, 0, -11, quint), move(0.36, 0.22, -11, 0, inOut)]],
    ['--agent-scale-x', squash(1.05, 1.025)],
    ['--agent-scale-y', squash(0.92, 0.96)],
    ['--person-eye-x', [move(0.44, 0.18, 0, 1.6, inOut), move(1.22, 0.16, 1.6, 0, inOut)]],
    ['--agent-eye-x', [move(0.62, 0.18, 0, -1.4, inOut), move(1.22, 0.16, -1.4, 0, inOut)]],
    ['--wedge', [move(0.74, 0.42, -80, 70, cubicInOut)]],
    [
      '--arm-rotation',
      [
        move(0.74, 0.42, -12, 0, quint),
        move(1.16, 0.1, 0, 4, quint),
        move(1.26, 0.22, 4, 0, inOut),
      ],
    ],
  ]);

  let start = 1.32;
  let written = start;
  for (const [index, [, length]] of wordmark.strokes.entries()) {
    const time = (length + pen.pause) / pen.speed;
    const hidden = length + wordmark.strokeWidth;
    tracks.set(`--stroke-${index}`, [move(start, time, hidden, 0, quadInOut)]);
    written = start + time;
    start += 0.6 * time;
  }

  tracks.set('--circle-dot', [move(written + 0.02, 0.3, 0, 1, backOut(2.6))]);
  tracks.set('--square-dot', [move(written + 0.46, 0.32, 0, 1, backOut(2.2))]);
  tracks.set('--square-dot-y', [move(written + 0.46, 0.32, -6, 0, backOut(2.2))]);
  tracks.set('--glasses', [set(0, 0), set(written + 0.84, 1)]);
  tracks.set('--glasses-y', [set(0, -60), move(written + 0.84, 0.4, -60, 0, quadOut)]);
  tracks.set('--agent-eye-scale', [{ ...move(written + 1.06, 0.07, 1, 0.12, quint), yoyo: true }]);
  tracks.set('--person-eyes', [set(0, 1), set(written + 1.24, 0)]);
  return { duration: written + 1.54, tracks };
}

/** Sets the drawing to a moment of the intro; from its end on it stands as it does without one. */
export function showIntro(
  drawing: SVGElement,
  { duration, tracks }: LockupIntro,
  time: number,
): void {
  for (const [property, tweens] of tracks) {
    if (time >= duration) drawing.style.removeProperty(property);
    else drawing.style.setProperty(property, String(valueAt(tweens, time)));
  }
}

function move(start: number, length: number, from: number, to: number, ease: Curve): Tween {
  return { start, length, from, to, ease };
}

function set(start: number, value: number): Tween {
  return move(start, 0, value, value, linear);
}

/** The agent lands, and later gives a little under the arm. */
function squash(landing: number, touch: number): Tween[] {
  return [
    move(0.58, 0.09, 1, landing, quint),
    move(0.67, 0.2, landing, 1, inOut),
    move(1.16, 0.1, 1, touch, quint),
    move(1.26, 0.22, touch, 1, inOut),
  ];
}
