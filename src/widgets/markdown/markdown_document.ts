import { type MarkdownChunk, MarkdownChunkSplitter } from './markdown_chunk_splitter';
import { keepEqual, type MarkdownElement } from './markdown_node';
import { type ParseOptions, parse } from './markdown_parser';
import * as MarkdownTableRepair from './markdown_table_repair';
import { withoutOpenMarks } from './open_ending';
import { StreamingMarkdownGuard } from './streaming_markdown_guard';
import * as StreamingTableTail from './streaming_table_tail';

/**
 * What a text is. In an answer all markup counts; in what people type themselves, fewer things do. Broken tables are
 * repaired, but in a message they stay as they were typed.
 */
export type MarkdownKind = 'answer' | 'message' | 'document';

export interface MarkdownSource {
  readonly text: string;
  /** The text is still being written. */
  readonly streaming: boolean;
  readonly kind: MarkdownKind;
  readonly mentions?: RegExp;
}

/**
 * The blocks of one text through all its updates. While it grows, only its last part is parsed again, and every
 * block that has not changed stays the same object.
 */
export class MarkdownDocument {
  readonly #now: () => number;
  readonly #splitter = new MarkdownChunkSplitter();
  #guard = new StreamingMarkdownGuard();
  readonly #parsed = new WeakMap<MarkdownChunk, readonly MarkdownElement[]>();
  #blocks: readonly MarkdownElement[] = [];
  #hasStreamed = false;
  #source: MarkdownSource | undefined;

  constructor(now: () => number) {
    this.#now = now;
  }

  update(source: MarkdownSource): readonly MarkdownElement[] {
    if (isSame(source, this.#source)) return this.#blocks;
    this.#source = source;
    const text = source.text.replace(/\r\n?/g, '\n');
    const next = source.streaming ? this.#readGrowing(text) : this.#readFinished(text, source);
    this.#blocks = keepEqual(this.#blocks, next);
    return this.#blocks;
  }

  #readGrowing(text: string): readonly MarkdownElement[] {
    this.#hasStreamed = true;
    const chunks = this.#splitter.update(text);
    const score = chunks.reduce((sum, chunk) => sum + chunk.score, 0);
    // What the guard shows instead is what it let through last.
    if (this.#guard.resolve(text, score, this.#now()) !== text) return this.#blocks;
    const last = chunks.at(-1);
    if (!last) return [];
    const tail = withoutOpenMarks(StreamingTableTail.apply(last.source));
    const ending = parse(MarkdownTableRepair.apply(tail), { growing: true });
    return [...chunks.slice(0, -1).flatMap((chunk) => this.#parsedOnce(chunk)), ...ending];
  }

  #readFinished(text: string, { kind, mentions }: MarkdownSource) {
    if (this.#hasStreamed) {
      // Written anew, the answer is measured anew.
      this.#guard = new StreamingMarkdownGuard();
      return this.#splitter.update(text).flatMap((chunk) => this.#parsedOnce(chunk));
    }
    return parseRepaired(text, { human: kind !== 'answer', mentions }, kind !== 'message');
  }

  #parsedOnce(chunk: MarkdownChunk): readonly MarkdownElement[] {
    let blocks = this.#parsed.get(chunk);
    if (!blocks) {
      blocks = parseRepaired(chunk.source);
      this.#parsed.set(chunk, blocks);
    }
    return blocks;
  }
}

function isSame(a: MarkdownSource, b: MarkdownSource | undefined): boolean {
  return (Object.keys(a) as (keyof MarkdownSource)[]).every((name) => a[name] === b?.[name]);
}

export function parseRepaired(text: string, options: ParseOptions = {}, repair = true) {
  return parse(repair ? MarkdownTableRepair.apply(text) : text, options);
}
