import { type RefObject, useLayoutEffect } from 'react';
import type { PanelPlacement } from './motion_route';

/** Keeps a panel where its placement wants it, also when it or the area around it changes size. */
export function usePanelPlacement(
  panelRef: RefObject<HTMLElement | null>,
  placement: PanelPlacement | undefined,
): void {
  useLayoutEffect(() => {
    const panel = panelRef.current;
    const area = panel?.parentElement;
    if (!panel || !area || !placement) return;
    const place = () => {
      const room = area.getBoundingClientRect();
      const maxHeight = placement.maxHeight?.(room);
      panel.style.maxHeight = maxHeight === undefined ? '' : `${maxHeight}px`;
      // Not its rectangle on screen, which is smaller while it grows.
      const size = { width: panel.offsetWidth, height: panel.offsetHeight };
      const { left, top, origin = '' } = placement.place(size, room);
      panel.style.left = `${left - room.left}px`;
      panel.style.top = `${top - room.top}px`;
      panel.style.transformOrigin = origin;
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(panel);
    observer.observe(area);
    const stop = placement.changes?.listen(place);
    return () => {
      stop?.();
      observer.disconnect();
    };
  }, [panelRef, placement]);
}
