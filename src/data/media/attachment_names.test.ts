/*
 * Tables of inputs and expected results pin down how an address becomes a cache key and how a
 * received name becomes one fit for a path. Both are pure functions, so the cases need no setup
 * and share only the key from which a fallback name is built.
 */
import { expect, test } from 'vitest';
import { deriveCacheKey, hashKey } from './attachment_key';
import { sanitizeFileName } from './safe_file_name';

// Decoding happens once, so "%252e" ends as "%2e"; and ".." is refused only as a whole segment,
// which lets "a..b" pass.
test.each([
  [' /uploads/a%20b/c.txt?v=1 ', '/uploads/a b/c.txt'],
  ['/uploads/图#top?x', '/uploads/图'],
  ['HTTPS://files.test:8443/uploads/x/y.pdf?mt=1#p2', '/uploads/x/y.pdf'],
  ['/uploads/%252e%252e/a', '/uploads/%2e%2e/a'],
  ['/uploads/a..b/..c', '/uploads/a..b/..c'],
  ['/uploads/a/', undefined],
  ['/uploads/../api/me', undefined],
  ['/uploads/%2E%2E/api/me', undefined],
  ['https://files.test/uploads/x/../y.pdf', undefined],
  ['https://files.test:port/uploads/y.pdf', undefined],
  ['https://files.test/avatars/y.pdf', undefined],
  ['//files.test/uploads/y.pdf', undefined],
  ['/uploads/100%.txt', undefined],
  ['file://local-c-1', undefined],
  ['uploads/a', undefined],
  ['', undefined],
])('the cache key of %j is %j', (url, key) => expect(deriveCacheKey(url)).toBe(key));

const key = '/uploads/x/photo.JPG';
const hash = hashKey(key).slice(0, 16);

// The limit is 200 bytes: ".txt" leaves 196, room for 65 characters of three bytes (195).
test.each([
  ['报告 1.pdf', '报告 1.pdf'],
  ['a/b\\c', 'a_b_c'],
  ['../../etc/passwd', '____etc_passwd'],
  ['....', '__'],
  [' \n.hidden ', '_hidden'],
  ['\u0000 \u007f\t', `${hash}.jpg`],
  [`${'a'.repeat(296)}.txt`, `${'a'.repeat(196)}.txt`],
  [`${'图'.repeat(100)}.txt`, `${'图'.repeat(65)}.txt`],
  [`${'🦊'.repeat(60)}`, '🦊'.repeat(50)],
  [`a.${'b'.repeat(300)}`, `a.${'b'.repeat(198)}`],
])('a file called %j is kept as %j', (name, safe) => {
  expect(sanitizeFileName(name, key)).toBe(safe);
});

test('an extension that is none is not taken from the key', () => {
  expect(sanitizeFileName('', '/uploads/x/a.tar-gz')).toMatch(/^[0-9a-f]{16}$/);
});
