import type { Unsubscribe } from '../../core/notifier';
import { frameLoop } from '../../motion/frame_loop';

/** How long a frame may stay away while the member scrolls. */
const scrollPause = 150;

/**
 * Tells how long each frame takes while something moves: a scroller, or an animation that takes its own steps. At rest
 * it asks for no frames, which would keep the device awake.
 */
export const movingFrames = {
  listen(onGap: (milliseconds: number) => void): Unsubscribe {
    let leaveLoop: (() => void) | undefined;
    let pause: ReturnType<typeof setTimeout> | undefined;
    const rest = () => {
      leaveLoop?.();
      leaveLoop = undefined;
    };
    const onScroll = () => {
      leaveLoop ??= frameLoop.add(() => {});
      clearTimeout(pause);
      pause = setTimeout(rest, scrollPause);
    };
    const stopGaps = frameLoop.gaps.listen(onGap);
    document.addEventListener('scroll', onScroll, { capture: true, passive: true });
    return () => {
      stopGaps();
      document.removeEventListener('scroll', onScroll, { capture: true });
      clearTimeout(pause);
      rest();
    };
  },
};
