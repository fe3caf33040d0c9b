/*
 * Fixes what happens to a table at the end of a growing text: a header without a usable row of
 * dashes is held back, and a link begun in a row is closed.
 */
import { expect, test } from 'vitest';
import * as StreamingTableTail from './streaming_table_tail';

test.each([
  ['a lone header', 'text\n| a | b |', 'text\n'],
  ['with its line end', 'text\n| a | b |\n', 'text\n'],
  ['dashes begun', 'text\n| a | b |\n|--', 'text\n'],
  ['nothing else', '| a', ''],
  ['in a quote', 'x\n\n> | a |\n> |', 'x\n\n'],
  ['an open link in a row', '|a|b|\n|-|-|\n| [x](http', '|a|b|\n|-|-|\n| [x](http)'],
])('holds back or closes: %s', (_, text, expected) => {
  expect(StreamingTableTail.apply(text)).toBe(expected);
});

// One begun cell of dashes after a full one is enough to show the table, and an open picture,
// unlike a link, is not closed.
test.each([
  ['', ''],
  ['no table', 'a | b'],
  ['a table', 'text\n| a | b |\n|---|---|\n'],
  ['a table without its line end', '| a | b |\n|--|-'],
  ['uneven dashes that the repair mends', '| a | b |\n|--|\n'],
  ['a row begun', '|a|b|\n|-|-|\n| x'],
  ['an open picture', '|a|b|\n|-|-|\n| ![x](http'],
  ['a link in code', '|a|b|\n|-|-|\n| `[x](http'],
  ['code', '```\n| a | b |'],
])('leaves as it is: %s', (_, text) => {
  expect(StreamingTableTail.apply(text)).toBe(text);
});
