import * as MotionTokens from './motion_tokens';

/** The arguments of `element.animate`. */
export type ElementAnimation = [frames: Keyframe[], timing: KeyframeAnimationOptions];

/** A small thing appears: it grows a little past its size and settles. */
export function popIn(reduce: boolean): ElementAnimation {
  if (reduce) return fadeIn();
  return [
    [
      { scale: 0.8, opacity: 0, easing: MotionTokens.quint.css },
      { scale: 1.06, opacity: 1, easing: MotionTokens.spring.css, offset: 0.4 },
      { scale: 1, opacity: 1 },
    ],
    { duration: MotionTokens.base },
  ];
}

/** A small thing that is there has changed. */
export function bump(): ElementAnimation {
  return [
    [
      { scale: 1, easing: MotionTokens.quint.css },
      { scale: 1.12, easing: MotionTokens.spring.css, offset: 0.4 },
      { scale: 1 },
    ],
    { duration: MotionTokens.base },
  ];
}

export function fadeIn(): ElementAnimation {
  return [
    [{ opacity: 0 }, { opacity: 1 }],
    { duration: MotionTokens.quick, easing: MotionTokens.quint.css },
  ];
}
