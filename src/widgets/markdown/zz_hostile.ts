/*
 * Times the Markdown functions on texts of about 100,000 characters that are made to be slow to
 * read, such as openers that never close. Each case runs through every function once, and runs
 * above a threshold are listed at the end, slowest first. Work that grows faster than the text
 * shows up there.
 */
import { needsMarkdown } from './human_markdown_guard';
import { MarkdownDocument } from './markdown_document';
import { parse } from './markdown_parser';
import * as R from './markdown_table_repair';
import * as T from './streaming_table_tail';

const n = 100_000;
/**
 * Rounds the copies up, then cuts to exactly `n`: three backticks are repeated 33,334 times and
 * lose the last 2 characters.
 */
const rep = (s: string) => s.repeat(Math.ceil(n / s.length)).slice(0, n);
const cases: Record<string, string> = {};
// Each piece is also the name of its case, so the report shows the short piece and not the long
// text.
for (const s of [
  'a',
  'a1',
  '*',
  '**',
  '_',
  '*a',
  '**a ',
  'a**',
  '*a_ ',
  '~~',
  '~~a',
  '`',
  '`a',
  '``a`',
  '[',
  '[a',
  '[a](',
  '[a](b',
  '![',
  '![a](',
  '](',
  ')',
  '(',
  '[^',
  '[^a',
  '<',
  '<a',
  '<br',
  '&',
  '&a',
  '&amp;',
  '\\',
  '@',
  '@a',
  'a@',
  'a@a',
  'a@b.',
  'a@b-c.d_',
  'www.',
  'www.a',
  'www.a.',
  'www.a.b',
  'www.a.b)',
  'www.a.b_',
  'http://',
  'http://a.b',
  'http://a.b/(',
  'https://a.b;&a',
  'a.',
  'a.b@',
  '-_.+',
  '|',
  '|a',
  '| a | b |\n',
  '|a|\n|-|\n',
  '| a |\n|---|---|\n',
  '    |a|b|\n    |-|-|\n',
  '｜',
  '｜a｜\n｜-｜\n',
  '$a|',
  '$$|',
  '`|',
  '$`|',
  '> ',
  '>',
  '- ',
  '- a\n',
  '1. ',
  '1. a\n\n',
  ' - ',
  '\t',
  '# ',
  '#',
  '===\n',
  'a\n=\n',
  '-\n',
  '---\n',
  '```\n',
  '```',
  '~~~a\n',
  '\n',
  '\r',
  'a\n\n',
  '[a]: b\n',
  '[^a]: b\n',
  '[^1] [^1]: b\n',
  '中**',
  '**「a」**',
  '中文，',
  '“**',
  '$',
  '$a$',
  'x\n    ',
  '- [x] ',
  '- [ ] a\n',
  '  - a\n    - b\n',
  '@ab',
  'ftp://',
  'http://a_b.',
  'a_b.c@',
])
  cases[s] = rep(s);
// Runs of 1 to 440 backticks, no two of the same length, so none finds a closer. They add up to
// 97,020 backticks, close to `n`.
cases['runs'] = Array.from({ length: 440 }, (_, i) => '`'.repeat(i + 1)).join('a');
cases['runs|'] =
  '|' + Array.from({ length: 440 }, (_, i) => '`'.repeat(i + 1)).join('|') + '|\n|-|-|';
// One very long row under a two-column header, with bars that fall inside and outside inline code.
cases['row'] = '|a|b|\n|-|-|\n|' + rep('`a|');
cases['rowmath'] = '|a|b|\n|-|-|\n|' + rep('$a|');
cases['rowm2'] = '|a|b|\n|-|-|\n|' + rep('$$a|`x` ');
cases['close)'] = 'www.a.b' + ')'.repeat(n / 2) + 'a' + ')'.repeat(n / 2);
cases['[x n x'] = '['.repeat(n / 2) + 'a' + ']'.repeat(n / 2);
// Each line is indented one space more than the last, up to 399.
cases['nest'] = Array.from({ length: 400 }, (_, i) => ' '.repeat(i) + '- a').join('\n');
cases['nest|'] = Array.from(
  { length: 300 },
  (_, i) => ' '.repeat(i) + '- a\n' + ' '.repeat(i + 2) + '|a|\n' + ' '.repeat(i + 2) + '|-|',
).join('\n');
cases['bullets'] = rep('* ');
cases['stars end'] = 'a' + '*'.repeat(n - 2) + 'b';
const time = (f: () => unknown) => {
  const t = performance.now();
  f();
  return performance.now() - t;
};
const rows: [number, string, string][] = [];
const base = { human: false, repairTables: false };
for (const [name, text] of Object.entries(cases)) {
  for (const [what, f] of Object.entries({
    parse: () => parse(text),
    // The sticky pattern is written inside the function, so each call gets a new one whose
    // `lastIndex` is 0.
    growing: () => parse(text, { growing: true, mentions: /@ab/y }),
    human: () => needsMarkdown(text),
    repair: () => R.apply(text),
    tail: () => T.apply(text),
    // Without line breaks the whole case stays in the last, unfinished row of the table.
    tail2: () => T.apply('|a|\n|-|\n|' + text.replaceAll('\n', ' ')),
    doc: () => new MarkdownDocument(() => 0).update({ ...base, text, streaming: true }),
  })) {
    try {
      const t = time(f);
      // In milliseconds; faster runs are left out of the report.
      if (t > 150) rows.push([t, what, name]);
    } catch (e) {
      console.log('THROW', what, JSON.stringify(name), String((e as Error).stack).slice(0, 400));
    }
  }
}
for (const [t, w, s] of rows.sort((a, b) => b[0] - a[0]))
  console.log(Math.round(t), w, JSON.stringify(s));
