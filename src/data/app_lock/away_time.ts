import { nowMs } from '../../core/time_stamp_util';

/** A moment on two clocks: the member can set the one, and the other may stand while the device sleeps. */
export interface Moment {
  readonly wall: number;
  readonly steady: number;
  /** The app was left because of a biometric prompt. */
  readonly byPrompt?: boolean;
}

const grace = 30_000;

export function thisMoment(): Moment {
  return { wall: nowMs(), steady: performance.now() };
}

/** Whether the member has been away too long to find the app open. A clock that was set back may hide any time. */
export function isGraceOver(left: Moment): boolean {
  const now = thisMoment();
  const away = now.wall - left.wall;
  return away < 0 || away >= grace || now.steady - left.steady >= grace;
}
