import { useContext } from 'react';
import * as BreakpointResolver from '../../core/breakpoint_resolver';
import * as DuoLayout from '../../core/duo_layout';
import { useValue } from '../../core/use_value';
import type { WindowMetrics } from '../../platform/window_metrics';
import { SafeAreaContext } from '../duo/safe_area_context';
import { useTabBarDocked } from '../tab_bar/tab_bar_docked';
import * as TabBarGeometry from '../tab_bar/tab_bar_geometry';
import { useOverlayHost } from './overlay_context';

/** Where in the window overlays may stand, in CSS pixels. */
export interface OverlayFrame {
  readonly pad: boolean;
  /** A phone-sized window on its side, next to a strip of the system. */
  readonly compactLandscape: boolean;
  readonly width: number;
  readonly height: number;
  readonly keyboard: number;
  /** As above the keyboard of a phone on its side: there is only room for what the member writes. */
  readonly tight: boolean;
  /** What system bars and cut-outs cover; `top` is at least 8. */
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
  const frame = overlayFrameOf(useValue(useOverlayHost().metrics), useTabBarDocked());
  if (!useContext(SafeAreaContext)) return frame;
  const width = frame.width - frame.left - frame.right;
  return { ...frame, width, left: 0, right: 0, stripLeft: 0, stripRight: 0 };
}

export function overlayFrameOf(metrics: WindowMetrics, tabBarDocked = false): OverlayFrame {
  const { width, height, keyboard, viewPadding } = metrics;
  const { left, right, bottom } = viewPadding;
  const strip = DuoLayout.stripSideOf(metrics);
  return {
    pad: BreakpointResolver.resolve(metrics) === 'pad',
    compactLandscape: DuoLayout.isCompactLandscape(metrics),
    width,
    height,
    keyboard,
    tight: height - keyboard < 240,
    left,
    top: DuoLayout.topPaddingOf(metrics),
    right,
    bottom,
    stripLeft: strip === 'left' ? left : 0,
    stripRight: strip === 'right' ? right : 0,
    sheetBottom: TabBarGeometry.sheetBottom(metrics),
    toastBottom: TabBarGeometry.toastDefaultBottom(metrics, tabBarDocked),
  };
}
