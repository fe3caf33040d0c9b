import * as BreakpointResolver from '../../core/breakpoint_resolver';
import * as DuoLayout from '../../core/duo_layout';
import type { WindowMetrics } from '../../platform/window_metrics';

/*
 * Where the tab bar floats, and what keeps clear of it, in CSS pixels. `pad` asks for the bar at the foot of a
 * tablet's list; `docked` says that the bar stands in a strip at the side instead.
 */

/** How much of the lower edge the system's keys for back and home take. */
export function navKeys({ navigationKeys, viewPadding }: WindowMetrics): number {
  return navigationKeys ? viewPadding.bottom : 0;
}

/** From the lower edge of the window to the bar. */
function bottom(window: WindowMetrics, pad: boolean): number {
  const covered = window.viewPadding.bottom;
  if (pad) return Math.max(covered + 4, 12);
  return navKeys(window) > 0 ? covered + 12 : Math.max(covered, 12);
}

/** The same where a phone on its side may show the low bar. */
export function bottomFor(window: WindowMetrics, pad: boolean): number {
  if (pad || !DuoLayout.isCompactLandscape(window)) return bottom(window, pad);
  return navKeys(window) > 0 ? Math.max(14, window.viewPadding.bottom + 12) : 14;
}

export function heightFor(window: WindowMetrics, pad: boolean): number {
  return !pad && DuoLayout.isCompactLandscape(window) ? 48 : 62;
}

/** How far a phone's bar floats above its lowest place. */
export function lift(window: WindowMetrics): number {
  if (BreakpointResolver.resolve(window) === 'pad') return 0;
  return bottom(window, false) - Math.max(window.viewPadding.bottom - 16, 12);
}

/** The room after the last row of a tab's list. */
export function listBottomReserve(window: WindowMetrics, docked: boolean): number {
  if (docked) return window.viewPadding.bottom + 16;
  if (!DuoLayout.isCompactLandscape(window)) return lift(window) + 110;
  return Math.max(0, bottomFor(window, false) - 14) + 76;
}

/** The lowest that the content of a sheet may reach. */
export function sheetBottom(window: WindowMetrics): number {
  return Math.max(window.keyboard, navKeys(window)) + 8;
}

/** Where a toast floats. */
export function toastDefaultBottom(window: WindowMetrics, docked: boolean): number {
  const covered = window.keyboard + window.viewPadding.bottom;
  return docked ? covered + 16 : covered + 86 + lift(window);
}
