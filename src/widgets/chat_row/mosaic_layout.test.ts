/*
 * Checks the cell side and the exact places, in order, for several member counts and tile sizes.
 */
import { expect, test } from 'vitest';
import { mosaicLayout } from './mosaic_layout';

// Five in 48: cells are (40 - 4) / 3 = 12, and the first row of two starts at 4 + (40 - 26) / 2 =
// 11.
test.each([
  [1, 48, 40, '4,4'],
  [2, 48, 19, '4,14.5 25,14.5'],
  [3, 48, 19, '14.5,4 4,25 25,25'],
  [5, 48, 12, '11,11 25,11 4,25 18,25 32,25'],
  [7, 48, 12, '18,4 4,18 18,18 32,18 4,32 18,32 32,32'],
  [12, 48, 12, '4,4 18,4 32,4 4,18 18,18 32,18 4,32 18,32 32,32'],
  [4, 40, 17.25, '2,2 20.75,2 2,20.75 20.75,20.75'],
  [0, 48, 40, ''],
])('%i members in a tile of %i', (count, extent, cell, places) => {
  const layout = mosaicLayout(count, extent);
  expect(layout.cell).toBe(cell);
  expect(layout.places.map(({ left, top }) => `${left},${top}`).join(' ')).toBe(places);
});
