/*
 * Checks how the server's document becomes an offer, which addresses are accepted for the package,
 * and how the check interval is read. The cases are judged from the running version 0.1.34.
 */
import { expect, test } from 'vitest';
import * as AppUpdateRule from './app_update_rule';

const place = { current: '0.1.34', server: 'https://our.server/' };
const judge = (shell: unknown) => AppUpdateRule.judge({ shell }, place);

test.each<[string, unknown, string | undefined]>([
  ['nothing published', null, undefined],
  ['the running version', { version: '0.1.34' }, undefined],
  ['an older one', { version: '0.1.9' }, undefined],
  ['a newer one', { version: ' 0.1.35 ' }, '0.1.35'],
  ['the lowest allowed is the running one', { version: '0.2.0', minVersion: '0.1.34' }, '0.2.0'],
  ['the running one is too old', { version: '0.3.0', minVersion: '0.2.0' }, '0.3.0 forced'],
  ['too old, but nothing newer published', { minVersion: '0.2.0' }, '0.2.0 forced'],
])('%s', (_, shell, expected) => {
  const offer = judge(shell);
  // Folds version and force into one text for the table; no offer stays undefined.
  expect(offer && `${offer.version}${offer.forced ? ' forced' : ''}`).toBe(expected);
});

test.each([
  [{ version: 'v1.0.0' }, '版本号不是 X.Y.Z：v1.0.0 / 0.1.34'],
  [{ minVersion: '1.0' }, '版本号不是 X.Y.Z：0.1.34 / 1.0'],
  [{ version: 2 }, 'shell 字段不是字符串'],
  ['x', 'shell 不是对象'],
])('%j is refused', (shell, message) => {
  // A string given to `toThrow` need only be part of the message.
  expect(() => judge(shell)).toThrow(message);
});

test.each([
  ['/files/a.apk', 'https://our.server/files/a.apk'],
  ['HTTPS://cdn.test/a.apk', 'HTTPS://cdn.test/a.apk'],
  ['files/a.apk', undefined],
  ['javascript:alert(1)', undefined],
  ['', undefined],
])('a package at "%s" is fetched from %s', (androidUrl, url) => {
  // 1.0.0 is newer than the running version, so there is an offer even where its address is
  // undefined.
  expect(judge({ version: '1.0.0', androidUrl })?.url).toBe(url);
});

test.each([
  [0, 60],
  ['30', 60],
  [2.5, 3],
  [30, 30],
])('an interval of %j is one of %i minutes', (checkIntervalMinutes, minutes) => {
  // 2.5 is rounded to 3; zero and the text '30' fall back to 60.
  expect(AppUpdateRule.interval({ checkIntervalMinutes })).toBe(minutes * 60_000);
});
