import type { ValueListenable } from '../../../core/notifier';
import type { PanelPlacement } from '../../../motion/pages/motion_route';
import type { WindowMetrics } from '../../../platform/window_metrics';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';

const edge = 12;
const gap = 4;
/** How far the panel reaches past the middle of the control that it stands over. */
const reach = 22;

/** Over the control that opened the panel, or `below` it, and within the sides of the window. */
export function attachPlacement(
  anchorNow: () => DOMRectReadOnly,
  metrics: ValueListenable<WindowMetrics>,
  { below = false }: { below?: boolean } = {},
): PanelPlacement {
  return {
    // By the next frame the composer has moved with the keyboard, and its button with it.
    changes: { listen: (place) => metrics.listen(() => requestAnimationFrame(place)) },
    place: ({ width, height }, area) => {
      const { stripLeft, stripRight } = overlayFrameOf(metrics.value);
      const anchor = anchorNow();
      const middle = (anchor.left + anchor.right) / 2;
      const wanted = below ? middle - width / 2 : middle + reach - width;
      const least = area.left + stripLeft + edge;
      const left = Math.max(least, Math.min(wanted, area.right - stripRight - width - edge));
      const root = Math.min(1, Math.max(0, (middle - left) / width)) * 100;
      return {
        left,
        top: below ? anchor.bottom + gap : anchor.top - gap - height,
        origin: `${root}% ${below ? 'top' : 'bottom'}`,
      };
    },
  };
}
