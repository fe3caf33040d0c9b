import type { PanelPlacement } from '../../../motion/pages/motion_route';
import type { OverlayFrame } from '../overlay_frame';

/** Where the pressed item is, in the window. */
export type ItemRect = Pick<DOMRectReadOnly, 'left' | 'top' | 'right' | 'bottom'>;

export interface MenuSide {
  /** Puts the menu to the right of the item when there is room, at this distance. */
  readonly besideGap?: number;
  /** Lines the right edges up instead of the left ones. */
  readonly alignRight?: boolean;
  /** There is a view over the menu. */
  readonly hasHeader?: boolean;
}

/** Beneath the item, else above it, else as low as the screen lets it; see `MenuSide` for the sides. */
export function contextMenuPlacement(
  item: ItemRect,
  frame: Pick<OverlayFrame, 'left' | 'top' | 'right' | 'bottom' | 'keyboard'>,
  { besideGap, alignRight = false, hasHeader = false }: MenuSide,
): PanelPlacement {
  const safeBox = (area: DOMRectReadOnly) => ({
    left: area.left + frame.left + 12,
    top: area.top + frame.top + 8,
    right: area.right - frame.right - 12,
    bottom: area.bottom - frame.bottom - frame.keyboard - 8,
  });
  return {
    maxHeight: (area) => {
      const { top, bottom } = safeBox(area);
      return bottom - top;
    },
    place: ({ width, height }, area) => {
      const box = safeBox(area);
      const maxTop = Math.max(box.top, box.bottom - height);
      const maxLeft = Math.max(box.left, box.right - width);

      const beside = item.right + (besideGap ?? 0);
      const fitsBeside = besideGap !== undefined && !alignRight && box.right >= beside + width;
      if (fitsBeside && (hasHeader || box.bottom > item.top + height)) {
        return {
          left: clamp(beside, box.left, maxLeft),
          top: clamp(item.top, box.top, maxTop),
          origin: hasHeader ? 'left center' : 'left top',
        };
      }

      const below = item.bottom + 8;
      const above = item.top - 8 - height;
      const fitsBelow = box.bottom >= below + height;
      const top = fitsBelow ? below : above >= box.top ? above : maxTop;
      return {
        left: clamp(alignRight ? item.right - width : item.left, box.left, maxLeft),
        top: clamp(top, box.top, maxTop),
        origin: `${alignRight ? 'right' : 'left'} ${fitsBelow ? 'top' : 'bottom'}`,
      };
    },
  };
}

function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value));
}
