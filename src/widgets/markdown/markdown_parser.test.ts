import { describe, expect, test } from 'vitest';
import { processorSeconds } from '../../core/testing/processor_seconds';
import { KelvoMarkdownMention } from './kelvo_markdown_mention';
import { parse } from './markdown_parser';
import { inlineMarkup, markup } from './test_markup';

const inline = (text: string) => inlineMarkup(parse(text));

describe('emphasis', () => {
  test.each([
    ['**中文。**中文', '<strong>中文。</strong>中文'],
    ['中文**「引用」**中文', '中文<strong>「引用」</strong>中文'],
    ['这是**“重点”**内容', '这是<strong>“重点”</strong>内容'],
    ['*中文。*中文 한국어**(강조)**는', '<em>中文。</em>中文 한국어<strong>(강조)</strong>는'],
    ['~~删除。~~后文', '<del>删除。</del>后文'],
    ['~删除~', '~删除~'],
    ['foo**bar**baz', 'foo<strong>bar</strong>baz'],
    ['foo__bar__baz 中文__强调__中文', 'foo__bar__baz 中文__强调__中文'],
    ['“__强调__”', '“<strong>强调</strong>”'],
    ['**Latin.**word', '**Latin.**word'],
    // Below U+1100 nothing counts as Chinese.
    ['**x.**é', '**x.**é'],
    // U+FE01 makes the quote a wide one.
    ['**“a”\ufe01**b', '<strong>“a”\ufe01</strong>b'],
    ['**“a”**b', '**“a”**b'],
    // An ideograph with a variation selector is still one.
    ['葛\u{e0100}**（a）**b', '葛\u{e0100}<strong>（a）</strong>b'],
    // The ideographic space is white space.
    ['**a\u3000**b', '**a\u3000**b'],
    ['𠀀**「a」**b', '𠀀<strong>「a」</strong>b'],
  ])('%s', (text, expected) => {
    expect(inline(text)).toBe(expected);
  });
});

describe('bare addresses', () => {
  const link = (text: string, to = text) => `<a href=${to}>${text}</a>`;
  test.each([
    ['www.example.com', link('www.example.com', 'http://www.example.com')],
    ['WWW.a.com', link('WWW.a.com', 'http://WWW.a.com')],
    ['see (https://a.com/x).', `see (${link('https://a.com/x')}).`],
    ['https://a.com/x_(y)', link('https://a.com/x_(y)')],
    ['https://a.com/?a=b&amp;', `${link('https://a.com/?a=b')}&`],
    ['ftp://a.com, x', `${link('ftp://a.com')}, x`],
    ['见 https://a.com/x，然后', `见 ${link('https://a.com/x')}，然后`],
    [
      'https://a.com/中文（备注）',
      `${link('https://a.com/中文', 'https://a.com/%E4%B8%AD%E6%96%87')}（备注）`,
    ],
    ['**www.a.com**', `<strong>${link('www.a.com', 'http://www.a.com')}</strong>`],
    ['xhttps://a.com', 'xhttps://a.com'],
    ['http://localhost/x', 'http://localhost/x'],
    ['http://a_b.com', 'http://a_b.com'],
    ['me+1@a.example.com', link('me+1@a.example.com', 'mailto:me+1@a.example.com')],
    ['me@a.com_ me@a.com- me@a', 'me@a.com_ me@a.com- me@a'],
    ['[www.a.com](https://b.com)', link('www.a.com', 'https://b.com')],
  ])('%s', (text, expected) => {
    expect(inline(text)).toBe(expected);
  });
});

test('mentions are found by the longest name and only literally', () => {
  const { pattern } = new KelvoMarkdownMention(['', 'ab', 'abcd', 'x.y (z)'], new Map(), '');
  const read = (text: string) => inlineMarkup(parse(text, { human: true, mentions: pattern }));
  const tag = (token: string) => `<kelvo-mention>${token}</kelvo-mention>`;
  expect(read('hi@abcd @abc')).toBe(`hi${tag('@abcd')} ${tag('@ab')}c`);
  expect(read('@x.y (z)！@xxy (z)')).toBe(`${tag('@x.y (z)')}！@xxy (z)`);
  expect(read('**@ab**')).toBe(`<strong>${tag('@ab')}</strong>`);
  expect(read('me@ab.com')).toBe('<a href=mailto:me@ab.com>me@ab.com</a>');
  expect(new KelvoMarkdownMention([''], new Map(), '').pattern).toBeUndefined();
});

test('blocks', () => {
  const text = `3. one
   - [x] done
   - [ ] open
4. two

| a | b |
|:-:|---|
| \`x\\|y\` | 1<br>2 |

\`\`\`ts title
let a;
\`\`\`

Note[^n] and [ref].

[^n]: more *text*
[ref]: https://a.com`;
  expect(markup(parse(text))).toBe(
    '<ol start=3><li><p>one</p><ul><li checked=true><p>done</p></li><li checked=false><p>open</p></li></ul></li>' +
      '<li><p>two</p></li></ol>' +
      '<table><thead><tr><th align=center>a</th><th>b</th></tr></thead>' +
      '<tbody><tr><td align=center><code>x|y</code></td><td>1<br></br>2</td></tr></tbody></table>' +
      '<pre language=ts>let a;</pre>' +
      '<p>Note<sup>1</sup> and <a href=https://a.com>ref</a>.</p>' +
      '<footnotes><ol><li><p>more <em>text</em></p></li></ol></footnotes>',
  );
});

test('markup is text', () => {
  expect(inline('<b onclick="x()">a</b><script>')).toBe('<b onclick="x()">a</b><script>');
});

test('hostile texts take time in proportion to their length', () => {
  const parts = [
    'a@b.',
    'www.a',
    'a**',
    '*a_ ',
    '![a](',
    '[^a',
    '`a',
    '“**',
    '|a|\n|-|\n',
    '- a\n',
    '> ',
  ];
  const seconds = processorSeconds(() => {
    for (const part of parts) parse(part.repeat(50_000 / part.length), { growing: true });
    parse(`www.a.b${')'.repeat(50_000)}a`);
    parse(`a${'*'.repeat(50_000)}b`, { growing: true });
  });
  expect(seconds).toBeLessThan(20);
});
