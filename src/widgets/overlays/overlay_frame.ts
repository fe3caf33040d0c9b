import * as BreakpointResolver from '../../core/breakpoint_resolver';
import { useValue } from '../../core/use_value';
import type { WindowMetrics } from '../../platform/window_metrics';
import { useOverlayHost } from './overlay_context';

/** Where in the window overlays may stand, in CSS pixels. */
export interface OverlayFrame {
  readonly pad: boolean;
  /** A phone-sized window on its side, next to a strip of the system. */
  readonly compactLandscape: boolean;
  readonly width: number;
  readonly height: number;
  readonly keyboard: number;
  /** What system bars and cut-outs cover; next to a strip, `top` is at least 8. */
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  /** The part of `left` and `right` that is a strip which the system keeps for itself. */
  readonly stripLeft: number;
  readonly stripRight: number;
  /** How far a phone's sheet floats above the lower edge. */
  readonly sheetBottom: number;
  /** The same for a toast, above the tab bar. */
  readonly toastBottom: number;
}

export function useOverlayFrame(): OverlayFrame {
  return overlayFrameOf(useValue(useOverlayHost().metrics));
}

export function overlayFrameOf(metrics: WindowMetrics): OverlayFrame {
  const { width, height, keyboard, viewPadding, gestureInsets } = metrics;
  const { left, right, top, bottom } = viewPadding;
  const strip = (left >= 64 && right <= 1) || (right >= 64 && left <= 1);
  const pad = BreakpointResolver.resolve(metrics) === 'pad';
  const navigationKeys = gestureInsets.left <= 0 && gestureInsets.right <= 0 ? bottom : 0;
  const tabBarBottom = navigationKeys > 0 ? bottom + 12 : Math.max(bottom, 12);
  const lift = pad ? 0 : tabBarBottom - Math.max(bottom - 16, 12);
  return {
    pad,
    compactLandscape: strip && !pad && width > height && height <= 500,
    width,
    height,
    keyboard,
    left,
    top: strip ? Math.max(top, 8) : top,
    right,
    bottom,
    stripLeft: strip ? left : 0,
    stripRight: strip ? right : 0,
    sheetBottom: Math.max(keyboard, navigationKeys) + 8,
    toastBottom: keyboard + bottom + 86 + lift,
  };
}
