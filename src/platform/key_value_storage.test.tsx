/*
 * Runs the sealed storage on the browser's own IndexedDB and WebCrypto, with nothing mocked. Tests
 * that store something take a database name of their own, so no key or value passes from one to
 * another. Where the storage's answers alone would prove too little, `ask` goes past it to the raw
 * records, to look at them or to plant one.
 */
import { expect, test } from 'vitest';
import { openKeyValueStorage, SealedKeyValueStorage } from './key_value_storage';

const freshName = () => `test-${crypto.randomUUID()}`;

/** Asks the database itself. */
function ask<Answer>(
  name: string,
  store: 'keys' | 'values',
  question: (store: IDBObjectStore) => IDBRequest<Answer>,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    // Without a version this opens the database as it is. The storage must have made it before: an
    // unknown name would give an empty database without the stores.
    const opening = indexedDB.open(name);
    opening.onerror = reject;
    opening.onsuccess = () => {
      const db = opening.result;
      const asking = db.transaction(store, 'readwrite');
      const asked = question(asking.objectStore(store));
      asking.onabort = reject;
      asking.oncomplete = () => {
        db.close();
        resolve(asked.result);
      };
    };
  });
}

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

  const [sealed] = await ask(name, 'values', (values) => values.getAll());
  // Latin-1 gives each byte a character, so ASCII text left unsealed would be found.
  const stored = new TextDecoder('latin1').decode(sealed.data);
  expect(stored).not.toContain('secret-token');
  const key: CryptoKey = await ask(name, 'keys', (keys) => keys.get('seal'));
  await expect(crypto.subtle.exportKey('raw', key)).rejects.toThrow();
});

test('operations take effect in the order in which they were asked for', async () => {
  const storage = new SealedKeyValueStorage(freshName());
  // The long value takes time to seal. Without the queue the delete, which seals nothing, could
  // overtake the write.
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
  // Each reads what the other sealed, which works only if both kept the same key.
  expect([await tabs[0].read('k1'), await tabs[1].read('k0')]).toEqual(['v1', 'v0']);
});

test('a damaged value fails its read instead of passing for an absent one', async () => {
  const name = freshName();
  const storage = new SealedKeyValueStorage(name);
  await storage.write('a', '1');
  const sealed = await ask(name, 'values', (values) => values.get('a'));
  // The seal is bound to the name 'a', so the same bytes fail under 'b'.
  await ask(name, 'values', (values) => values.put(sealed, 'b'));
  await expect(storage.read('b')).rejects.toThrow();
  expect(await storage.read('a')).toBe('1');
});

test('this page has a sealed storage', async () => {
  expect(await openKeyValueStorage()).toBeInstanceOf(SealedKeyValueStorage);
});
