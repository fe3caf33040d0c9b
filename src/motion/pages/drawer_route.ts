import * as MotionTokens from '../motion_tokens';
import type { MotionRoute } from './motion_route';

export const drawerWidth = 375;
/** How far it goes to be out of sight, its shadow too. */
const wayOut = drawerWidth + 32;

/** Slides in at the right edge of a tablet. Its view is `drawerWidth` wide and stands at the end. */
export function drawer<T = void>(
  build: MotionRoute<T>['build'],
  barrierLabel: string,
): MotionRoute<T> {
  const { quick, quint, glide } = MotionTokens;
  return {
    build,
    role: 'dialog',
    opaque: false,
    barrier: { label: barrierLabel },
    motion: {
      enter: MotionTokens.page,
      exit: MotionTokens.base,
      curve: glide,
      transform: (v) => `translateX(${(1 - v) * wayOut}px)`,
    },
    reducedMotion: { enter: quick, exit: quick, curve: quint, fades: true },
  };
}
