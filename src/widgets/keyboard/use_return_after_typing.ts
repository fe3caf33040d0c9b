/*
 * The scroll position is noted when the focus enters the part and is used once, when the keyboard
 * height falls from above zero to zero. Focus events and the metrics listener share `before` and
 * `isKeyboardUp`, which live inside the effect and start anew with it.
 */
import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { useMotionReduce } from '../../motion/motion_scope';
import { ScrollFollow, scrollerOf } from '../../motion/scroll_follow';
import { useOverlayHost } from '../overlays/overlay_context';

/**
 * The `ref` of a part of a page with text fields: when the keyboard goes, the page returns to where it was scrolled
 * when the member began to type.
 */
export function useReturnAfterTyping(): RefObject<HTMLElement | null> {
  const fields = useRef<HTMLElement>(null);
  const { metrics } = useOverlayHost();
  const reduce = useMotionReduce();
  // Read through an effect event, a change of the motion setting does not restart the effect,
  // which would lose the noted position.
  const isReduced = useEffectEvent(() => reduce);
  useEffect(() => {
    const element = fields.current;
    const scroller = element && scrollerOf(element);
    if (!scroller) return;
    const follow = new ScrollFollow(scroller);
    const ending = new AbortController();
    const { signal } = ending;
    // The focus may already be inside when the effect runs, and then no `focusin` follows.
    let before: number | undefined = element.contains(document.activeElement)
      ? scroller.scrollTop
      : undefined;
    let isKeyboardUp = metrics.value.keyboard > 0;
    // Moving from field to field keeps the first position: noted at 200, it stays 200 though the
    // second field is entered at 350.
    element.addEventListener('focusin', () => (before ??= scroller.scrollTop), { signal });
    element.addEventListener(
      'focusout',
      ({ relatedTarget }) => {
        // While the keyboard is up the position is still needed, since the field may lose the
        // focus before the keyboard goes. With no next element `contains(null)` is false, which
        // counts as leaving.
        if (!isKeyboardUp && !element.contains(relatedTarget as Node | null)) before = undefined;
      },
      { signal },
    );
    const stop = metrics.listen(({ keyboard }) => {
      const wasUp = isKeyboardUp;
      isKeyboardUp = keyboard > 0;
      // A change from 300 to 260 is no end of typing; only one from above zero to zero goes on
      // from here.
      if (isKeyboardUp || !wasUp || before === undefined) return;
      follow.reduced = isReduced();
      void follow.toOffset(before, { force: true });
      before = undefined;
    });
    return () => {
      stop();
      ending.abort();
      follow.dispose();
    };
  }, [metrics]);
  return fields;
}
