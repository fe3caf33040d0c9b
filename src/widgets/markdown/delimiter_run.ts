import { holds, punctuation } from './character_tables';
import * as CjkCharacter from './cjk_character';

/** What a run of `*`, `_` or `~` may do to the text beside it. */
export interface DelimiterRun {
  readonly canOpen: boolean;
  readonly canClose: boolean;
}

const space = 0x20;

/**
 * Reads the run from `start` to `end` by CommonMark's rules, with one amendment: a run that touches Chinese,
 * Japanese or Korean text may open and close even beside punctuation, as in 中文**「引用」**中文. An underscore
 * (`intraWord` false) works only between punctuation or white space.
 */
export function scan(source: string, start: number, end: number, intraWord: boolean): DelimiterRun {
  const last = codeBefore(source, start);
  const after = source.codePointAt(end) ?? space;
  let before = last;
  let touches = false;
  if (last >= 0xfe00 && last <= 0xfe0e) {
    const base = codeBefore(source, start - 1);
    if (!isSpaceSeparator(base)) before = base;
    touches = CjkCharacter.beforeSelector(base, last);
  } else {
    touches = CjkCharacter.previous(last);
  }

  if (isWhitespace(before) || isWhitespace(after)) {
    return { canOpen: !isWhitespace(after), canClose: !isWhitespace(before) };
  }
  const afterPunctuation = holds(punctuation, before);
  const beforePunctuation = holds(punctuation, after);
  if (!intraWord) return { canOpen: afterPunctuation, canClose: beforePunctuation };
  touches ||= CjkCharacter.next(after);
  return {
    canOpen: afterPunctuation || touches || !beforePunctuation,
    canClose: beforePunctuation || touches || !afterPunctuation,
  };
}

/** The whole code point that ends at `index`; a space at the start of the text. */
function codeBefore(source: string, index: number): number {
  if (index < 1) return space;
  const unit = source.charCodeAt(index - 1);
  const pair = index > 1 ? source.codePointAt(index - 2) : undefined;
  return pair !== undefined && pair > 0xffff ? pair : unit;
}

function isWhitespace(code: number): boolean {
  return (code >= 0x09 && code <= 0x0d) || isSpaceSeparator(code);
}

function isSpaceSeparator(code: number): boolean {
  if (code < 0x1680) return code === space || code === 0xa0;
  return (code >= 0x2000 && code <= 0x200a) || [0x1680, 0x202f, 0x205f, 0x3000].includes(code);
}
