import type { StateCore } from 'markdown-it';
import type { InlineState } from './inline_state';

/*
 * What makes the end of an answer look finished while it is still being written: marks whose meaning the next
 * characters will tell are held back, and what has begun (bold text, code, a link) shows as what it will be.
 */

/** A bracketed text that is longer is not the label of a link. */
const longestLabel = 64;

/** Drops a last line that holds nothing but marks: of a list, a quote, a heading, a rule, a fence or bold text. */
export function withoutOpenMarks(text: string): string {
  const start = text.lastIndexOf('\n') + 1;
  const marks = text.slice(start).replace(/[ \t>]/g, '');
  return onlyMarks.test(marks) ? text.slice(0, start) : text;
}

/** Marks, and the number of an item before them; an "x" only in the box of a task. */
const onlyMarks = /^[-+*]?(?:\d{1,9}[.)]?)?(?:[-+*_=#~`![\]]|(?<=\[)x)*$/i;

/** A parser rule: finishes the last text of a growing answer and notes which one it is. */
export function finishEnding(state: StateCore): void {
  // Above an empty line the text is complete; a single line end may still stand inside it.
  if (!state.env.growing || /\n[ \t]*\n$/.test(state.src)) return;
  const last = state.tokens.findLast(
    (token) => token.nesting === 0 && (token.type !== 'inline' || token.content !== ''),
  );
  if (!last?.children) return;
  // Inside a closed cell, or before the closing marks of a heading, the text is complete.
  const ending = last.content.slice(-8).replace(/^.*\n/s, '');
  if (!state.src.trimEnd().endsWith(ending)) return;
  last.content = finishText(last.content);
  state.env.growing = last.children;
}

function finishText(content: string): string {
  // Half of a character.
  let text = content.replace(/[\ud800-\udbff]$/, '');
  if (!openCode(text)) text = text.replace(openPiece, '').replace(openBadge, '');
  // Twice, for a picture inside a link.
  text = withoutOpenLink(withoutOpenLink(text));
  let end = text.length;
  while ('*_~`\\'.includes(text.charAt(end - 1)) && end > 0) end--;
  text = text.slice(0, end);
  const code = openCode(text);
  return code ? text + code : text.replace(openAddress, '[$&]()');
}

/** An entity such as `&lt;`, a `<br>` or an address in angle brackets that has begun. */
const openPiece = /(?:&#?\w{0,8}|<(?:[!-;=?-_a-~]*|br \/?))$/;

/** A link that holds a picture, from the end of the picture on. */
const openBadge = /\[!\[[^[\]]*\]\([^()\s]*\)[^[\]]*(?:\](?:\([^()]*)?)?$/;

/** A web address whose host is still being written is no link by the parser's rules yet. */
const openAddress = /(?<=^|[\n *_~(>])(?:(?:https?|ftp):\/\/|www\.)[-a-z0-9.]*$/i;

/** Hides a label until the character after it tells a link; from then on the link shows, without its address. */
function withoutOpenLink(text: string): string {
  const start = text.lastIndexOf('[');
  if (start < 0 || text[start - 1] === '\\' || openCode(text.slice(0, start))) return text;
  const isImage = text[start - 1] === '!';
  const before = text.slice(0, isImage ? start - 1 : start);
  const close = text.indexOf(']', start);
  if (close < 0 || close === text.length - 1) {
    return text.length - start > longestLabel ? text : before;
  }
  if (!isOpenAddress(text.slice(close + 1))) return text;
  return isImage ? before : `${text.slice(0, close + 1)}()`;
}

function isOpenAddress(text: string): boolean {
  if (text[0] !== '(' || text.includes('\n')) return false;
  let depth = 0;
  for (const character of text) {
    if (character === '(') depth++;
    if (character === ')') depth--;
    if (depth === 0) return false;
  }
  return true;
}

/** The backticks that the code at the end of the text still waits for. */
function openCode(text: string): string {
  let open = '';
  for (const [run] of text.matchAll(/`+/g)) {
    if (open === '') open = run;
    else if (open === run) open = '';
  }
  return open;
}

/** A parser rule: lets emphasis that is open at the end of a growing text end there. */
export function closeOpenRuns(state: InlineState): void {
  if (!state.growing) return;
  const waiting = [];
  for (let index = 0; index < state.delimiters.length; index++) {
    const run = state.delimiters[index];
    if (!run) continue;
    // What stands inside a finished pair cannot reach beyond it.
    if (run.end >= 0) index = run.end;
    else if (run.open) waiting.push(run);
  }
  for (const run of waiting.reverse()) {
    state.push('text', '', 0);
    run.end = state.delimiters.length;
    state.delimiters.push({ ...run, token: state.tokens.length - 1, end: -1, open: false });
  }
}
