/*
 * Drives the watch with a link set by hand and a fake clock, and checks the millisecond at which
 * its phase changes. A loss must last 1000 ms to show, and the banner starts to leave 300 ms after
 * the link is back. No component is mounted here, so the tests call `gone()` themselves.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import type { WsConnectionState } from '../../data/link/kelvo_ws_client';
import { ConnectionWatch } from './connection_watch';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function watch(state: WsConnectionState = 'connected') {
  const link = new ValueNotifier<WsConnectionState>(state);
  const banner = new ConnectionWatch();
  banner.follow(link);
  return { link, banner };
}

test('a short loss is not told', () => {
  const { link, banner } = watch();
  const told = vi.fn();
  banner.listen(told);
  link.value = 'disconnected';
  vi.advanceTimersByTime(800);
  link.value = 'connected';
  vi.advanceTimersByTime(5000);
  expect(told).not.toHaveBeenCalled();
});

test('a long loss is told after a second, until shortly after the link is back', () => {
  const { link, banner } = watch();
  link.value = 'disconnected';
  vi.advanceTimersByTime(600);
  link.value = 'connecting';
  // 600 + 399 = 999 ms since the loss: `connecting` did not start the wait anew.
  vi.advanceTimersByTime(399);
  expect(banner.value).toBe('hidden');
  vi.advanceTimersByTime(1);
  expect(banner.value).toBe('shown');
  link.value = 'connected';
  vi.advanceTimersByTime(299);
  expect(banner.value).toBe('shown');
  vi.advanceTimersByTime(1);
  expect(banner.value).toBe('leaving');
  banner.gone();
  expect(banner.value).toBe('hidden');
});

test('a loss while the banner is about to go, or going, keeps it', () => {
  const { link, banner } = watch('connecting');
  vi.advanceTimersByTime(1000);
  link.value = 'connected';
  vi.advanceTimersByTime(200);
  link.value = 'disconnected';
  vi.advanceTimersByTime(1000);
  expect(banner.value).toBe('shown');
  link.value = 'connected';
  vi.advanceTimersByTime(300);
  expect(banner.value).toBe('leaving');
  link.value = 'disconnected';
  expect(banner.value).toBe('shown');
  // A late `gone()` counts only while leaving, so it must not hide a banner that is shown again.
  banner.gone();
  expect(banner.value).toBe('shown');
});
