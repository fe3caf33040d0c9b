import type { Env, StateBlock, Token } from 'markdown-it';
import type { InlineState } from './inline_state';

/** The notes of one text, numbered in the order in which the text refers to them. */
export class Footnotes {
  readonly #notes = new Map<string, { tokens: Token[]; number: number }>();
  #count = 0;

  static of(env: Env): Footnotes {
    env.footnotes ??= new Footnotes();
    return env.footnotes as Footnotes;
  }

  get isEmpty(): boolean {
    return this.#notes.size === 0;
  }

  add(label: string, tokens: Token[]): void {
    if (!this.#notes.has(label)) this.#notes.set(label, { tokens, number: Infinity });
  }

  numberOf(label: string): number | undefined {
    const note = this.#notes.get(label);
    if (note?.number === Infinity) note.number = ++this.#count;
    return note?.number;
  }

  /** Notes that nothing refers to come last, so that no text is lost. */
  inOrder(): Token[][] {
    return [...this.#notes.values()]
      .sort((a, b) => (a.number < b.number ? -1 : Number(a.number > b.number)))
      .map((note) => note.tokens);
  }
}

/** Takes a definition such as `[^1]: text`, with the lines indented below it, out of the text. */
export function footnote(state: StateBlock, start: number, end: number, silent: boolean): boolean {
  if ((state.sCount[start] ?? 0) - state.blkIndent >= 4) return false;
  const line = state.src.slice(
    (state.bMarks[start] ?? 0) + (state.tShift[start] ?? 0),
    state.eMarks[start],
  );
  const [mark, label] = /^\[\^([^\]\s]{1,99})\]:[ \t]*/.exec(line) ?? [];
  if (mark === undefined || label === undefined) return false;
  if (silent) return true;

  let after = start + 1;
  for (let next = after; next < end; next++) {
    if (state.isEmpty(next)) continue;
    if ((state.sCount[next] ?? 0) - state.blkIndent < 4) break;
    after = next + 1;
  }
  const rest = state.getLines(start + 1, after, state.blkIndent + 4, false);
  const tokens: Token[] = [];
  state.md.block.parse(`${line.slice(mark.length)}\n${rest}`, state.md, state.env, tokens);
  Footnotes.of(state.env).add(label, tokens);
  state.line = after;
  return true;
}

const reference = /\[\^([^\]\s]{1,99})\]/y;

/** Reads `[^1]` as the number of its note, if there is one. */
export function footnoteMark(state: InlineState, silent: boolean): boolean {
  if (state.src[state.pos] !== '[') return false;
  reference.lastIndex = state.pos;
  const [mark = '', label = ''] = reference.exec(state.src) ?? [];
  const number = Footnotes.of(state.env).numberOf(label);
  if (number === undefined || state.pos + mark.length > state.posMax) return false;
  if (!silent) state.push('footnote_mark', 'sup', 0).content = String(number);
  state.pos += mark.length;
  return true;
}
