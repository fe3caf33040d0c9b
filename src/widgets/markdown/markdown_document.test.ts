import { describe, expect, test } from 'vitest';
import { MarkdownDocument } from './markdown_document';
import { textOf } from './markdown_node';
import { parse } from './markdown_parser';
import * as MarkdownTableRepair from './markdown_table_repair';
import { sampleAnswer } from './sample_answer';
import { markup } from './test_markup';

const grow = (document: MarkdownDocument, text: string) =>
  document.update({ kind: 'answer', text, streaming: true });

describe('an answer looks finished while it is written', () => {
  test.each([
    ['a **bo', '<p>a <strong>bo</strong></p>'],
    ['a **', '<p>a </p>'],
    ['a **bo*', '<p>a <strong>bo</strong></p>'],
    ['a ***bo', '<p>a <em><strong>bo</strong></em></p>'],
    ['**a _b** c', '<p><strong>a _b</strong> c</p>'],
    ['~~中文', '<p><del>中文</del></p>'],
    ['a **bo\n', '<p>a <strong>bo</strong></p>'],
    ['a \\*', '<p>a </p>'],
    ['a `co', '<p>a <code>co</code></p>'],
    ['a `[x](', '<p>a <code>[x](</code></p>'],
    ['a [lab', '<p>a </p>'],
    ['a [lab]', '<p>a </p>'],
    ['a [lab] ', '<p>a </p>'],
    ['a [lab] b', '<p>a [lab] b</p>'],
    ['a [lab](http://x.y/(', '<p>a <a href=>lab</a></p>'],
    ['a (b) [c](d) (e', '<p>a (b) <a href=d>c</a> (e</p>'],
    ['a ![pic](http', '<p>a </p>'],
    ['[![pic](http', '<p></p>'],
    ['a [![pic](b)](http', '<p>a </p>'],
    ['a \\[b', '<p>a [b</p>'],
    ['a &am', '<p>a </p>'],
    ['a **<https://b.com', '<p>a </p>'],
    ['a `<b`', '<p>a <code><b</code></p>'],
    ['a `b <br', '<p>a <code>b <br</code></p>'],
    ['看 https://exa', '<p>看 <a href=>https://exa</a></p>'],
    ['看 https://exa.', '<p>看 <a href=>https://exa.</a></p>'],
    ['see https://a.com/pa', '<p>see <a href=>https://a.com/pa</a></p>'],
    // An underline of one dash would make a heading.
    ['text\n-', '<p>text</p>'],
    ['text\n- a\n2', '<p>text</p><ul><li><p>a</p></li></ul>'],
    ['- a\n  `co', '<ul><li><p>a\n<code>co</code></p></li></ul>'],
    ['text\n- 1', '<p>text</p>'],
    ['text\n- [x] **', '<p>text</p>'],
    ['```\na\n``', '<pre>a</pre>'],
    ['text\n| a | b |\n|--', '<p>text</p>'],
    [
      '|a|b|\n|-|-|\n|**x',
      '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td><strong>x</strong></td><td></td></tr></tbody></table>',
    ],
  ])('%j', (text, expected) => {
    expect(markup(grow(new MarkdownDocument(() => 0), text))).toBe(expected);
  });
});

describe('cut at every character, an answer ends as if it had come at once', () => {
  const long = '这一段足够长，使文本被切成几段。'.repeat(16);
  test.each([
    ['everything', sampleAnswer],
    [
      'definitions at the end',
      `See [a] and [^1].\n\n${long}\n\n${long}\n\n[a]: https://b.com\n[^1]: note`,
    ],
    [
      'a list with code and gaps',
      `- a\n\n  \`\`\`\n  ${long}\n\n  x\n  \`\`\`\n\n- \`\`\`\n  ${long}\n\n  y\n\n\`\`\`\nz\n\n${long}\n\n# no heading\n\`\`\`\n`,
    ],
    ['Windows line ends', `${long}\r\n\r\n## b\r\n\r\n${long}\r\n\r\n- c\r\n`],
  ])('%s', (_, text) => {
    const document = new MarkdownDocument(() => 0);
    for (let length = 1; length <= text.length; length++) grow(document, text.slice(0, length));
    const once = parse(MarkdownTableRepair.apply(text.replaceAll('\r\n', '\n')));
    expect(document.update({ kind: 'answer', text, streaming: false })).toEqual(once);
  });
});

test('no word that has been shown goes away again, and no block turns into another one', () => {
  const document = new MarkdownDocument(() => 0);
  const words = (text: string) => text.replace(/[^\p{L}\p{N}]/gu, '');
  let shown = { text: '', tags: '' };
  for (let length = 1; length <= sampleAnswer.length; length++) {
    const blocks = grow(document, sampleAnswer.slice(0, length));
    const now = {
      text: words(blocks.map(textOf).join('')),
      tags: blocks.map((block) => `${block.tag} `).join(''),
    };
    expect(now.text.startsWith(shown.text)).toBe(true);
    expect(now.tags.startsWith(shown.tags)).toBe(true);
    shown = now;
  }
});

test('finished blocks stay the same objects', () => {
  const document = new MarkdownDocument(() => 0);
  const begun = grow(document, '# a\n\n- b\n- c\n\nd');
  const more = grow(document, '# a\n\n- b\n- c\n\nd **e**\n\nf');
  expect(more.slice(0, 2)).toEqual(begun.slice(0, 2));
  expect(more[0]).toBe(begun[0]);
  expect(more[1]).toBe(begun[1]);
  const longer = grow(document, '# a\n\n- b\n- c\n- g\n');
  expect(longer[1]?.children[0]).toBe(begun[1]?.children[0]);
});

test.each([
  ['answer', '<p>D:_work</p><table>'],
  ['document', '<p>D:\\_work</p><table>'],
  ['message', '<p>D:\\_work</p><p>'],
] as const)('a lone backslash and a broken table in a text of the kind %j', (kind, expected) => {
  const source = { text: 'D:\\_work\n\n|a|b|\n|-|', kind, streaming: false };
  expect(markup(new MarkdownDocument(() => 0).update(source))).toContain(expected);
});
