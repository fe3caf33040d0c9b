/*
 * Runs `ProjectWorkClock` on faked time and checks what its listeners see, at which millisecond,
 * and how many timers that takes. `shownBy` records the changes of a single span for the table of
 * cases; the other tests cover the shared timer, late wakes and device clocks that jump.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ProjectWorkClock, type WorkSpan } from './project_work_clock';

const start = 1_700_000_000_000;
const minute = 60_000;
let clock: ProjectWorkClock;

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  clock = new ProjectWorkClock();
});
afterEach(() => {
  // After this no timer may be left, so a test that leaves one running outside the shared clock
  // fails here.
  clock.dispose();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

/** What is shown from now on, and after how many milliseconds. */
function shownBy(span: WorkSpan): [number, number][] {
  const time = clock.elapsed(span);
  // The first entry is the value before anybody listens; the later ones are changes, with their
  // distance from `start`.
  const shown: [number, number][] = [[0, time.value]];
  time.listen((value) => shown.push([Date.now() - start, value]));
  return shown;
}

// In the limit case 75,000 ms show as 60,000. The clock wakes at 15,500, when the limit of 90,500
// is reached, but the value is still 60,000 and nothing is recorded. 1000 ms later it is 90,500 +
// 1000 = 91,500.
test.each<[string, WorkSpan, number, [number, number][]]>([
  [
    'the first minute runs in seconds',
    { workedAt: start - 58_500 },
    61_500,
    [
      [0, 58_000],
      [500, 59_000],
      [1500, 60_000],
      [61_500, 120_000],
    ],
  ],
  [
    'what begins later stands at 0',
    { workedAt: start + 2000 },
    3000,
    [
      [0, 0],
      [3000, 1000],
    ],
  ],
  [
    'the limit is told to the moment, and what is over in seconds again',
    { workedAt: start - 75_000, limitMs: 90_500 },
    17_500,
    [
      [0, 60_000],
      [16_500, 91_500],
      [17_500, 92_500],
    ],
  ],
  [
    'what was worked before counts',
    { workedAt: start - 10_000, baseMs: 50_000, limitMs: 55_000 },
    0,
    [[0, 60_000]],
  ],
])('%s', async (_, span, ms, expected) => {
  const shown = shownBy(span);
  await vi.advanceTimersByTimeAsync(ms);
  expect(shown).toEqual(expected);
});

test('everybody shares one timer, which ends with the last who looks', async () => {
  const heard = vi.fn();
  const times = [1, 2].map(() => clock.elapsed({ workedAt: start }));
  const stops = times.map((time) => time.listen(heard));
  // This moment comes before the full second the others wait for, so the timer is set anew for it
  // instead of a second one being added.
  stops.push(clock.reached(start + 700).listen(heard));
  expect(vi.getTimerCount()).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(heard.mock.calls).toEqual([
    [true, false],
    [1000, 0],
    [1000, 0],
  ]);
  for (const stop of stops) stop();
  expect(vi.getTimerCount()).toBe(0);
});

test('a time that is due changes, though somebody else begins to look just then', async () => {
  const heard = vi.fn();
  const stops = [clock.reached(start + 700).listen(heard)];
  // The page was busy: the timer is late.
  vi.setSystemTime(start + 701);
  // The newcomer's next change is at 1000, later than the wake already set for 700, so the timer
  // must stay as it is for the overdue moment to be told.
  stops.push(clock.elapsed({ workedAt: start }).listen(() => {}));
  await vi.advanceTimersByTimeAsync(700);
  expect(heard).toHaveBeenCalledWith(true, false);
  for (const stop of stops) stop();
});

test('a clock that is set back stops nothing, and a night asleep is told at once', async () => {
  const time = clock.elapsed({ workedAt: start - 30 * minute });
  const stop = time.listen(() => {});
  // Set back by 10 minutes, the span is 20 minutes long; the timer still fires a minute later and
  // finds 21.
  vi.setSystemTime(start - 10 * minute);
  await vi.advanceTimersByTimeAsync(minute);
  expect(time.value).toBe(21 * minute);
  vi.setSystemTime(start + 600 * minute);
  clock.update();
  expect(time.value).toBe(630 * minute);
  stop();
});

test('a clock that is far behind keeps nobody busy', async () => {
  const look = vi.fn(Date.now);
  const slow = new ProjectWorkClock(look);
  // 31 days are about 2.68 billion ms, more than the 2,147,483,647 that `setTimeout` can hold; a
  // longer delay would fire at once, again and again. The cap of a minute in `#wakeBy` prevents
  // that.
  const stop = slow.elapsed({ workedAt: start + 31 * 24 * 60 * minute }).listen(() => {});
  // Forgets the looks taken while the time was made and first listened to, so that those of the
  // wait alone count.
  look.mockClear();
  await vi.advanceTimersByTimeAsync(minute - 1);
  expect(look).not.toHaveBeenCalled();
  stop();
});
