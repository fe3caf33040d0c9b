/*
 * Checks when the bar at the foot is hidden while the window and the host's report disagree. Each
 * test sets the window or the report by hand and moves a fake clock past the two delays, 60
 * milliseconds until the host is asked again and 450 until the window is believed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DuoStripDockController } from './duo_strip_dock_controller';
import { SystemReservedRegions } from './duo_strip_regions';
import { ValueNotifier } from './notifier';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const upright = {
  width: 400,
  height: 900,
  viewPadding: { left: 0, top: 0, right: 0, bottom: 0 },
};
const onItsSide = { width: 900, height: 400, viewPadding: { ...upright.viewPadding, left: 80 } };
/**
 * Leaves 40 to 400 of the strip free, which is room enough for the `normal` dock.
 */
const confirmed = SystemReservedRegions.fromJson({
  supported: true,
  windowSize: onItsSide,
  regions: [{ kind: 'occlusion', visible: true, rect: { left: 0, top: 0, right: 80, bottom: 40 } }],
});

function dockOn(window: typeof upright, pending = false) {
  const window$ = new ValueNotifier(window);
  const regions = {
    report: new ValueNotifier<SystemReservedRegions | undefined>(undefined),
    pending: new ValueNotifier(pending),
    refresh: vi.fn(),
  };
  return { window: window$, regions, dock: new DuoStripDockController(window$, regions) };
}

// With no report the strip has no free part, hence `fallback`, but that is no disagreement, so no
// timer starts.
test('without a host that tells of it, a strip changes nothing', () => {
  const { window, regions, dock } = dockOn(upright);
  const told = vi.fn();
  dock.hideBottomBar.listen(told);
  window.value = onItsSide;
  vi.advanceTimersByTime(1000);
  expect(dock.layout.value.mode).toBe('fallback');
  expect(told).not.toHaveBeenCalled();
  expect(regions.refresh).not.toHaveBeenCalled();
});

test('no bar shows at the foot between a turn of the device and the report about it', () => {
  const { window, regions, dock } = dockOn(upright);
  // This report fits the upright window, so the turn below makes it one about another window.
  regions.report.value = SystemReservedRegions.fromJson({ supported: true, windowSize: upright });
  window.value = onItsSide;
  expect(dock.hideBottomBar.value).toBe(true);
  vi.advanceTimersByTime(60);
  expect(regions.refresh).toHaveBeenCalledOnce();
  regions.report.value = confirmed;
  expect([dock.layout.value.mode, dock.hideBottomBar.value]).toEqual(['normal', true]);
  // The report has stopped the timers; the bar stays hidden because the tabs are now docked.
  vi.advanceTimersByTime(1000);
  expect(dock.hideBottomBar.value).toBe(true);
});

test('a report that never comes is given up, until the window changes again', () => {
  const { window, dock } = dockOn(onItsSide, true);
  expect(dock.hideBottomBar.value).toBe(true);
  vi.advanceTimersByTime(449);
  expect(dock.hideBottomBar.value).toBe(true);
  vi.advanceTimersByTime(1);
  expect(dock.hideBottomBar.value).toBe(false);
  // One pixel is enough to count as another window, which starts the wait afresh.
  window.value = { ...onItsSide, width: 901 };
  expect(dock.hideBottomBar.value).toBe(true);
});
