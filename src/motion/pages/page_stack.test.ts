import { beforeEach, expect, test, vi } from 'vitest';
import { HandLoop } from '../testing/hand_loop';
import { BackHistory } from './back_history';
import { FakeHistory } from './fake_history';
import * as MotionRoutes from './motion_routes';
import { type PageEntry, PageStack } from './page_stack';

let browser: FakeHistory;
let back: BackHistory;
let loop: HandLoop;
let stack: PageStack;

beforeEach(() => {
  browser = new FakeHistory();
  loop = new HandLoop();
  back = new BackHistory(browser);
  stack = new PageStack(back, loop);
});

const page = () => MotionRoutes.push<string>(() => null);
const sheet = () => MotionRoutes.sheet<string>(() => null, { barrierLabel: '', barrierColor: '' });
const phases = () => stack.layers.value.map((layer) => layer.phase);

/** What ends in a frame is cleared away right after it. */
async function go(ms: number): Promise<void> {
  loop.go(ms);
  await Promise.resolve();
  await Promise.resolve();
}

/** Opens a route and lets it come in, as its view would. */
async function stand<T>(route: ReturnType<typeof MotionRoutes.push<T>>): Promise<PageEntry<T>> {
  const entry = stack.open(route);
  stack.enter(entry as PageEntry);
  await go(400);
  return entry;
}

test('back closes the newest page, whose opener hears that nothing was chosen', async () => {
  const first = await stand(page());
  const second = await stand(page());
  await browser.settle();
  expect(browser.at).toBe(2);

  await browser.back();
  expect(await second.result).toBeUndefined();
  expect(stack.entries.value).toEqual([first]);
  expect(phases()).toEqual(['standing', 'leaving']);
  await go(300);
  await second.gone;
  expect(phases()).toEqual(['standing']);
});

test('a page closed by its own button gives its entry back; forward does not bring it again', async () => {
  const entry = await stand(page());
  await browser.settle();
  entry.pop('chosen');
  expect(await entry.result).toBe('chosen');
  await browser.settle();
  expect(browser.at).toBe(0);

  await browser.forward();
  expect([browser.at, stack.entries.value.length]).toEqual([0, 0]);
});

test('two quick presses close two pages, also in the middle of a movement', async () => {
  await stand(page());
  await stand(page());
  const third = stack.open(page());
  stack.enter(third as PageEntry);
  await browser.settle();
  await go(50);
  const reached = third.driver.value;
  await browser.back(2);
  expect(stack.entries.value).toHaveLength(1);
  expect(third.driver.value).toBe(reached);
  expect(phases()).toEqual(['standing', 'leaving', 'leaving']);
  await go(300);
  expect(phases()).toEqual(['standing']);
});

test('a page opened while the history still moves gets its entry afterwards', async () => {
  const first = await stand(page());
  await browser.settle();
  first.pop();
  await Promise.resolve();
  stack.open(page());
  await browser.settle();
  expect([browser.at, stack.entries.value.length]).toEqual([1, 1]);
  await browser.back();
  expect([browser.at, stack.entries.value.length]).toEqual([0, 0]);
});

test('after a reload the entries of lost pages go, but nobody is led out of the first view', async () => {
  const leave = vi.fn();
  back.hold(leave);
  await stand(page());
  await stand(page());
  await browser.settle();
  const reloaded = new BackHistory(browser);
  await browser.settle();
  expect(browser.at).toBe(3);
  const go = vi.spyOn(browser.history, 'go');
  reloaded.hold(leave);
  reloaded.dropLost();
  await browser.settle();
  expect([browser.at, go.mock.calls]).toEqual([1, [[-2]]]);
});

test('a guard keeps the page, its entry, and is told; the page can still close itself', async () => {
  const entry = await stand(sheet());
  const onRefused = vi.fn();
  entry.guard({ canPop: () => false, onRefused });
  await browser.settle();
  await browser.back();
  expect([browser.at, entry.isTop, onRefused.mock.calls.length]).toEqual([1, true, 1]);
  entry.pop('saved');
  expect(await entry.result).toBe('saved');
});

test('back passes over the pages of a pane that is out of sight', async () => {
  const pane = stack.forPane();
  const first = await stand(page());
  const task = pane.open(page());
  pane.setMotion({ reduced: false, muted: true });
  await browser.settle();
  await browser.back();
  expect(stack.entries.value).not.toContain(first);
  expect([browser.at, task.isTop]).toEqual([1, true]);
  pane.setMotion({ reduced: false, muted: false });
  await browser.back();
  expect([browser.at, task.isTop]).toEqual([0, false]);
});

test('many at once: hidden pages go without a trace, the visible ones play their exit', async () => {
  const root = await stand(page());
  await stand(page());
  await stand(page());
  const top = await stand(sheet());
  await browser.settle();
  stack.popUntil(root as PageEntry);
  expect(phases()).toEqual(['standing', 'leaving', 'leaving']);
  await browser.settle();
  expect(browser.at).toBe(1);
  await go(300);
  await top.gone;
  expect(phases()).toEqual(['standing']);
});

test('a replaced page stays in sight until the new one covers it', async () => {
  const old = await stand(page());
  await browser.settle();
  void stack.replace(page());
  await browser.settle();
  expect(browser.at).toBe(1);
  expect([phases(), old.driver.value]).toEqual([['leaving', 'moving'], 1]);
  const next = stack.entries.value[0] as PageEntry;
  stack.enter(next);
  await go(350);
  expect(phases()).toEqual(['standing']);
});

test('a replaced page leaves with the new one when that is closed on its way in', async () => {
  await stand(page());
  void stack.replace(page());
  const next = stack.entries.value[0] as PageEntry;
  stack.enter(next);
  await go(100);
  next.pop();
  await go(300);
  await go(300);
  expect(stack.layers.value).toEqual([]);
});

test('a history that has lost its entries does not end the back key for good', async () => {
  const first = await stand(page());
  await browser.settle();
  browser.entries.splice(0, 1);
  browser.at = 0;
  vi.spyOn(performance, 'now').mockReturnValueOnce(0).mockReturnValue(1000);
  first.pop();
  await browser.settle();
  await stand(page());
  await browser.settle();
  await browser.back();
  expect(stack.entries.value).toHaveLength(0);
  vi.restoreAllMocks();
});

test('an address that changes while pages are closed holds for what is beneath them', async () => {
  back.setAddress('/home');
  await stand(page());
  await stand(page());
  await browser.settle();
  stack.popAll();
  back.setAddress('/login');
  await browser.settle();
  expect([browser.at, browser.addresses[0]]).toEqual([0, '/login']);
});

test('a part of the app closes what it had opened, with all that lies over it, and nothing else', async () => {
  const other = await stand(page());
  const part = stack.share();
  const own = part.open(sheet());
  const over = stack.open(sheet());
  // Whoever opens something late looks there whether the member has gone on to something else.
  expect(part.entries.value).toEqual([other, own, over]);
  part.popAll();
  expect(stack.entries.value).toEqual([other]);
  part.popAll();
  expect(stack.entries.value).toEqual([other]);

  const alone = part.open({ ...sheet(), actsAlone: true });
  const sends = part.open(sheet());
  sends.guard({ canPop: () => false });
  part.open(sheet()).guard({ canPop: () => false, onRefused: () => {} });
  part.leave();
  expect(stack.entries.value).toEqual([other, alone, sends]);
});
