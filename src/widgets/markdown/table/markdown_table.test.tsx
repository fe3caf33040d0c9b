/*
 * Renders tables in a browser and checks what was really laid out: widths, scroll extents,
 * visibility and the element under a point. The helpers look up the first table in the document
 * again at each call, so they follow a rerender. A table is fitted after it has rendered, once the
 * size of its room is reported, so the tests wait with `frames()` or poll before they measure.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { showOverlayApp } from '../../overlays/overlay_test_app';
import { KelvoMarkdownView } from '../kelvo_markdown_view';

const row = (...cells: string[]) => `| ${cells.join(' | ')} |\n`;
/**
 * 27 full-width characters: at 14 pixels each they take 378, and 398 with the padding, so on one
 * line the cell is wider than the default room of 350.
 */
const long = '这一格的文字很长，在窄处要分成几行才放得下，别处则不用';
const wide = `${row('编号', '名称', '一', '二', '三')}${row('---', '---', '---', '---', '---')}`;
const lines = row('1', '甲乙丙', long, 'src/widgets/markdown/table_text.ts', long);

/**
 * The box shrinks to its content but stops growing at `width`, which is thus the room a table has
 * before it must wrap or scroll.
 */
function View({
  text,
  streaming,
  width = 350,
}: {
  text: string;
  streaming?: boolean;
  width?: number;
}) {
  return (
    <div style={{ width: 'fit-content', maxWidth: width }}>
      <KelvoMarkdownView messageId="m" text={text} streaming={streaming} />
    </div>
  );
}

const table = () => document.querySelector('table') as HTMLTableElement;
const scroller = () => table().parentElement as HTMLElement;
const cells = (index: number) => [...(table().rows[index]?.cells ?? [])];
const boxes = (index = 0) => cells(index).map((cell) => cell.getBoundingClientRect());
const widths = () => boxes().map((box) => Math.round(box.width));
/**
 * Resize observers report after the animation frame callbacks of the same frame, so resolving in
 * the callback would be too early. The timeout lets layout and fitting happen first.
 */
const frames = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
const button = () => document.querySelector('[data-testid="table-fullscreen"]');

test('long cells break into lines, and the columns with such cells share the room', async () => {
  const text = row('a', 'b', 'c') + row('---', '---', '---') + row('短', long, `${long}${long}`);
  const screen = await render(<View text={text} width={380} />);
  await frames();
  const [short = 0, ...shares] = widths();
  expect(short).toBeLessThan(40);
  // The third column has twice the text of the second, yet both must end up equally wide.
  expect(Math.abs((shares[0] ?? 0) - (shares[1] ?? 0))).toBeLessThanOrEqual(1);
  // A precision of -1 accepts a difference below 5.
  expect(short + shares.reduce((sum, share) => sum + share, 0)).toBeCloseTo(380, -1);
  expect(scroller().scrollWidth).toBe(380);
  expect(button()?.checkVisibility()).toBe(false);

  // Narrower, one of them would get less than 168: now every cell has one line.
  await screen.rerender(<View text={text} width={350} />);
  await frames();
  expect(scroller().scrollWidth).toBeGreaterThan(1000);
  // A line is 20 high, so a cell with two lines would need at least 40.
  expect(boxes(1)[1]?.height).toBeLessThan(34);
  expect(button()?.checkVisibility()).toBe(true);
  // In the wider room the cells must wrap again, which works only if the single-line state is
  // taken off before the table is measured.
  await screen.rerender(<View text={text} width={380} />);
  await frames();
  expect(scroller().scrollWidth).toBe(380);
});

test('the first columns stay in sight, and take the touches there', async () => {
  await render(<View text={wide + lines} />);
  await frames();
  scroller().scrollLeft = 300;
  const [first, second, third] = boxes(1);
  const left = scroller().getBoundingClientRect().left;
  expect(first?.left).toBeCloseTo(left, 0);
  expect(second?.left).toBeCloseTo(first?.right ?? 0, 0);
  expect(third?.left).toBeLessThan(left);
  // The first column is about 48 wide, two characters and the padding, and the second about 62. A
  // point 60 from the left is therefore in the second, unless a scrolled cell lies on top.
  expect(document.elementFromPoint(left + 60, (first?.top ?? 0) + 10)?.textContent).toBe('甲乙丙');
});

test('a pinned column that is too wide breaks its words where they are joined', async () => {
  const paths = ['src/widgets/markdown/a.ts', 'ok'];
  const text =
    row('文件', '一', '二') +
    row('---', '---', '---') +
    paths.map((path) => row(path, long, long)).join('');
  await render(<View text={text} />);
  await frames();
  // Pinned columns may take 0.4 of the room, and 350 × 0.4 is 140.
  expect(widths()[0]).toBe(140);
  const parts = [...(cells(1)[0]?.querySelectorAll('wbr') ?? [])].map((wbr) =>
    wbr.checkVisibility(),
  );
  // The path splits into `src/`, `widgets/`, `markdown/`, `a.` and `ts`.
  expect(parts.length).toBeGreaterThan(2);
  // The places to break must add no characters to what is selected.
  getSelection()?.selectAllChildren(cells(1)[0] as Element);
  expect(getSelection()?.toString()).toBe(paths[0]);
});

test('with text twice as large in twice the room, a table is the same, twice as large', async () => {
  const screen = await render(<View text={wide + lines} width={350} />);
  await frames();
  const before = widths();
  const { pinned, held } = (document.querySelector('[data-pinned]') as HTMLElement).dataset;
  await screen.rerender(
    <div style={{ '--text-scale': 2 } as React.CSSProperties}>
      <style>{'table { font-size: 28px !important; line-height: 40px !important }'}</style>
      <View text={wide + lines} width={700} />
    </div>,
  );
  await frames();
  const after = widths();
  before.forEach((width, column) => {
    // Both widths are rounded: doubling the first makes its error up to 1, and the second adds up
    // to 0.5.
    expect(Math.abs((after[column] ?? 0) - 2 * width)).toBeLessThanOrEqual(2);
  });
  // Looked up again, because the new parent element makes React mount the view anew. `held` is
  // compared only if the first layout had such a column.
  const { dataset } = document.querySelector('[data-pinned]') as HTMLElement;
  expect(dataset).toMatchObject({ pinned, ...(held && { held }) });
});

test('a growing table that has scrolled goes on so until it is finished', async () => {
  const fits = row('a', 'b') + row('---', '---') + row('1', long);
  const screen = await render(<View text={`${wide}${lines}`} streaming />);
  await frames();
  expect(scroller().scrollWidth).toBeGreaterThan(350);
  const place = button();
  expect(place).toBeNull();
  // With its long cell wrapped this table would fit into 350, but it streams on in a width where
  // it has already scrolled.
  await screen.rerender(<View text={fits} streaming />);
  await frames();
  expect(scroller().scrollWidth).toBeGreaterThan(350);
  await screen.rerender(<View text={fits} />);
  await frames();
  expect(scroller().scrollWidth).toBe(350);
});

test('what is far from the screen is not measured', async () => {
  const measure = vi.spyOn(window, 'getComputedStyle');
  // The browser skips the layout of such content while it is far away, so no size is reported for
  // the ruler in it.
  const far = { contentVisibility: 'auto', containIntrinsicSize: 'auto 300px' } as const;
  await render(
    <div>
      <div style={{ height: 9000 }} />
      <div style={far}>
        <View text={wide + lines} />
      </div>
    </div>,
  );
  await frames();
  await frames();
  // Other code may ask for styles too, so just the calls for elements of this table count.
  const measured = () => measure.mock.calls.filter(([element]) => table().contains(element)).length;
  expect(measured()).toBe(0);
  table().scrollIntoView();
  await vi.waitFor(() => expect(measured()).toBeGreaterThan(0));
  expect(scroller().scrollWidth).toBeGreaterThan(350);
  measure.mockRestore();
});

test('opened in full, the table begins with the same column under its header, and gives the focus back', async () => {
  const months = Array.from({ length: 12 }, (_, month) => `${month + 1} 月的数字`);
  const rows = Array.from({ length: 60 }, (_, index) => row(`第 ${index} 行`, ...months));
  const text = row('名称', ...months) + row('---', ...months.map(() => '---')) + rows.join('');
  const { screen } = await showOverlayApp(
    <div style={{ height: '100%', overflow: 'auto' }}>
      <View text={text} />
    </div>,
  );
  await frames();
  // Leaves the last 10 pixels of the first column over the fifth. A column that is partly covered
  // still counts as the one to begin with.
  scroller().scrollLeft = (boxes()[4]?.left ?? 0) - (boxes()[0]?.right ?? 0) + 10;
  await screen.getByRole('button', { name: '全屏查看表格' }).click();

  const page = screen.getByRole('region', { name: '表格，13 列 60 行' });
  await expect.element(page.getByText('第 1 行')).toBeVisible();
  const full = page.getByTestId('table-fs-horizontal').element();
  const headers = () =>
    [...full.querySelectorAll('th')].map((header) => header.getBoundingClientRect());
  await vi.waitFor(() => expect(full.scrollLeft).toBeGreaterThan(0));
  expect(headers()[4]?.left).toBeCloseTo(headers()[0]?.right ?? 0, 0);
  // Scrolled down, the header cells must stay at the top edge of the scroller.
  full.scrollTop = 500;
  expect(headers()[4]?.top).toBeCloseTo(full.getBoundingClientRect().top, 0);

  await page.getByRole('button', { name: '关闭' }).click();
  await expect.element(page).not.toBeInTheDocument();
  expect(document.activeElement).toBe(button());
});
