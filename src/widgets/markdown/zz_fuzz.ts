/*
 * Builds random Markdown from small pieces and feeds it to a `MarkdownDocument` in growing
 * prefixes, as a streamed answer would arrive. The final result must equal a single parse of the
 * repaired text. Differences and exceptions are printed with the text that caused them, and the
 * run ends early after a few.
 */
import { needsMarkdown } from './human_markdown_guard';
import { MarkdownDocument } from './markdown_document';
import { textOf } from './markdown_node';
import { parse } from './markdown_parser';
import * as R from './markdown_table_repair';

/**
 * The first argument is the seed, the second the number of rounds. Every choice draws from this
 * one state, so the same seed gives the same texts.
 */
let seed = Number(process.argv[2] ?? 1);
const rnd = (n: number) => {
  // The mask keeps the state from 0 to 2^31 - 1, so the remainder is never negative and can serve
  // as an index.
  seed = (seed * 1103515245 + 12345) & 0x7fffffff;
  return seed % n;
};
const atoms = [
  '\n',
  '\n\n',
  '\n',
  '- ',
  '* ',
  '1. ',
  '2) ',
  '# ',
  '## ',
  '> ',
  '```',
  '```js',
  '~~~',
  '    ',
  '  ',
  '\t',
  '|',
  '| a | b |',
  '|---|---|',
  '｜',
  '---',
  '===',
  '***',
  '**',
  '*',
  '_',
  '~~',
  '`',
  '``',
  '[',
  '](',
  '[x](http://a.b/c)',
  ')',
  '[^1]',
  '[^1]: note',
  '[a]: /x',
  '![',
  '<br>',
  'https://a.b.cc',
  'www.x.yy',
  'me@a.bb',
  '\\',
  '&amp;',
  '$a|b$',
  '中文',
  '，',
  '。',
  'word ',
  '这是一个比较长的段落，用来超过切分的最短长度。'.repeat(3),
  'another rather long run of words that fills the chunk up '.repeat(2),
  '- [ ] ',
  '- [x] ',
  'x',
  ' ',
  '@ab',
];
const base = { human: false, repairTables: false };
let bad = 0;
for (let round = 0; round < Number(process.argv[3] ?? 300) && bad < 5; round++) {
  let text = '';
  for (let n = 3 + rnd(120); n > 0; n--) text += atoms[rnd(atoms.length)];
  const d = new MarkdownDocument(() => 0);
  try {
    // Steps of 1 to 7 code units may cut a piece in two. The loop can also step past the full
    // length, so the update after it hands over the whole text.
    for (let i = 1; i <= text.length; i += 1 + rnd(7))
      d.update({ ...base, text: text.slice(0, i), streaming: true });
    const final = d.update({ ...base, text, streaming: false });
    const once = parse(R.apply(text));
    if (JSON.stringify(final) !== JSON.stringify(once)) {
      bad++;
      console.log(
        'DIFF',
        JSON.stringify(text),
        '\n',
        JSON.stringify(final),
        '\n',
        JSON.stringify(once),
      );
    }
    // The result is dropped: here only an exception counts.
    needsMarkdown(text);
    const letters = (s: string) => s.replace(/[^\p{L}]/gu, '');
    const hum = parse(text, { human: true });
    if (
      0 &&
      !/[<`]/.test(text) &&
      !text.includes('](') &&
      letters(hum.map(textOf).join('')) !== letters(text)
    ) {
      bad++;
      console.log('LOST', JSON.stringify(text), JSON.stringify(hum));
    }
  } catch (e) {
    bad++;
    console.log('THROW', JSON.stringify(text), (e as Error).stack);
  }
}
console.log('done', bad);
