import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ValueNotifier } from '../core/notifier';
import { PageTiming, type PageTimingSample } from './page_timing';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp({ startedSignedIn = true } = {}) {
  const lifecycle = new ValueNotifier('resumed');
  const batches: (readonly PageTimingSample[])[] = [];
  const clock = { now: 0 };
  const timing = new PageTiming({
    post: async ({ samples }) => void batches.push(samples),
    startedSignedIn,
    lifecycle,
    now: () => clock.now,
    afterFrame: (work) => work(),
  });
  const measure = (page: string, ms: number) => {
    const mark = timing.begin(page);
    clock.now += ms;
    mark?.end();
    mark?.end();
  };
  return { lifecycle, batches, clock, timing, measure };
}

test('plausible samples go out together after a minute, fifty at the most', () => {
  const { batches, measure } = setUp();
  measure('chat.open', 120_001);
  measure('chat.open', 120_000);
  for (let n = 0; n < 60; n++) measure('org.open', n);
  vi.advanceTimersByTime(59_999);
  expect(batches).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(batches).toHaveLength(1);
  expect(batches[0]).toHaveLength(50);
  expect(batches[0]?.[0]).toEqual({ page: 'chat.open', ms: 120_000 });
});

test('the background sends what is there and ends what is running', () => {
  const { lifecycle, batches, timing, measure } = setUp();
  measure('chat.open', 5);
  const running = timing.begin('chat.open');
  lifecycle.value = 'paused';
  expect(timing.begin('chat.open')).toBeUndefined();
  lifecycle.value = 'resumed';
  running?.end();
  vi.advanceTimersByTime(60_000);
  expect(batches).toEqual([[{ page: 'chat.open', ms: 5 }]]);
});

test('a sign-out discards samples unsent', () => {
  const { batches, timing, measure } = setUp();
  measure('chat.open', 5);
  timing.clearOnLogout();
  vi.advanceTimersByTime(60_000);
  expect(batches).toEqual([]);
});

test.each([
  [true, 1],
  [false, 0],
])(
  'a start that was signed in (%s) gives the first screen %i samples',
  (startedSignedIn, count) => {
    const { batches, clock, timing } = setUp({ startedSignedIn });
    clock.now = 800;
    timing.firstScreen();
    timing.firstScreen();
    vi.advanceTimersByTime(60_000);
    expect(batches.flat()).toEqual(Array(count).fill({ page: 'conversations.first', ms: 800 }));
  },
);
