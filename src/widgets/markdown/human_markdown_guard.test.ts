/*
 * Checks which typed messages count as markup, and that the characters of those that do not
 * survive parsing.
 */
import { expect, test } from 'vitest';
import { needsMarkdown } from './human_markdown_guard';
import { parse } from './markdown_parser';
import { inlineMarkup } from './test_markup';

// The first four and the last are settled before any parsing; the others pass the quick pattern
// and are decided by comparing the parsed text with the typed one, white space aside.
test.each([
  '',
  ' \n ',
  '明天 3 点开会，可以吗？',
  'one\n\ntwo\n\nthree',
  '5 * 3 = 15, snake_case_name',
  'C:\\temp\\new &amp; &copy; \\*',
  '    indented\nnext',
  'a sentence\n===',
  'a sentence\n--\nmore',
  '[note]: it stays',
  'a  \nb',
])('is plain text: %j', (text) => {
  expect(needsMarkdown(text)).toBe(false);
});

test.each([
  'a **bold** word',
  '`code`',
  '[a](https://b.com)',
  'see https://a.com',
  '- item',
  '1. item',
  '> quote',
  '# heading',
  '```\ncode\n```',
  '| a |\n|---|',
  'a sentence\n---',
  '[1]: https://a.com',
])('has markup: %j', (text) => {
  expect(needsMarkdown(text)).toBe(true);
});

test('beside real markup the rest stays as it was typed', () => {
  const text = '**a** \\* &amp;\n    b\n===\n[c]: d';
  expect(inlineMarkup(parse(text, { human: true }))).toBe(
    text.replace('**a**', '<strong>a</strong>'),
  );
});
