import type { Token } from 'markdown-it';
import { parseOutline } from './markdown_parser';

const weights: Readonly<Record<string, number>> = {
  hr: 6,
  h1: 6,
  h2: 6,
  h3: 6,
  h4: 6,
  h5: 6,
  h6: 6,
  table: 7,
  blockquote: 5,
  ul: 4,
  ol: 4,
  p: 1,
};

/** How much structure a text has: headings, lists, tables and the like, each with its weight. */
export function computeStructureScore(text: string): number {
  return scoreOf(parseOutline(text).tokens);
}

export function scoreOf(tokens: readonly Token[]): number {
  let score = 0;
  for (const token of tokens) {
    // The items of a tight list hold hidden paragraphs.
    if (token.nesting < 0 || token.hidden) continue;
    const isCode = token.type === 'fence' || token.type === 'code_block';
    score += isCode ? 7 : (weights[token.tag] ?? 0);
  }
  return score;
}

/**
 * Keeps an answer that is being written calm. When new characters make its structure collapse, as half a mark
 * can do, the text before them stays: for 600 ms or 64 more characters at most.
 */
export class StreamingMarkdownGuard {
  #text = '';
  #score = 0;
  #held: { since: number; length: number } | undefined;

  /** The text to show. */
  resolve(text: string, score: number, now: number): string {
    if (text.length >= this.#text.length && score + 4 < this.#score) {
      this.#held ??= { since: now, length: text.length };
      if (now - this.#held.since < 600 && text.length - this.#held.length < 64) return this.#text;
    }
    this.#text = text;
    this.#score = score;
    this.#held = undefined;
    return text;
  }
}
