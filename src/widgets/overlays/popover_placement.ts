import type { PanelPlacement } from '../../motion/pages/motion_route';
import type { OverlayFrame } from './overlay_frame';

const edge = 12;
const gap = 8;

/** A rectangle of the window, such as `getBoundingClientRect` gives. */
export type Anchor = Pick<DOMRectReadOnly, 'left' | 'top' | 'bottom'>;

/**
 * Beneath the control that opened the panel, or above it when there is no room; the left edges meet unless that
 * would cut the panel off. With `fits`, the panel takes no more height than the larger of the two sides has.
 */
export function popoverPlacement(
  anchor: Anchor,
  { stripLeft, stripRight }: Pick<OverlayFrame, 'stripLeft' | 'stripRight'>,
  { fits = false }: { fits?: boolean } = {},
): PanelPlacement {
  return {
    maxHeight: ({ top, bottom }) => {
      if (!fits) return bottom - top;
      return Math.max(bottom - anchor.bottom - 20, anchor.top - top - 20, 0);
    },
    place: (panel, area) => {
      const rightmost = area.right - stripRight - panel.width - edge;
      const left = Math.max(Math.min(anchor.left, rightmost), area.left + stripLeft + edge);
      const below = anchor.bottom + gap;
      const top =
        below + panel.height > area.bottom - edge
          ? Math.max(anchor.top - gap - panel.height, area.top + edge)
          : below;
      const lowerHalf = anchor.top + anchor.bottom > area.top + area.bottom;
      return { left, top, origin: lowerHalf ? 'bottom' : 'top' };
    },
  };
}
