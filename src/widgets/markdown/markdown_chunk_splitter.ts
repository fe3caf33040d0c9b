import type { Token } from 'markdown-it';
import { parseOutline } from './markdown_parser';
import { computeStructureScore, scoreOf } from './streaming_markdown_guard';

/** A run of whole blocks that can be parsed by itself. */
export interface MarkdownChunk {
  readonly source: string;
  /** See `computeStructureScore`. */
  readonly score: number;
}

/** No chunk but the last is shorter, so that a long answer does not fall into crumbs. */
const shortestChunk = 240;

/**
 * Cuts a text that only grows into chunks. Those before the last are finished: they stay the same objects from
 * update to update, and only the last is read again.
 */
export class MarkdownChunkSplitter {
  #finished: readonly MarkdownChunk[] = [];
  /** The text of the finished chunks. */
  #settled = '';
  /** Definitions hold for the whole text, so from the first one on it is a single chunk. */
  #whole = false;

  update(text: string): readonly MarkdownChunk[] {
    if (!text.startsWith(this.#settled)) this.#reset();
    const tail = text.slice(this.#settled.length);
    const { tokens, hasDefinitions } = this.#whole ? unread : parseOutline(tail);
    if (this.#whole || hasDefinitions) {
      this.#reset();
      this.#whole = true;
      return [{ source: text, score: computeStructureScore(text) }];
    }

    let from = 0;
    let fromToken = 0;
    for (const { start, token } of cutsOf(tail, tokens)) {
      if (start - from < shortestChunk) continue;
      const score = scoreOf(tokens.slice(fromToken, token));
      this.#finished = [...this.#finished, { source: tail.slice(from, start), score }];
      from = start;
      fromToken = token;
    }
    this.#settled += tail.slice(0, from);
    if (from === tail.length) return this.#finished;
    const last = { source: tail.slice(from), score: scoreOf(tokens.slice(fromToken)) };
    return [...this.#finished, last];
  }

  #reset(): void {
    this.#finished = [];
    this.#settled = '';
    this.#whole = false;
  }
}

const unread = { tokens: [], hasDefinitions: false };

/**
 * Where a block begins that nothing still to come can join with the one before it: below an empty line, without
 * indentation, and with its first line complete.
 */
function* cutsOf(text: string, tokens: readonly Token[]) {
  let line = 0;
  let start = 0;
  for (const [token, { level, nesting, map }] of tokens.entries()) {
    if (level !== 0 || nesting === -1 || !map) continue;
    let isBelowEmptyLine = false;
    for (; line < map[0]; line++) {
      const next = text.indexOf('\n', start) + 1;
      isBelowEmptyLine = /^[ \t]*$/.test(text.slice(start, next - 1));
      start = next;
    }
    const isComplete = text.indexOf('\n', start) >= 0;
    if (isBelowEmptyLine && isComplete && !/\s/.test(text.charAt(start))) yield { start, token };
  }
}
