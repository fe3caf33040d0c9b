/*
 * Scrolls the task's scroller to its top after a frame whenever moved fires, with one ScrollFollow
 * kept for the life of the effect.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useMotionReduce } from '../../../motion/motion_scope';
import { ScrollFollow, scrollerOf } from '../../../motion/scroll_follow';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** Shows the task from its top once what the member did has moved it on. */
export function useTopAfterAct(
  { moved }: ProjectTaskDetailController,
  content: RefObject<HTMLElement | null>,
): void {
  const reduce = useMotionReduce();
  // Read at the time of the scroll, so a changed motion setting counts without building the
  // listener and the ScrollFollow anew.
  const isReduced = useEffectEvent(() => reduce);
  useEffect(() => {
    const scroller = content.current && scrollerOf(content.current);
    if (!scroller) return;
    const follow = new ScrollFollow(scroller);
    let cancel = () => {};
    const stop = moved.listen(() => {
      // Two moves before the frame comes lead to one scroll.
      cancel();
      cancel = afterFrame(() => {
        follow.reduced = isReduced();
        void follow.toTop();
      });
    });
    return () => {
      stop();
      cancel();
      follow.dispose();
    };
  }, [moved, content]);
}
