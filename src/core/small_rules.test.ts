import { expect, test } from 'vitest';
import * as BrandName from './brand_name';
import * as BreakpointResolver from './breakpoint_resolver';
import { asFileName } from './file_name';
import * as GlyphUtil from './glyph_util';
import { partsOf } from './marked_parts';
import * as TimeStampUtil from './time_stamp_util';

test.each([
  ['Ada', 'A'],
  ['启屿', '启'],
  ['🦊 fox', '🦊'],
  ['', ''],
])('the glyph of %j is %j', (name, glyph) => expect(GlyphUtil.glyphOf(name)).toBe(glyph));

test.each([
  [600, 1000, 'pad'],
  [1000, 600, 'pad'],
  [599.9, 2000, 'phone'],
])('%d by %d is a %s', (width, height, form) =>
  expect(BreakpointResolver.resolve({ width, height })).toBe(form),
);

test.each([
  [['zh-Hans-CN', 'en-US'], true],
  [['en-GB', 'zh-CN'], false],
  [['fr-FR', 'de-DE'], false],
  [['fr-FR', 'zh-TW'], true],
])('%j reads Chinese: %s', (locales, zh) => expect(BrandName.isZh(locales)).toBe(zh));

test.each([
  ['photo\u202egnp.apk', 'photognp.apk'],
  ['\u2066a\u2069\u202a\u202b\u202c\u202d.pdf', 'a.pdf'],
  ['תמונה 图片.png', 'תמונה 图片.png'],
  [7, undefined],
])('the file name %j shows as %j', (name, shown) => expect(asFileName(name)).toBe(shown));

test.each([
  ['xAbyab', 'aB', 'x[Ab]y[ab]'],
  ['aaa', 'aa', '[aa]a'],
  // Its small letter is longer than itself.
  ['İstanbul 导出', '导', 'İstanbul [导]出'],
  ['1+1=2 (a|b)', '1+1', '[1+1]=2 (a|b)'],
  ['C:\\temp [x]', '\\temp [', 'C:[\\temp []x]'],
  ['整句', '', '整句'],
])('in %j, the matches of %j stand out', (text, query, expected) => {
  const shown = partsOf(text, query).map((part) => (part.isMatch ? `[${part.text}]` : part.text));
  expect(shown.join('')).toBe(expected);
});

test('dates are padded', () => {
  expect(TimeStampUtil.formatDateTime(new Date(2024, 2, 5, 9, 7, 3).getTime())).toBe(
    '2024-03-05 09:07:03',
  );
});
