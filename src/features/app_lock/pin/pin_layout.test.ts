/*
 * Holds the arrangements of the PIN panel to the sizes at which one gives way to the next. Many
 * rows sit right on such an edge, so changing a gap or a row height in the layouts is likely to
 * move a result here.
 */
import { expect, test } from 'vitest';
import * as PinLayout from './pin_layout';

// T0 needs 80 for the mark, 150 for texts and gaps, 368 for four rows, 20 and 44: exactly 662. At
// 470, T3 would need 518, while T4 does without the mark and needs 466.
test.each([
  ['phone', true, 390, 662, 'T0', true],
  ['phone', true, 390, 600, 'T2', true],
  ['phone', false, 390, 600, 'T0', true],
  ['phone', true, 320, 470, 'T4', false],
  ['phone', true, 284, 800, 'T0', true],
  ['phone', true, 283, 800, 'T7', false],
  ['phone', true, 844, 380, 'T6', true],
  ['phone', true, 844, 205, 'T7', false],
  ['phone', true, 844, 250, 'T6', true],
  ['pad', true, 1024, 702, 'P0', true],
  ['pad', true, 604, 500, 'T6', true],
  ['pad', true, 600, 500, 'T4', false],
  ['pad', false, 600, 500, 'T3', true],
] as const)('%s, mark %s, %i × %i: %s', (formFactor, showMark, width, height, id, hasMark) => {
  const layout = PinLayout.resolve({
    formFactor,
    showMark,
    width,
    height,
    textScale: 1,
  });
  expect(layout.id).toBe(id);
  expect(layout.hasMark).toBe(hasMark);
});

test.each([
  // The mark takes 56 and a gap of 24 at the usual size, 40 and 16 from 1.3 on.
  [1.29, 662 + 0.29 * 65, 'T0', 56],
  [1.3, 662 + 0.3 * 65 - 24, 'T0', 40],
  [1.3, 662 + 0.3 * 65 - 25, 'T1', 40],
  [2, 518 + 65, 'T3', 40],
  // In the sheet of a phone 320 × 568.
  [2, 462, 'T8', 56],
])('text %f times as large in a height of %f: %s, mark %i', (textScale, height, id, markSize) => {
  const room = { formFactor: 'phone', showMark: true, width: 390, height } as const;
  // At twice the text size T5 needs 467 and misses 462, T8 needs 435. Its markSize stays 56
  // because a layout without a mark is not adjusted.
  expect(PinLayout.resolve({ ...room, textScale })).toMatchObject({ id, markSize });
});
