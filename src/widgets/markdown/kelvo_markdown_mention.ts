import type { InlineState } from './inline_state';

/** What a tap on a mention does; `place` is where the finger was. */
export type MentionTap = (place: { x: number; y: number }) => void;

/** The mentions of one message: how their names are found in its text, how they look and what a tap does. */
export class KelvoMarkdownMention {
  /** "@" and a name each, the longest first, so that a name that begins with another one is found whole. */
  readonly tokens: readonly string[];
  readonly pattern: RegExp | undefined;

  constructor(
    names: readonly string[],
    readonly taps: ReadonlyMap<string, MentionTap>,
    readonly className: string,
  ) {
    this.tokens = names
      .filter((name) => name !== '')
      .map((name) => `@${name}`)
      .sort((a, b) => b.length - a.length);
    const literal = this.tokens.map((token) => token.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&'));
    this.pattern = literal.length > 0 ? new RegExp(literal.join('|'), 'y') : undefined;
  }
}

/** A parser rule; the pattern comes with each text. */
export function mention(state: InlineState, silent: boolean): boolean {
  const pattern = state.env.mentions;
  if (state.src[state.pos] !== '@' || !(pattern instanceof RegExp)) return false;
  pattern.lastIndex = state.pos;
  const [token] = pattern.exec(state.src) ?? [];
  if (!token || state.pos + token.length > state.posMax) return false;
  if (!silent) state.push('mention', 'kelvo-mention', 0).content = token;
  state.pos += token.length;
  return true;
}
