/*
 * Exercises `ShareOffers` against fakes of the inbox, sender, stack and toast that write what they
 * are told into one `calls` list, so a test can check what happened and in which order. Opened
 * sheets are recorded with their live batch and a `close` that settles the promise given out by
 * `choose`. Fake timers let the wait before a second offer be stepped to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ValueListenable, ValueNotifier } from '../../core/notifier';
import type { ShareBatch } from '../../data/share_in/share_batch';
import { ShareOffers } from './share_offers';

beforeEach(() => {
  vi.useFakeTimers();
  // `ShareOffers` reads `document.activeElement` and tests it against `HTMLElement` before it
  // asks, which would throw without these two where there is no DOM.
  vi.stubGlobal('document', {});
  vi.stubGlobal('HTMLElement', class {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

interface Entry {
  readonly route: { readonly barrier?: { readonly label: string } };
  pop(): void;
}

const first: ShareBatch = { dir: 'first', createdAt: 1, items: [] };
const second: ShareBatch = { dir: 'second', createdAt: 2, items: [] };

function setUp() {
  const pending = new ValueNotifier<ShareBatch | undefined>(first);
  const entries = new ValueNotifier<readonly Entry[]>([]);
  const calls: string[] = [];
  const sheets: { batch: ValueListenable<ShareBatch>; close(answer?: string): Promise<void> }[] =
    [];
  const offers = new ShareOffers({
    inbox: { pending, release: async ({ dir }) => void calls.push(`release ${dir}`) },
    sender: {
      send: async ({ dir }, channelId) => void calls.push(`send ${dir} to ${channelId}`),
      sweepOutbox: async () => true,
    },
    stack: { entries },
    toast: { show: (_, text) => calls.push(text) },
    choose: (batch) =>
      new Promise((resolve) => {
        const close = async (answer?: string) => {
          resolve(answer);
          // Moves the clock by nothing, but lets the promises behind `choose` run, so that the
          // effects of the answer are there when `close` resolves.
          await vi.advanceTimersByTimeAsync(0);
        };
        sheets.push({ batch, close });
      }),
    land: (channelId) => calls.push(`land ${channelId}`),
  });
  const open = (label?: string) => {
    const entry: Entry = {
      route: { barrier: label === undefined ? undefined : { label } },
      pop: () => {
        entries.value = entries.value.filter((other) => other !== entry);
      },
    };
    entries.value = [...entries.value, entry];
    return entry;
  };
  return { offers, sheets, calls, open, entries };
}

test('a newer share takes the place of the one in the open sheet, and is the one that is sent', async () => {
  const { offers, sheets, calls } = setUp();
  // The first call opens the sheet, the second has the same `dir` and changes nothing, and the
  // third swaps the batch in the open sheet.
  offers.offer(first);
  offers.offer(first);
  offers.offer(second);
  expect(sheets).toHaveLength(1);
  expect(sheets[0]?.batch.value).toBe(second);
  await sheets[0]?.close('c1');
  expect(calls).toEqual(['已换成刚分享的内容', 'land c1', 'send second to c1']);
});

test('the member can decide against it', async () => {
  const { offers, sheets, calls } = setUp();
  offers.offer(first);
  // An empty string releases the batch, whereas `undefined`, as in the next test, keeps it
  // waiting.
  await sheets[0]?.close('');
  expect(calls).toEqual(['release first']);
});

test('a sheet that was pushed away comes back once nothing lies over the app', async () => {
  const { offers, sheets, calls, open } = setUp();
  offers.offer(first);
  const page = open();
  await sheets[0]?.close();
  expect(calls).toEqual(['分享的内容还在，返回后接着发']);
  // Such as when the lock has come and gone meanwhile.
  offers.offer(first);
  // No timer runs while the page is open, and the repeated offer was dropped because its `dir` is
  // the waiting one.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sheets).toHaveLength(1);
  page.pop();
  await vi.advanceTimersByTimeAsync(399);
  expect(sheets).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(sheets).toHaveLength(2);
});

test('an open menu gives way, a page stays', () => {
  const { offers, open, entries } = setUp();
  const page = open();
  // Both menus are popped from the top down, until the page, which has no barrier label, ends the
  // loop.
  open('popover');
  open('关闭菜单');
  offers.offer(first);
  expect(entries.value).toEqual([page]);
});

test('what an earlier run did not finish is reported', async () => {
  const { offers, calls } = setUp();
  await offers.reportUnfinished();
  expect(calls).toEqual(['上次分享有内容没发完，请重新分享']);
});
