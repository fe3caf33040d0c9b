/*
 * Checks how rows are cut into blocks, how many blocks fill a screen, and which of them are built
 * in each state of the list. Blocks from one cut are fed into the next, and identity tells whether
 * they were kept, since a block made anew would have its rows drawn again.
 */
import { expect, test } from 'vitest';
import { blocksNow, cutIntoBlocks, endBlocksFrom, type RowBlock } from './row_blocks';

const messageKeys = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => `msg-${from + i}`);

/** The blocks that are the same objects as before. */
const kept = (blocks: readonly RowBlock[], before: readonly RowBlock[]) =>
  blocks.filter((block) => before.includes(block)).length;

test('rows that come at the ends of a list leave its blocks as they are', () => {
  const begin = cutIntoBlocks(['top-status', 'sep-50', ...messageKeys(50, 99)], []);
  const keys = begin.flatMap((block) => block.keys);
  expect(keys).toEqual(['sep-50', ...messageKeys(50, 99)]);

  // The time stood above the first message because that was the first.
  const older = cutIntoBlocks(['sep-1', ...messageKeys(1, 99)], begin);
  // Only the first block is made anew: it was sep-50 with messages 50 to 52 and has lost its time.
  // It keeps the id 50, as the next check shows, because a known id starts a block even when the
  // one before it holds just 48 and 49.
  expect(kept(older, begin)).toBe(begin.length - 1);
  expect(older.map(({ id }) => id)).toEqual(expect.arrayContaining(begin.map(({ id }) => id)));

  const newer = cutIntoBlocks(['sep-1', ...messageKeys(1, 100), 'think-a', 'bgw-a'], older);
  // Message 100 joins 97 to 99, which were one short of a full block, so only the last block
  // changes.
  expect(kept(newer, older)).toBeGreaterThanOrEqual(older.length - 1);
  expect(newer.at(-1)?.keys.slice(-2)).toEqual(['think-a', 'bgw-a']);
  expect(Math.max(...newer.map((block) => block.keys.length))).toBeLessThan(14);
});

test('a message and the time above it stay together', () => {
  // Two pairs fill a block of four rows, and the next time starts a new one.
  const keys = messageKeys(1, 40).flatMap((key) => [key.replace('msg', 'sep'), key]);
  for (const block of cutIntoBlocks(keys, [])) {
    expect(block.keys[0]).toMatch('sep-');
    expect(block.keys.at(-1)).toMatch('msg-');
  }
});

test('as few blocks as fill the screen are built at first', () => {
  const blocks = cutIntoBlocks(messageKeys(1, 100), []);
  const rowsFor = (height: number) =>
    blocks.slice(endBlocksFrom(blocks, height, () => 50)).flatMap(({ keys }) => keys).length;
  // Whole blocks are taken: four of them hold 16 rows and fill 800, while three would stop at 600.
  expect(rowsFor(700)).toBeGreaterThanOrEqual(14);
  expect(rowsFor(700)).toBeLessThan(18);
  // All rows together fill just 5000, so the count ends at the first block instead of running past
  // it.
  expect(rowsFor(10_000)).toBe(100);
});

// Of ten blocks, "_": only room is kept; "o": built when it comes near the screen; "X": built at once.
test.each([
  ['all of a short conversation', { screenFrom: 0 }, 'XXXXXXXXXX'],
  ['at first the lower half of the screen', { screenFrom: 4, settled: false }, '_______XXX'],
  ['then what is on screen', { screenFrom: 4 }, '____XXXXXX'],
  ['the rest once the list is moved', { screenFrom: 4, moved: true }, 'ooooXXXXXX'],
  ['a wanted row with its neighbours', { screenFrom: 7, moved: true, wanted: '2' }, 'oXXXoooXXX'],
  ['no row that has gone', { screenFrom: 7, moved: true, wanted: 'gone' }, 'oooooooXXX'],
])('the list builds %s', (_, state, expected) => {
  // Two rows to a block, so half of restRows is the number of blocks left out. With screenFrom 4
  // and not settled, building starts at (4 + 10) >> 1 = 7, which gives seven "_" and three "X".
  const blocks = Array.from({ length: 10 }, (_, i) => ({ id: `${i}`, keys: [`${i}`, `${i}b`] }));
  const usual = { settled: true, moved: false, wanted: undefined };
  const { restRows, shown } = blocksNow(blocks, { ...usual, ...state });
  const built = shown.map(({ needed }) => (needed ? 'X' : 'o')).join('');
  expect('_'.repeat(restRows / 2) + built).toBe(expected);
});
