import { expect, test, vi } from 'vitest';
import { ValueNotifier } from '../core/notifier';
import { AppOrientation } from './app_orientation';

test('a phone stays upright until the last of its holds has ended', () => {
  const screen = { lock: vi.fn(async () => {}), unlock: vi.fn() };
  const orientation = new AppOrientation(screen, new ValueNotifier({ width: 390, height: 844 }));
  const first = orientation.holdPortrait();
  const second = orientation.holdPortrait();
  expect(screen.lock).toHaveBeenCalledOnce();
  first();
  first();
  expect(screen.unlock).not.toHaveBeenCalled();
  second();
  expect(screen.unlock).toHaveBeenCalledOnce();
});

test('a tablet turns as it likes', () => {
  const screen = { lock: vi.fn(async () => {}), unlock: vi.fn() };
  const window = new ValueNotifier({ width: 1024, height: 768 });
  new AppOrientation(screen, window).holdPortrait()();
  expect([screen.lock, screen.unlock].some((call) => call.mock.calls.length > 0)).toBe(false);
});
