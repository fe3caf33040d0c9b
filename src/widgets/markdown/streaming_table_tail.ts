import { parseOutline } from './markdown_parser';
import * as MarkdownTableRepair from './markdown_table_repair';
import { OpenFence } from './open_fence';

/**
 * Holds the head of a table back until it is one, so that its rows never flash as plain text, and closes a link
 * that is still being typed in the last row. Returns the same text when there is nothing to do.
 */
export function apply(text: string): string {
  if (!text.includes('|')) return text;
  const ends = text.endsWith('\n');
  const last = lineBefore(text, ends ? text.length - 1 : text.length);
  const previous = lineBefore(text, last.start - 1);
  const older = lineBefore(text, previous.start - 1);

  const cut = tableStart(last, previous, older, ends);
  if (cut !== undefined) return isInFence(text, cut) ? text : text.slice(0, cut);

  const isOpenRow = !ends && isHead(last) && previous.body.includes('|');
  const link = isOpenRow && /\[[^[\]]*\]\([^()\s]*$/.exec(last.body);
  if (!link || isInFence(text, last.start)) return text;
  const before = last.body.slice(0, link.index);
  const isText = !before.endsWith('!') && before.split('`').length % 2 === 1;
  return isText ? `${text})` : text;
}

/** Where the unfinished head of a table begins. */
function tableStart(last: Line, previous: Line, older: Line, ends: boolean): number | undefined {
  const isDelimiter = last.body !== '' && /^\|?[ \t]*(?:[:-][ \t:\-|]*)?$/.test(last.body);
  if (isHead(previous) && isDelimiter && !older.body.includes('|')) {
    return formsTable(previous.body, last.body, ends) ? undefined : previous.start;
  }
  return isHead(last) && !previous.body.includes('|') ? last.start : undefined;
}

function formsTable(head: string, delimiter: string, ends: boolean): boolean {
  const lines = `${head}\n${delimiter}`;
  const { tokens } = parseOutline(ends ? MarkdownTableRepair.apply(lines) : lines);
  return tokens[0]?.type === 'table_open' && tokens.at(-1)?.type === 'table_close';
}

/** A line without quote marks and indentation; empty before the start of the text. */
interface Line {
  readonly start: number;
  readonly body: string;
}

function lineBefore(text: string, end: number): Line {
  if (end < 0) return { start: 0, body: '' };
  const start = end === 0 ? 0 : text.lastIndexOf('\n', end - 1) + 1;
  return { start, body: text.slice(start, end).replace(/^(?:[ \t]*>)*[ \t]*/, '') };
}

function isHead(line: Line): boolean {
  return line.body.startsWith('|');
}

function isInFence(text: string, end: number): boolean {
  const fence = new OpenFence();
  for (const line of text.slice(0, end).split('\n')) fence.read(line);
  return fence.isOpen;
}
