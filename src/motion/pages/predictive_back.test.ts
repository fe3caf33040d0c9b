/*
 * Sends swipes to a stack by hand and checks how far the top page follows and who handles the
 * back. The fake host hands its callback to `swipe`, and `goBack` stands for the ordinary back.
 * Time passes only through `loop`, so durations can be checked to the millisecond. Each test
 * starts with one page that has come in fully.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { HandLoop } from '../testing/hand_loop';
import { BackHistory } from './back_history';
import { FakeHistory } from './fake_history';
import * as MotionRoutes from './motion_routes';
import { type PageEntry, PageStack } from './page_stack';
import { BackGestures, PredictiveBack } from './predictive_back';

let loop: HandLoop;
let stack: PageStack;
let page: PageEntry;
let blocked: boolean;
let swipe: (method: string, args?: object) => void;
const goBack = vi.fn();

/**
 * The two awaited turns let promise callbacks set off by the motion run before the test looks.
 */
async function go(ms: number): Promise<void> {
  loop.go(ms);
  await Promise.resolve();
  await Promise.resolve();
}

beforeEach(async () => {
  goBack.mockClear();
  blocked = false;
  loop = new HandLoop();
  stack = new PageStack(new BackHistory(new FakeHistory()), loop);
  const host = {
    listen(_: string, onCall: (method: never, args: unknown) => void) {
      swipe = onCall as typeof swipe;
      return () => {};
    },
  };
  // `blocked` is read at each call, so a test can still change it after this. The width of 400
  // turns pixels into a share of the way.
  new BackGestures(host, goBack).add(new PredictiveBack(stack, () => ({ width: 400, blocked })));
  page = stack.open(MotionRoutes.push(() => null)) as PageEntry;
  stack.enter(page);
  await go(350);
});

// From 10 to 110 is 100 of 400, a quarter, which leaves 0.75. A full way stops at 0.001, and
// without an `x` the given progress counts: 1 - 0.3 = 0.7.
test.each([
  ['with the finger', { x: 10, edge: 'left' }, { x: 110 }, 0.75],
  ['from the right edge, to the left', { x: 390, edge: 'right' }, { x: 190 }, 0.5],
  ['not beyond its place', { x: 50, edge: 'left' }, { x: 10 }, 1],
  ['never quite away', { x: 0, edge: 'left' }, { x: 400 }, 0.001],
  ['as the system says, without a finger', { edge: 'left' }, { progress: 0.3 }, 0.7],
])('the page moves %s', (_, start, progress, left) => {
  swipe('start', start);
  swipe('progress', progress);
  expect(page.driver.value).toBeCloseTo(left);
  expect(stack.layers.value[0]?.phase).toBe('moving');
});

test('a committed swipe closes the page in what is left of the way', async () => {
  swipe('start', { x: 0 });
  swipe('progress', { x: 240 });
  swipe('commit');
  // 240 of 400 leaves 0.4. The entry is off the stack at once, while its layer stays for the
  // remaining 120 ms.
  expect([stack.entries.value.length, page.driver.value]).toEqual([0, 0.4]);
  await go(119);
  expect(stack.layers.value).toHaveLength(1);
  await go(1);
  expect(stack.layers.value).toHaveLength(0);
});

test('a key after a swipe is an ordinary back, also when it only tells of its end', () => {
  swipe('start', { x: 0 });
  swipe('commit');
  expect(goBack).not.toHaveBeenCalled();
  // No start came before this one, so it counts as a plain back.
  swipe('commit');
  expect(goBack).toHaveBeenCalledOnce();
});

test('a cancelled swipe brings the page back in 250 ms', async () => {
  swipe('start', { x: 0 });
  swipe('progress', { x: 240 });
  swipe('cancel');
  await go(250);
  expect([page.driver.value, stack.layers.value[0]?.phase]).toEqual([1, 'standing']);
});

test.each([
  ['a key', { fromButton: true }, () => {}],
  ['a page on its way in', {}, () => void stack.push(MotionRoutes.push(() => null))],
  ['a sheet', {}, () => openSheet()],
  ['a page that must not be left', {}, () => void page.guard({ canPop: () => false })],
  ['no page at all', {}, () => stack.popAll()],
  ['muted motion', {}, () => stack.setMotion({ reduced: false, muted: true })],
  ['something over the whole stack', {}, () => (blocked = true)],
])('%s is an ordinary back', (_, start, prepare) => {
  prepare();
  swipe('start', start);
  swipe('progress', { progress: 0.5 });
  // The swipe must not have taken hold of the page: it is either in a motion of its own or fully
  // in place, not held at 0.5.
  expect(page.driver.running || page.driver.value === 1).toBe(true);
  swipe('commit');
  expect(goBack).toHaveBeenCalledOnce();
});

function openSheet(): void {
  const sheet = stack.open(
    MotionRoutes.sheet(() => null, { barrierLabel: '', barrierColor: '' }),
  ) as PageEntry;
  stack.enter(sheet);
  // Moves the loop directly, since `prepare` is not awaited.
  loop.go(400);
}
