import MarkdownIt from 'markdown-it';
import * as DelimiterRun from './delimiter_run';
import { LinkStarts } from './link_starts';

/** The parser's state over the text of one block, with what the app's own rules remember about it. */
export class InlineState extends MarkdownIt.StateInline {
  readonly linkStarts = new LinkStarts(this.src);

  /** True for the text at the end of an answer that is still being written. */
  get growing(): boolean {
    return this.env.growing === this.tokens;
  }

  override scanDelims(start: number, intraWord: boolean) {
    let end = start;
    while (end < this.posMax && this.src[end] === this.src[start]) end++;
    const run = DelimiterRun.scan(this.src, start, end, intraWord);
    return { can_open: run.canOpen, can_close: run.canClose, length: end - start };
  }
}
