/*
 * Works out where the model popover stands and how high it may grow, from the tapped row, the
 * window and the keyboard. The side is chosen by opensBelow alone, so height and position agree on
 * it. Both functions read the keyboard when called, and changes names the notifier behind that
 * value.
 */
import type { ValueListenable } from '../../../core/notifier';
import type { PanelPlacement } from '../../../motion/pages/motion_route';
import type { WindowMetrics } from '../../../platform/window_metrics';

/** The tapped row, in the window. */
export type PickerAnchor = Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'>;

export const popoverWidth = 340;
const edge = 12;
const gap = 8;
const height = { least: 120, most: 560 };

/** The popover stands under its row when there is more room than above it. */
export function opensBelow(anchor: PickerAnchor, windowHeight: number): boolean {
  // On a tie the popover goes above, as the comparison is strict.
  return windowHeight - anchor.bottom > anchor.top;
}

/** Beside the row, and above the keyboard. */
export function pickerPlacement(
  anchor: PickerAnchor,
  metrics: ValueListenable<Pick<WindowMetrics, 'keyboard'>>,
): PanelPlacement {
  return {
    changes: metrics,
    maxHeight: (area) => {
      const { keyboard } = metrics.value;
      const room = opensBelow(anchor, area.height)
        ? area.height - anchor.bottom - 28
        : anchor.top - 32;
      // The 24 is twice the edge: a panel of exactly this height gets a lowest top of 12, so it
      // keeps the edge on both sides.
      const clear = keyboard > 0 ? Math.min(room, area.height - keyboard - 24) : room;
      return clamp(clear, height.least, height.most);
    },
    place: (panel, area) => {
      const { keyboard } = metrics.value;
      const centred = (anchor.left + anchor.right - panel.width) / 2;
      const left = clamp(centred, edge, area.width - panel.width - edge);
      const beside = opensBelow(anchor, area.height)
        ? anchor.bottom + gap
        : anchor.top - gap - panel.height;
      const lowest = area.height - keyboard - edge - panel.height;
      const top = keyboard > 0 ? Math.max(edge, Math.min(beside, lowest)) : beside;
      return { left, top, origin: 'top' };
    },
  };
}

/**
 * If most is below least, least wins; in a very narrow window left is therefore still 12.
 */
function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
