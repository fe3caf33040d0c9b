/*
 * Pins down which near-tables `apply` rewrites, which texts it returns unchanged and where it lets
 * a table end. Most cases compare whole texts; one passes the result on to `parse`, and the last
 * one limits the running time.
 */
import { describe, expect, test } from 'vitest';
import { processorSeconds } from '../../core/testing/processor_seconds';
import { parse } from './markdown_parser';
import * as MarkdownTableRepair from './markdown_table_repair';

/** Cases are written with "/" for line ends. */
const repair = (text: string) =>
  MarkdownTableRepair.apply(text.replaceAll('/', '\n')).replaceAll('\n', '/');

describe('a table becomes one that the parser reads', () => {
  // Surplus cells that hold text are kept by escaping their bars: with two columns, `|1|2|3|4|`
  // ends with the single cell `2\|3\|4`. A list starting at 2 cannot interrupt a paragraph, so `2.
  // x` needs an empty line before it, which in a quote carries the quote mark.
  test.each([
    ['header short of a cell', '| a | b |/|---|---|---|', '| a | b | |/|---|---|---|'],
    ['header without a last bar', 'a | b/---|---|---', 'a | b| |/---|---|---'],
    ['dashes short of cells', '|a|b|c|d|/|--|--|', '|a|b|c|d|/|--|--|---|---|'],
    ['code in the header', '| `a|b` | c |/|---|---|', '| `a\\|b` | c |/|---|---|'],
    ['full-width bars', '｜a｜b｜/｜--｜--｜/｜1｜2｜', '|a|b|/|--|--|/|1|2|'],
    ['a formula', '|a|b|/|-|-|/|$|x|$|1|', '|a|b|/|-|-|/|$\\|x\\|$|1|'],
    ['code in a row', '|a|b|/|-|-|/|`x|y`|1|', '|a|b|/|-|-|/|`x\\|y`|1|'],
    ['empty cells too many', '|a|b|/|-|-|/|1|2| | |', '|a|b|/|-|-|/|1|2|'],
    ['cells too many', '|a|b|/|-|-|/|1|2|3|4|', '|a|b|/|-|-|/|1|2\\|3\\|4|'],
    ['a bare marker below', '|a|/|-|/|1|/-/x', '|a|/|-|/|1|//-/x'],
    ['a later number below', '|a|/|-|/2. x', '|a|/|-|//2. x'],
    ['in a quote', '> |a|/> |-|/> 2. x', '> |a|/> |-|/>/> 2. x'],
    ['text below a quote', '> |a|/> |-|/x', '> |a|/> |-|//x'],
    ['in a list item', '- x/  |a|b|/  |-|/  |1|2|/y', '- x/  |a|b|/  |-|---|/  |1|2|//y'],
    ['a header like a list item', '- a | b/---|---/1|2|3', '- a | b/---|---/1|2\\|3'],
    ['after a closed fence', '```/|a|b|/|-|/```/|a|b|/|-|', '```/|a|b|/|-|/```/|a|b|/|-|---|'],
  ])('%s', (_, text, expected) => {
    expect(repair(text)).toBe(expected);
  });
});

describe('what needs no repair stays the same text', () => {
  // Short rows such as `|1|` are left to the parser. `- a | b` above three dash cells stays a list
  // item because the counts differ, while above two it counts as a header. Four columns of
  // indentation, measured from the content of a list item, make code.
  test.each([
    'no bar at all',
    'a | b/c | d',
    '|a|b|/|-|-|/|1|/|1|2|',
    '|a|b|/|-|-|/- x/1. y',
    // Only the row of dashes tells that a table is written in full-width bars.
    '｜a｜ | b/---|---',
    '- a | b/---|---|---',
    '```/|a|b|/|-|/```',
    '~~~/```/|a|b|/|-|/~~~',
    '    |a|b|/    |-|',
    '- x//      |a|b|/      |-|',
  ])('%s', (text) => {
    expect(repair(text)).toBe(text);
  });
});

test('code between backticks on one line is no fence', () => {
  expect(repair('```x```/|a|b|/|-|')).toBe('```x```/|a|b|/|-|---|');
});

test('a repaired table is read as one, with what follows it apart', () => {
  // The header has two cells and the dashes three, so the header is padded; the bars in the code
  // and the formula are escaped, and `3.` is set apart to become a list.
  const text = '指标｜值\n--｜--｜--\n延迟｜`a|b`｜$|x|$\n3. 后续';
  const blocks = parse(MarkdownTableRepair.apply(text));
  expect(blocks.map((block) => block.tag)).toEqual(['table', 'ol']);
});

test('hostile texts take time in proportion to their length', () => {
  const parts = ['    |a|b|\n    |-|-|\n', '|a|\n|-|\n', '| $a|', '`a|', '｜', ' - a\n'];
  const seconds = processorSeconds(() => {
    for (const part of parts) {
      // The valid table in front makes the repeated part start out as rows; each text has about
      // 100,000 characters.
      MarkdownTableRepair.apply(`|a|b|\n|-|-|\n${part.repeat(100_000 / part.length)}`);
    }
  });
  expect(seconds).toBeLessThan(20);
});
