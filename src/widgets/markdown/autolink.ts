import type { InlineState } from './inline_state';
import { isBoundary } from './link_starts';

/*
 * Full-width punctuation ends a web address: in Chinese no space stands between an address and the comma
 * after it.
 */
const wideMarks =
  '\\u2018-\\u201d\\u2026\\u3001-\\u3003\\u3008-\\u3011\\u3014-\\u301f\\uff01-\\uff0f\\uff1a-\\uff20\\uff3b-\\uff40\\uff5b-\\uff65';

/** Group 1 is a web address, group 2 a mail address. */
const address = new RegExp(
  '((?:(?:https?|ftp)://|www\\.)(?:[-_a-z0-9]+\\.)*(?:[-a-z0-9]+\\.[-a-z0-9]+)' +
    `[^\\s<${wideMarks}]*[^\\s<?!.,:*_~${wideMarks}])` +
    '|([-_.+a-z0-9]+@(?:[-_a-z0-9]+\\.)+[-_a-z0-9]*[a-z0-9])',
  'iy',
);

/** Turns a web or mail address that stands in the text without any markup into a link. */
export function bareLink(state: InlineState, silent: boolean): boolean {
  // A link holds no other link, and the label of a link is read silently first.
  if (silent || state.linkLevel > 0 || !state.linkStarts.canStart(state.pos)) return false;
  address.lastIndex = state.pos;
  const [, web, mail] = address.exec(state.src) ?? [];
  const text = web ? withoutTail(web) : mail;
  if (!text || state.pos + text.length > state.posMax) return false;
  const end = state.pos + text.length;
  if (web && !isBoundary(state.src, state.pos)) return false;
  if (mail && /[-_]/.test(state.src.charAt(end))) return false;

  const target = mail ? `mailto:${text}` : /^w/i.test(text) ? `http://${text}` : text;
  const open = state.push('link_open', 'a', 1);
  // An address that is still being written leads nowhere yet.
  const written = state.growing && end === state.src.length;
  open.attrs = [['href', written ? '' : state.md.normalizeLink(target)]];
  state.push('text', '', 0).content = text;
  state.push('link_close', 'a', -1);
  state.pos = end;
  return true;
}

/** Leaves out what belongs to the sentence: a closing bracket too many, an entity at the end. */
function withoutTail(text: string): string {
  if (text.endsWith(')')) {
    const extra = count(text, ')') - count(text, '(');
    if (text.includes('(')) return extra > 0 ? text.slice(0, -extra) : text;
    let end = text.length;
    while (text[end - 1] === ')') end--;
    return text.slice(0, end);
  }
  if (text.endsWith(';')) return text.replace(/&[a-z0-9]+;$/, '');
  return text;
}

function count(text: string, character: string): number {
  return text.split(character).length - 1;
}

/** Characters at which some other rule may want to begin. */
const special = new Set([...'\n!&*<@[\\]_`~'].map((character) => character.charCodeAt(0)));

/** Takes plain text up to the next character that can mean something. */
export function plainText(state: InlineState, silent: boolean): boolean {
  const { src, pos: start, posMax, linkStarts } = state;
  let end = start;
  while (end < posMax) {
    const code = src.charCodeAt(end);
    // Beyond ASCII there is only text.
    if (code < 128 && (special.has(code) || (end > start && linkStarts.canStart(end)))) break;
    end++;
  }
  if (end === start) return false;
  if (!silent) state.pending += src.slice(start, end);
  state.pos = end;
  return true;
}
