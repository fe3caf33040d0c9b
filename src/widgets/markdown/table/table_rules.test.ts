/*
 * Checks the rules behind table layout on plain numbers and parsed text, without a page. Tables
 * for the text rules go through the real parser by way of `tableOf`; pinning, page widths and
 * scroll geometry get hand-written measures instead.
 */
import { expect, test } from 'vitest';
import { parse } from '../markdown_parser';
import { markup } from '../test_markup';
import { withBreakableWords } from './breakable_words';
import * as PageColumns from './page_columns';
import * as PinPlan from './pin_plan';
import * as TableGeometry from './table_geometry';
import { firstColumnKind, unitsOf, wrapColumns } from './table_text';

const tableOf = (...rows: string[][]) => {
  const [head = [], ...body] = rows.map((row) => `| ${row.join(' | ')} |`);
  // The first row becomes the header, and the delimiter line gets one `---|` for each of its
  // cells, so the columns match.
  const [table] = parse([head, `|${rows[0]?.map(() => '---|').join('')}`, ...body].join('\n'));
  if (!table) throw new Error('no table');
  return table;
};

test('long cells and pictures may break into lines', () => {
  // 1 + 1 for the letters and 2 each for the character, the full-width comma and the emoji.
  expect(unitsOf('ab中，🙂')).toBe(8);
  const cells = [
    '中'.repeat(8),
    '中'.repeat(9),
    'a'.repeat(16),
    'a'.repeat(17),
    '![a](https://a.com/a)',
  ];
  // The limit itself still counts as one line: 8 Chinese characters or 16 letters make 16 units, 9
  // or 17 go beyond it. The picture wraps whatever its length.
  expect(wrapColumns(tableOf(cells))).toEqual([false, true, false, true, true]);
  expect(wrapColumns(tableOf(['a', 'b'], ['c', '**长**'.repeat(9)]))).toEqual([false, true]);
});

// Content needs at least four rows, so `1, 2, 3` fails although all are numbers. Groups need three
// rows per run on average: A A A B B B has 2 runs in 6 rows and passes, A A B B C C has 3 and
// fails. Headers are compared in lower case.
test.each([
  ['序号', ['1', '2', '3', '4', '5'], true, true],
  ['版本', ['v12', 'v13', 'v14', 'v15b'], true, false],
  ['模块', ['A', 'A', 'A', 'B', 'B', 'B'], true, false],
  ['模块', ['A', 'A', 'B', 'B', 'C', 'C'], false, false],
  ['Group', ['甲', '乙'], false, true],
  ['模块', ['1', '2', '3'], false, false],
])('what a first column %s of %j is', (header, column, byContent, byHeader) => {
  const rows = column.map((text) => [text, 'b', 'c']);
  expect(firstColumnKind(tableOf([header, 'b', 'c'], ...rows))).toEqual({ byContent, byHeader });
  // Without its first cell each row has two columns, too few for the first to count as a lead-in,
  // even under a known header.
  const narrow = rows.map((row) => row.slice(1));
  expect(firstColumnKind(tableOf([header, 'b'], ...narrow)).byHeader).toBe(false);
});

const held = (column: number, width: number) => ({ column, width });

// `lines` is the answer to every question the plan asks. The second and third case differ in it
// alone: at 3 lines the second column is held at 100 and 40 + 100 = 140 is pinned, at 4 only the
// first column stays.
test.each([
  ['both fit', 350, [40, 80, 400], true, 1, { count: 2, width: 120 }],
  ['the second breaks', 350, [40, 200, 300], true, 3, { count: 2, width: 140, held: held(1, 100) }],
  ['the second is too long', 350, [40, 200, 300], true, 4, { count: 1, width: 40 }],
  ['the second is far too long', 350, [40, 900, 300], true, 1, { count: 1, width: 40 }],
  ['the first breaks', 300, [200, 200], false, 2, { count: 1, width: 120, held: held(0, 120) }],
  ['held, all would fit', 350, [200, 200], false, 2, PinPlan.none],
  ['held, all but the first would fit', 400, [100, 240, 230], true, 3, { count: 1, width: 100 }],
  ['too little is left to scroll', 240, [100, 300], false, 1, PinPlan.none],
  ['one column', 240, [500], true, 1, PinPlan.none],
] as const)('pinned columns: %s', (_, maxWidth, widths, pinTwo, lines, plan) => {
  const asking = PinPlan.decide({ widths, pinTwo, maxWidth });
  // The first `next` only runs to the first question, so it takes no answer. `TableSheet.pinPlan`
  // drives the same generator with measured line counts.
  let next = asking.next();
  while (!next.done) next = asking.next(lines);
  expect(next.value).toEqual(plan);
});

test('on a page of its own, a table fits with as few lines as possible', () => {
  const short = { natural: 100, wraps: false, unbroken: 0 };
  const long = { natural: 1000, wraps: true, unbroken: 0 };
  // The short column keeps its 100, which leaves 800 of the 900 for the long one.
  const wide = PageColumns.choose([short, long], 900);
  expect(wide).toEqual({ widths: [100, 800], fits: true });
  // 3 lines are the fewest that keep it within 364, and 5 the fewest that leave room for the other.
  const narrow = PageColumns.choose([short, long, short], 440);
  expect(narrow).toEqual({ widths: [100, 240, 100], fits: true });
  // Two columns of 364 and one of 100 make 828, far over 330, so the result is marked as not
  // fitting.
  expect(PageColumns.choose([short, long, long], 330)).toEqual({
    widths: [100, 364, 364],
    fits: false,
  });
  // What is left goes to the longer texts, and none gets more than it needs.
  const { widths } = PageColumns.choose(
    [
      { ...long, natural: 400 },
      { ...long, natural: 120 },
    ],
    500,
  );
  expect(widths.map(Math.round)).toEqual([380, 120]);
});

test('a cell in the corner is found and shown again', () => {
  const geometry = {
    columnEdges: [0, 50, 150, 350, 400],
    rowEdges: [0, 32, 64, 164],
    pinnedColumns: 1,
    pinnedWidth: 50,
  };
  // The pinned 50 cover the left edge, so a scroll of 99 shows the table from 149 on. That is one
  // short of the edge at 150, and column 2 is expected already.
  const corners = [
    [0, 0],
    [99, 10],
    [101, 20],
    [210, 60],
  ].map(([left = 0, top = 0]) => TableGeometry.topLeft(geometry, { left, top }));
  expect(corners).toEqual([
    { column: 1, row: 0 },
    { column: 2, row: 1 },
    { column: 2, row: 2 },
    { column: 3, row: 2 },
  ]);
  const from = { left: 7, top: 7 };
  // Pinned width and header height come off the edges: 150 - 50 = 100 and 64 - 32 = 32. Column 1
  // and row 0, below, leave `from` as it was.
  expect(TableGeometry.offsetOf(geometry, { column: 2, row: 2 }, from)).toEqual({
    left: 100,
    top: 32,
  });
  expect(TableGeometry.offsetOf(geometry, { column: 1, row: 0 }, from)).toEqual(from);
  // Column 2 begins at a scroll of 100, and 99.6 is near enough to count as there. 900 lies beyond
  // the table and gives the last column.
  const anchors = [0, 99.6, 120, 900].map((left) => TableGeometry.anchorColumn(geometry, left));
  expect(anchors).toEqual([1, 2, 2, 3]);
});

test('only long words of several parts can be taken apart', () => {
  const text = 'see src/widgets/table_text.ts, 2.4-beta ends- here, 中文src/a.b/c_d';
  // `2.4-beta` has several parts but is short, so it stays plain. The code element shows that
  // nested text is treated too.
  const shown = markup(
    withBreakableWords([text, { tag: 'code', attributes: {}, children: ['a.b.c.d.e'] }]),
  );
  expect(shown).toBe(
    'see <word>src/widgets/table_text.ts,</word> 2.4-beta ends- here, <word>中文src/a.b/c_d</word>' +
      '<code><word>a.b.c.d.e</word></code>',
  );
});
