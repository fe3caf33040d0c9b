import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { Listenable } from '../../core/notifier';
import { useMotionReduce } from '../../motion/motion_scope';
import { ScrollFollow } from '../../motion/scroll_follow';

/**
 * Takes the list of a tab to its top whenever the member taps the tab that is already open. `onTop`: the list has to
 * load what belongs there.
 */
export function useTabScrollTop(
  scroller: RefObject<HTMLElement | null>,
  signal: Listenable,
  onTop?: () => void,
): void {
  const reduce = useMotionReduce();
  const load = useEffectEvent(() => onTop?.());
  useEffect(() => {
    if (!scroller.current) return;
    const follow = new ScrollFollow(scroller.current);
    follow.reduced = reduce;
    const stop = signal.listen(() => {
      load();
      void follow.toTop();
    });
    return () => {
      stop();
      follow.dispose();
    };
  }, [scroller, signal, reduce]);
}
