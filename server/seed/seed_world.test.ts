/*
 * Checks the seeded world as a whole rather than its single steps. Each test builds fresh worlds
 * with the clock standing still, then compares two of them, looks through the talk for leftover
 * slots, or adds up where the time of the tasks went.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Random } from '../core/random';
import { timeLedgerOf } from '../projects/time_ledger';
import { World } from '../world/world';
import { seedWorld } from './seed_world';
import { TalkDeck } from './talk';

// Seeds count back from Date.now(), so two worlds are equal only if the clock does not move
// between them. Only Date is faked; real timers keep running.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: 1_760_000_000_000 }));
afterEach(() => void vi.useRealTimers());

function seeded(): World {
  const world = new World(() => {});
  seedWorld(world);
  return world;
}

const historyOf = (world: World) =>
  [...world.channels.values()].map(({ id, members, messages }) => ({
    id,
    members: [...members],
    messages,
  }));

it('tells the same story at every start, with messages of every kind in order', () => {
  const world = seeded();
  expect(historyOf(seeded())).toEqual(historyOf(world));
  expect([...seeded().tasks.values()]).toEqual([...world.tasks.values()]);

  const group = world.channels.get('ch_product')?.messages ?? [];
  const kinds = ['text', 'image', 'file', 'system', 'projectTaskCard', 'missionCard'];
  // Compared as whole lists: a missing kind fails, and so does an additional one.
  expect([...new Set(group.map((message) => message.msgType))].sort()).toEqual(kinds.sort());
  expect(group.every(({ ts }, index) => ts >= (group[index - 1]?.ts ?? 0))).toBe(true);
  expect(group.at(-1)?.ts).toBeLessThanOrEqual(Date.now());
});

it('has words for every line that people may say', () => {
  const deck = new TalkDeck(new Random('all'), ['work', 'engineering', 'mixed', 'life', 'family']);
  // The deck deals all its threads before repeating, so 150 draws reach every line as long as it
  // holds no more than 150 threads.
  const lines = Array.from({ length: 150 }, () => deck.next()).flat();
  expect(lines.filter(({ text }) => !text || /\{\p{Script=Han}/u.test(text))).toEqual([]);
});

it('knows where the whole time of each task went', () => {
  const unknown = [...seeded().tasks.values()].filter((task) => {
    const { rows, totalMs } = timeLedgerOf(task, Date.now());
    const told = Object.values(rows).reduce((total, ms) => total + ms, 0);
    // The rows may miss the total by up to two minutes.
    return Math.abs(totalMs - told) > 2 * 60_000;
  });
  expect(unknown.map(({ title }) => title)).toEqual([]);
});
