/*
 * Turns Markdown into a tree of elements by running markdown-it with one of two rule sets, for
 * people or for agents. A parse yields a flat list of tokens, which `build` nests by their opening
 * and closing tokens while `leaf` converts the self-contained ones. Footnotes are added last,
 * after an inline parse of their own. The parsers are shared between calls, so whatever belongs to
 * one text travels in `env`.
 */
import MarkdownIt, {
  type Env,
  type MarkdownIt as Parser,
  type StateCore,
  type StateInline,
  type Token,
} from 'markdown-it';
import { bareLink, plainText } from './autolink';
import { Footnotes, footnote, footnoteMark } from './footnotes';
import { InlineState } from './inline_state';
import { mention } from './kelvo_markdown_mention';
import {
  element,
  type MarkdownElement,
  type MarkdownNode,
  type MarkdownTag,
  textOf,
} from './markdown_node';
import { closeOpenRuns, finishEnding } from './open_ending';

export interface ParseOptions {
  /** Typed by a person: what only looks like markup by accident stays text. */
  readonly human?: boolean;
  /** The text is the end of an answer that is still being written. */
  readonly growing?: boolean;
  readonly mentions?: RegExp;
}

/** The blocks of a text. */
export function parse(text: string, options: ParseOptions = {}): readonly MarkdownElement[] {
  const { human = false, growing, mentions } = options;
  const parser = parserFor(human);
  // Has to be new for each call, because `finishEnding` overwrites `growing` with the child list
  // of the last text.
  const env: Env = { growing, mentions };
  const blocks = build(parser.parse(text, env)) as MarkdownElement[];
  const notes = Footnotes.of(env);
  return notes.isEmpty ? blocks : [...blocks, footnoteList(notes, parser, env)];
}

/** The blocks of an agent's text as the parser's tokens, without a look at the text inside them. */
export function parseOutline(text: string): { tokens: Token[]; hasDefinitions: boolean } {
  const parser = parserFor(false);
  const env: Env = {};
  const tokens: Token[] = [];
  // Runs the block rules alone, so `taskItems` and `finishEnding` take no part and inline tokens
  // keep their raw text.
  parser.block.parse(text, parser, env, tokens);
  return { tokens, hasDefinitions: env.references !== undefined || env.footnotes !== undefined };
}

const parsers = new Map<boolean, Parser>();

function parserFor(human: boolean): Parser {
  let parser = parsers.get(human);
  if (!parser) {
    parser = human ? humanParser() : agentParser();
    parsers.set(human, parser);
  }
  return parser;
}

function humanParser(): Parser {
  // Without these rules a line indented by four spaces is no code block, `\*` keeps its backslash
  // and `&lt;` stays four characters.
  return baseParser().disable(['code', 'reference', 'lheading', 'escape', 'entity', 'newline']);
}

function agentParser(): Parser {
  const parser = baseParser();
  // Has to precede `reference`, since `[^1]: note` also fits a link definition; `alt` lets it
  // interrupt a paragraph.
  parser.block.ruler.before('reference', 'footnote', footnote, { alt: ['paragraph', 'reference'] });
  parser.inline.ruler.before('link', 'footnote_mark', inline(footnoteMark));
  parser.inline.ruler.before('autolink', 'line_break', lineBreak);
  return parser;
}

function baseParser(): Parser {
  const parser = new MarkdownIt();
  // Whether an address may be opened is decided where the link is shown.
  parser.validateLink = () => true;
  parser.inline.State = InlineState;
  parser.inline.ruler.before('text', 'mention', inline(mention));
  parser.inline.ruler.before('text', 'bare_link', inline(bareLink));
  parser.inline.ruler.at('text', inline(plainText));
  // At this point the pairs are settled, so `run.end` tells which runs are still open, and the
  // emphasis rules have not yet made tokens of them.
  parser.inline.ruler2.after('balance_pairs', 'open_runs', inline(closeOpenRuns));
  // This rule and the next change raw text, so they must run before the inline stage splits it
  // into children.
  parser.core.ruler.before('inline', 'task_items', taskItems);
  parser.core.ruler.before('inline', 'ending', finishEnding);
  return parser;
}

/** The parser makes every inline state from the class that it was given. */
function inline<Args extends unknown[], Result>(
  rule: (state: InlineState, ...args: Args) => Result,
): (state: StateInline, ...args: Args) => Result {
  return rule as (state: StateInline, ...args: Args) => Result;
}

/** Takes the box at the start of an item such as `- [x] done` out of its text. */
function taskItems(state: StateCore): void {
  state.tokens.forEach((item, index) => {
    if (item.type !== 'list_item_open') return;
    // The text follows `list_item_open` and `paragraph_open`, hence two further on; the type check
    // below turns away items that begin otherwise, such as with a fence.
    const text = state.tokens[index + 2];
    const [mark, box] = /^\[([ xX])\][ \t\n]+/.exec(text?.content ?? '') ?? [];
    if (text?.type !== 'inline' || mark === undefined) return;
    text.content = text.content.slice(mark.length);
    item.attrSet('checked', String(box !== ' '));
  });
}

const lineBreakTag = /<br\s*\/?>/iy;

/** The one tag with a meaning: a cell of a table has no other way to begin a new line. */
function lineBreak(state: StateInline, silent: boolean): boolean {
  if (state.src[state.pos] !== '<') return false;
  // A sticky expression matches exactly at `lastIndex`, and this one is shared, so the position is
  // set on every call.
  lineBreakTag.lastIndex = state.pos;
  const [tag] = lineBreakTag.exec(state.src) ?? [];
  if (!tag) return false;
  // markdown-it also probes in silent mode, where no token may be pushed but the position must
  // still move past the tag.
  if (!silent) state.push('hardbreak', 'br', 0);
  state.pos += tag.length;
  return true;
}

function footnoteList(notes: Footnotes, parser: Parser, env: Env): MarkdownElement {
  const items = notes.inOrder().map((tokens) => {
    for (const token of tokens) {
      if (token.type === 'inline')
        parser.inline.parse(token.content, parser, env, token.children ?? []);
    }
    return element('li', build(tokens));
  });
  return element('footnotes', [element('ol', items)]);
}

function build(tokens: readonly Token[]): readonly MarkdownNode[] {
  const root: MarkdownNode[] = [];
  const open = [root];
  for (const token of tokens) {
    const siblings = open.at(-1) ?? root;
    if (token.nesting === 1) {
      const children: MarkdownNode[] = [];
      // The list goes into the element while empty and is filled by the tokens that follow, so
      // `element` must hold on to this very array.
      siblings.push(element(tagOf(token), children, attributesOf(token)));
      open.push(children);
    } else if (token.nesting === -1) {
      open.pop();
    } else {
      for (const node of leaf(token)) append(siblings, node);
    }
  }
  return root;
}

function leaf(token: Token): readonly MarkdownNode[] {
  switch (token.type) {
    case 'inline':
      return build(token.children ?? []);
    case 'text':
      return [token.content];
    case 'softbreak':
      return ['\n'];
    case 'fence':
    case 'code_block':
      return [element('pre', [token.content.replace(/\n$/, '')], languageOf(token))];
    case 'image':
      // The parser leaves its own `alt` empty and puts the description into the children, so the
      // computed one must come after the spread.
      return [element('img', [], { ...attributesOf(token), alt: altOf(token) })];
    default:
      return [element(tagOf(token), token.content ? [token.content] : [])];
  }
}

function append(siblings: MarkdownNode[], node: MarkdownNode): void {
  const last = siblings.at(-1);
  // Text arrives in pieces: `a`, a line end and `b` become one string, and empty pieces vanish.
  if (typeof node === 'string' && typeof last === 'string')
    siblings[siblings.length - 1] = last + node;
  else if (node !== '') siblings.push(node);
}

function tagOf(token: Token): MarkdownTag {
  return (token.tag === 's' ? 'del' : token.tag) as MarkdownTag;
}

function attributesOf(token: Token): Record<string, string> | undefined {
  if (!token.attrs) return undefined;
  const attributes: Record<string, string> = {};
  for (const [name, value] of token.attrs) {
    // `text-align:right` becomes `right`; numbers, such as the start of an ordered list, become
    // strings.
    if (name === 'style') attributes.align = String(value).replace('text-align:', '');
    else attributes[name] = String(value);
  }
  return attributes;
}

function languageOf(token: Token): Record<string, string> | undefined {
  const [language] = token.info.trim().split(/\s+/);
  return language ? { language } : undefined;
}

function altOf(token: Token): string {
  return build(token.children ?? [])
    .map(textOf)
    .join('');
}
