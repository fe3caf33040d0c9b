import { openDB } from 'idb';
import { expect, test } from 'vitest';
import { openKeyValueStorage, SealedKeyValueStorage } from './key_value_storage';

const freshName = () => `test-${crypto.randomUUID()}`;

test('values survive a reopen, and none lies in the database as it was written', async () => {
  const name = freshName();
  const storage = new SealedKeyValueStorage(name);
  await storage.write('kelvo.auth.token', 'secret-token-甲');
  await storage.write('kelvo_theme', 'dark');
  await storage.delete('kelvo_theme');

  const reopened = new SealedKeyValueStorage(name);
  expect(await reopened.read('kelvo.auth.token')).toBe('secret-token-甲');
  expect(await reopened.read('kelvo_theme')).toBeUndefined();
  expect([...(await reopened.readAll())]).toEqual([['kelvo.auth.token', 'secret-token-甲']]);

  const db = await openDB(name);
  const [sealed] = await db.getAll('values');
  const stored = new TextDecoder('latin1').decode(sealed.data);
  expect(stored).not.toContain('secret-token');
  const key: CryptoKey = await db.get('keys', 'seal');
  await expect(crypto.subtle.exportKey('raw', key)).rejects.toThrow();
  db.close();
});

test('operations take effect in the order in which they were asked for', async () => {
  const storage = new SealedKeyValueStorage(freshName());
  const asked = [
    storage.write('name', 'x'.repeat(2_000_000)),
    storage.delete('name'),
    storage.read('name'),
  ];
  expect((await Promise.all(asked))[2]).toBeUndefined();
});

test('two first openings at once end with one key', async () => {
  const name = freshName();
  const tabs = [new SealedKeyValueStorage(name), new SealedKeyValueStorage(name)] as const;
  await Promise.all(tabs.map((tab, i) => tab.write(`k${i}`, `v${i}`)));
  expect([await tabs[0].read('k1'), await tabs[1].read('k0')]).toEqual(['v1', 'v0']);
});

test('a damaged value fails its read instead of passing for an absent one', async () => {
  const name = freshName();
  const storage = new SealedKeyValueStorage(name);
  await storage.write('a', '1');
  const db = await openDB(name);
  await db.put('values', await db.get('values', 'a'), 'b');
  db.close();
  await expect(storage.read('b')).rejects.toThrow();
  expect(await storage.read('a')).toBe('1');
});

test('this page has a sealed storage', () => {
  expect(openKeyValueStorage()).toBeInstanceOf(SealedKeyValueStorage);
});
