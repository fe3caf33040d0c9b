import { expect, test } from 'vitest';
import { cutIntoBlocks, endBlocksFrom, type RowBlock } from './row_blocks';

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
  expect(kept(older, begin)).toBe(begin.length - 1);
  expect(older.map(({ id }) => id)).toEqual(expect.arrayContaining(begin.map(({ id }) => id)));

  const newer = cutIntoBlocks(['sep-1', ...messageKeys(1, 100), 'think-a', 'bgw-a'], older);
  expect(kept(newer, older)).toBeGreaterThanOrEqual(older.length - 1);
  expect(newer.at(-1)?.keys.slice(-2)).toEqual(['think-a', 'bgw-a']);
  expect(Math.max(...newer.map((block) => block.keys.length))).toBeLessThan(14);
});

test('a message and the time above it stay together', () => {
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
  expect(rowsFor(700)).toBeGreaterThanOrEqual(14);
  expect(rowsFor(700)).toBeLessThan(18);
  expect(rowsFor(10_000)).toBe(100);
});
