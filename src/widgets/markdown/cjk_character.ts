import { ambiguous, holds, wide } from './character_tables';

/** Whether the character after a delimiter run counts as Chinese, Japanese or Korean. */
export function next(code: number): boolean {
  return base(code) === true;
}

/** The same for the character before the run; an ideographic variation selector follows an ideograph. */
export function previous(code: number): boolean {
  return base(code) ?? (code >= 0xe0100 && code <= 0xe01ef);
}

/** The same for a character with a standardized variation selector: U+FE01 makes curly quotes wide. */
export function beforeSelector(code: number, selector: number): boolean {
  return base(code) ?? (selector === 0xfe01 && curlyQuotes.includes(code));
}

const curlyQuotes = [0x2018, 0x2019, 0x201c, 0x201d];

/** Undefined where it depends on the text around the character. */
function base(code: number): boolean | undefined {
  if (code < 0x1100) return false;
  if (holds(wide, code)) return true;
  return holds(ambiguous, code) ? undefined : false;
}
