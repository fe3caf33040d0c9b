import { ListColumns } from './list_columns';
import { OpenFence } from './open_fence';
import * as TableRow from './table_row';

/**
 * Rewrites tables that agents write almost right, so that the parser sees each as one table: uneven cell
 * counts, full-width bars, bars in code and formulas, a list right below. Returns the same text if nothing
 * needs it.
 */
export function apply(text: string): string {
  if (!/[|｜]/.test(text)) return text;
  const repair = new Repair(text.split('\n'));
  const repaired = repair.run();
  return repaired === text ? text : repaired;
}

const containerPrefix = /^(?:[ \t]*>)*[ \t]*/;
const delimiterRow =
  /^(?=[^\n]*\|)(?!-[ \t])\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$/;
const wideDelimiterRow = /^(?=[^\n]*｜)(?=[^\n]*-)[｜|:\- \t]+$/;
const listStart = /^(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/;
/** Headings, list items, fences and rules. */
const blockStart =
  /^(?:#{1,6}(?:[ \t]|$)|[-*+](?:[ \t]|$)|\d{1,9}[.)](?:[ \t]|$)|`{3,}|~{3,}|(?:[-*_][ \t]*){3,}$)/;
const listItem = /^(?:(\d{1,9})[.)]|[*+-])(?:[ \t]+(.*))?$/;

/** A line without its quote marks and indentation. */
interface Line {
  readonly prefix: string;
  readonly body: string;
  /** How many quotes the line stands in. */
  readonly depth: number;
  readonly indent: number;
}

interface Table {
  readonly header: Line;
  readonly columns: number;
  /** Written with full-width bars. */
  readonly wide: boolean;
  /** Where the content of the list item begins that the table stands in, or 0. */
  readonly container: number;
}

class Repair {
  readonly #lines: string[];
  readonly #listColumns: ListColumns;
  /** Lines to write before others, by their index. */
  readonly #inserts = new Map<number, string>();

  constructor(lines: string[]) {
    this.#lines = lines;
    this.#listColumns = new ListColumns(lines);
  }

  run(): string {
    const fence = new OpenFence();
    for (let index = 0; index < this.#lines.length; index++) {
      if (fence.read(this.#lines[index] ?? '')) continue;
      const table = this.#mendHead(index);
      if (table) index = this.#mendRows(index + 2, table);
    }
    return this.#lines
      .flatMap((line, index) => {
        const insert = this.#inserts.get(index);
        return insert === undefined ? line : [insert, line];
      })
      .join('\n');
  }

  /** Gives the header and the row of dashes below it the same number of cells. */
  #mendHead(index: number): Table | undefined {
    const [first, second] = [this.#lines[index], this.#lines[index + 1]];
    if (first === undefined || second === undefined || !/[|｜]/.test(first)) return undefined;
    const header = read(first);
    const dashes = read(second);
    if (header.depth !== dashes.depth) return undefined;
    const wide = wideDelimiterRow.test(dashes.body);
    const dashRow = wide ? narrow(dashes.body) : dashes.body;
    if (!delimiterRow.test(dashRow)) return undefined;

    const container = this.#listColumns.enclosing(index, header.indent);
    if (header.indent - container >= 4) return undefined;
    if (dashes.indent - this.#listColumns.enclosing(index + 1, dashes.indent) >= 4)
      return undefined;

    let headRow = TableRow.escapeMathBars(wide ? narrow(header.body) : header.body);
    if (!headRow.includes('|')) return undefined;
    const count = TableRow.cellCount(dashRow);
    if (listStart.test(headRow) && (wide || TableRow.cellCount(headRow) !== count))
      return undefined;
    if (count < TableRow.cellCount(headRow)) headRow = TableRow.escapeCodeBars(headRow, count);
    const headCount = TableRow.cellCount(headRow);
    const columns = Math.max(count, headCount);
    this.#lines[index] = header.prefix + TableRow.padCells(headRow, columns - headCount, ' ');
    this.#lines[index + 1] = dashes.prefix + TableRow.padCells(dashRow, columns - count, '---');
    return { header, columns, wide, container };
  }

  /** Returns the index of the table's last line. */
  #mendRows(start: number, table: Table): number {
    let index = start;
    for (; index < this.#lines.length; index++) {
      const row = read(this.#lines[index] ?? '');
      const end = endOf(table, row);
      if (end === 'apart') {
        const quotes = row.prefix.slice(0, row.prefix.lastIndexOf('>') + 1);
        this.#inserts.set(index, quotes);
      }
      if (end) break;
      this.#lines[index] = row.prefix + mendRow(row.body, table);
    }
    return index - 1;
  }
}

/** Whether the table ends before this line, and whether the line must be set apart to make it so. */
function endOf({ header, container }: Table, row: Line): 'plain' | 'apart' | undefined {
  if (row.body.trim() === '' || row.depth > header.depth) return 'plain';
  if (blockStart.test(row.body)) {
    const item = listItem.exec(row.body);
    if (!item) return 'plain';
    const [, number, content] = item;
    const endsByItself = content && (number === undefined || number === '1' || container !== 0);
    return endsByItself ? 'plain' : 'apart';
  }
  if (row.depth < header.depth) return 'apart';
  if (row.indent >= header.indent && row.indent < 4) return undefined;
  if (row.indent < container || row.indent >= container + 4) return 'apart';
  return row.indent < header.indent ? 'plain' : undefined;
}

function mendRow(body: string, { columns, wide }: Table): string {
  let row = TableRow.escapeMathBars(wide ? narrow(body) : body);
  if (TableRow.cellCount(row) > columns) row = TableRow.dropEmptyCells(row, columns);
  if (TableRow.cellCount(row) > columns) {
    row = TableRow.mergeExtraCells(TableRow.escapeCodeBars(row, columns), columns);
  }
  return row;
}

function read(line: string): Line {
  const [prefix = ''] = containerPrefix.exec(line) ?? [];
  const quotes = prefix.split('>');
  let indent = 0;
  for (const character of quotes.at(-1) ?? '') indent += character === '\t' ? 4 - (indent % 4) : 1;
  // The first space after a quote mark belongs to the mark.
  if (quotes.length > 1 && indent > 0) indent--;
  return { prefix, body: line.slice(prefix.length), depth: quotes.length - 1, indent };
}

function narrow(row: string): string {
  return row.replaceAll('｜', '|');
}
