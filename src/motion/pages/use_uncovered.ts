import { type RefObject, useLayoutEffect, useRef } from 'react';

/** What has changed while nobody saw it is just there when the page is seen again. */
export function useUncovered(layer: RefObject<HTMLElement | null>, covered: boolean): void {
  const wasCovered = useRef(covered);
  useLayoutEffect(() => {
    const isBack = wasCovered.current && !covered;
    wasCovered.current = covered;
    if (!isBack) return;
    for (const animation of layer.current?.getAnimations({ subtree: true }) ?? []) {
      // One that follows the scrolling of a list has no end of its own.
      if (animation.timeline !== document.timeline) continue;
      const isStyled = animation instanceof CSSTransition || animation instanceof CSSAnimation;
      const isEndless = animation.effect?.getTiming().iterations === Number.POSITIVE_INFINITY;
      if (isStyled && !isEndless) animation.finish();
    }
  }, [layer, covered]);
}
