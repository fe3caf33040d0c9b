/*
 * Checks the pure rules that turn shared items into entries, and the summary, reasons and size
 * labels made from these. Small builders make the items, and `entriesOf` wraps them in a batch
 * whose folder and time play no part.
 */
import { expect, test } from 'vitest';
import type { ShareItem } from './share_batch';
import * as ShareItemRule from './share_item_rule';

const mib = 1024 * 1024;
const text = (words: string): ShareItem => ({ kind: 'text', text: words });
/**
 * The default type is the unknown one, so unless a test names a type, the kind follows from the
 * file's ending.
 */
const file = (name: string, size = 1, mime = 'application/octet-stream'): ShareItem => ({
  kind: 'file',
  // Nobody makes files of a gigabyte for a test.
  file: { size } as Blob,
  name,
  mime,
});
const failed = (failKind: 'unreadable' | 'folder' | 'unsupported', name?: string): ShareItem => ({
  kind: 'failed',
  failKind,
  reason: '',
  name,
});
const entriesOf = (...items: ShareItem[]) =>
  ShareItemRule.entriesOf({ dir: 'd', createdAt: 0, items });

// The expected words are the kind and the block, with 'sent' where there is no block. Both limits
// are inclusive: a picture of exactly 50 MiB stays a picture and one byte more makes it a file,
// while a file is blocked only from one byte above 1024 MiB.
test.each<[string, ShareItem, string]>([
  ['an address', text(' HTTPS://Example.com/a '), 'link sent'],
  ['an address among words', text('看 https://example.com'), 'text sent'],
  ['a film without a type', file('Film.MOV'), 'video sent'],
  ['a photo of a kind that nobody can open', file('a.heic', 1, 'image/heic'), 'image unsupported'],
  ['a picture at the limit', file('a.png', 50 * mib, 'image/png'), 'image sent'],
  ['a larger picture', file('a.png', 50 * mib + 1, 'image/png'), 'file sent'],
  ['a gigabyte', file('a.zip', 1024 * mib), 'file sent'],
  ['more than a gigabyte', file('a.zip', 1024 * mib + 1), 'file oversize'],
  ['a file without an ending', file('Makefile', 1, 'image/png'), 'image unsupported'],
  ['a folder', failed('folder', 'a.png'), 'file folder'],
  ['a lost picture', failed('unreadable', 'a.png'), 'image unreadable'],
])('%s', (_, item, expected) => {
  const [entry] = entriesOf(item);
  expect(`${entry?.kind} ${entry?.block ?? 'sent'}`).toBe(expected);
});

test('blanks are nothing to send', () => {
  expect(entriesOf(text(' \n '))).toEqual([]);
  expect(ShareItemRule.summaryOf([])).toBe('');
});

test('a summary counts everything, but weighs only what is sent', () => {
  const pictures = [file('a.png', mib), file('b.png', mib / 2), file('c.png', mib / 2)];
  // The pictures add up to 1 + 0.5 + 0.5 = 2 MB. The program is counted as a file, but its 9 MB
  // are left out because it is blocked.
  expect(ShareItemRule.summaryOf(entriesOf(...pictures, file('x.exe', 9 * mib)))).toBe(
    '3 张图片、1 个文件 · 2 MB',
  );
});

test('the member is told what is left out, and why', () => {
  const bad = [file('a.zip', 2048 * mib), failed('unreadable'), failed('unreadable', 'b.png')];
  // The two unreadable items share one line although one of them has a name. With c.png there is
  // something left to send, so each line ends with the remark that the item is left out; without
  // it that ending is dropped.
  expect(ShareItemRule.reasonsOf(entriesOf(...bad, file('c.png')))).toEqual([
    '「a.zip」超过 1 GB 上限，不会发送',
    '2 项读不到了：来源 App 收回了访问权限，不会发送',
  ]);
  expect(ShareItemRule.reasonsOf(entriesOf(...bad))).toEqual([
    '「a.zip」超过 1 GB 上限',
    '2 项读不到了：来源 App 收回了访问权限',
  ]);
});

// Nothing is shown as less than 1 KB, and 1536 bytes are 1.5 KB, rounded to 2. Whole megabytes
// lose their '.0', gigabytes keep it.
test.each([
  [0, '1 KB'],
  [1536, '2 KB'],
  [mib, '1 MB'],
  [2.5 * mib, '2.5 MB'],
  [1024 * mib, '1.0 GB'],
])('%i bytes are %s', (bytes, label) => {
  expect(ShareItemRule.sizeLabel(bytes)).toBe(label);
});
