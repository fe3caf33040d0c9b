/*
 * Checks three small rules of the search without rendering anything: the tile of a file, the mark
 * in the text of a search within a chat, and the days and months that the calendar offers.
 */
import { expect, test } from 'vitest';
import * as CalendarMonth from './filters/calendar_month';
import { mended, scopeMark } from './model/scope_mark';
import { tileOf } from './results/file_kind';

// `numbers` shows that the label is cut to three letters while the colour is looked up by the
// whole ending. Of two endings the last one counts, and a name without a dot gets the fallbacks.
test.each([
  ['report.numbers', 'NUM', '#1f8f4e'],
  ['archive.tar.gz', 'GZ', '#8e8e93'],
  ['README', 'FILE', '#2f6fe0'],
])('the tile of %s says %s', (name, label, color) => {
  expect(tileOf(name)).toEqual({ label, color });
});

// Undefined means that the text is fine as it is. Otherwise the mark is back in front and the
// caret has moved along with the text.
test.each([
  [`${scopeMark}周报`, 2, undefined],
  // Typed over a selection of everything.
  ['周', 1, { text: `${scopeMark}周`, caret: 2 }],
  // Typed before the mark.
  [`周${scopeMark}报`, 1, { text: `${scopeMark}周报`, caret: 2 }],
])('the text %j of a search in a chat is put right', (text, caret, expected) => {
  expect(mended(text, caret)).toEqual(expected);
});

test('the calendar offers the days from 2020 until today', () => {
  const today = new Date(2026, 2, 7);
  // Step 0 is the month of `today` and -1 the one before.
  const [march, february] = [0, -1].map((step) => CalendarMonth.monthOf(today, step));
  expect(CalendarMonth.daysOf(february as Date)).toHaveLength(28);
  const open = CalendarMonth.daysOf(march as Date).filter((day) =>
    CalendarMonth.isOpen(day, today),
  );
  expect(open.map((day) => day.getDate())).toEqual([1, 2, 3, 4, 5, 6, 7]);
  expect(CalendarMonth.isOpenMonth(CalendarMonth.monthOf(today, 1), today)).toBe(false);
  expect(CalendarMonth.isOpenMonth(new Date(2019, 11, 1), today)).toBe(false);
  // 1 March 2026 is a Sunday, so Sunday is 7 and not the 0 of `getDay`.
  expect(CalendarMonth.weekdayOf(new Date(2026, 2, 1))).toBe(7);
  // From December of another year, to where this one has got.
  expect(CalendarMonth.inYear(new Date(2024, 11, 1), 2026, today)).toEqual(march);
});
