/*
 * Checks how lock records are read from storage and how PINs are matched against them, using a
 * storage in memory. The reading tests put raw text under the lock's key and look at what comes
 * back, damaged text and a failed read included. The PIN tests go through a store whose change
 * callback does nothing.
 */
import { createHmac } from 'node:crypto';
import { expect, test } from 'vitest';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { AppLockStore } from './app_lock_store';
import { appLockKey } from './stored_app_lock';

const whole = { memberId: 'm1', salt: 'AAAA', hash: 'ff', biometric: true, failures: 1 };

function read(stored: string) {
  return AppLockStore.readPersisted(new MemoryKeyValueStorage([[appLockKey, stored]]), 'm1');
}

// The number 5 is no valid `clearing` and is dropped, yet the rest of the record stays usable.
// `toEqual` ignores a key whose value is undefined, so the result still equals `whole`.
test.each([
  ['', undefined],
  [JSON.stringify(whole), whole],
  [JSON.stringify({ ...whole, clearing: 'forgotPin' }), { ...whole, clearing: 'forgotPin' }],
  [JSON.stringify({ ...whole, clearing: 5 }), whole],
])('a stored record is read: %s', async (stored, record) => {
  expect(await read(stored)).toEqual(record);
});

// The first text makes `JSON.parse` throw, while the others parse and are turned down by
// `recordFromJson`. Both ways end in the record that signs the member out.
test.each([
  '{',
  '[]',
  JSON.stringify({ ...whole, biometric: 'true' }),
  JSON.stringify({ ...whole, failures: 2.5 }),
  JSON.stringify({ ...whole, memberId: '' }),
])('a damaged record does not open the app: %s', async (stored) => {
  const record = await read(stored);
  expect(record).toMatchObject({ memberId: 'm1', clearing: 'forgotPin' });
  const store = new AppLockStore(new MemoryKeyValueStorage(), () => {});
  expect(record && (await store.matches(record, ''))).toBe(false);
});

test('one failed read is tried again', async () => {
  const storage = new MemoryKeyValueStorage([[appLockKey, JSON.stringify(whole)]]);
  const read = storage.read.bind(storage);
  let reads = 0;
  // Only the first call rejects; the second finds `reads` at 1 and goes to the real method, bound
  // above before it is replaced here.
  storage.read = (key) => (reads++ === 0 ? Promise.reject(new Error('busy')) : read(key));
  expect(await AppLockStore.readPersisted(storage, 'm1')).toEqual(whole);
});

test('a PIN fits only its own record, and is nowhere in what is stored', async () => {
  const storage = new MemoryKeyValueStorage();
  const store = new AppLockStore(storage, () => {});
  const record = await store.create('m1', '4711');
  const again = await store.create('m1', '4711');
  expect(again.salt).not.toBe(record.salt);
  expect(again.hash).not.toBe(record.hash);
  expect(await store.matches(record, '4711')).toBe(true);
  expect(await store.matches(record, '4712')).toBe(false);
  // The same PIN under another salt gives another hash, so salt and hash must be kept as a pair.
  expect(await store.matches({ ...record, salt: again.salt }, '4711')).toBe(false);
  expect(store.isOutdated(record)).toBe(false);

  // A new PIN sets the failures from 3 back to 0 but leaves the biometric setting alone.
  const next = await store.rekey({ ...record, biometric: true, failures: 3 }, '0815');
  expect(next).toMatchObject({ biometric: true, failures: 0 });
  expect(await store.matches(next, '4711')).toBe(false);
  await store.save({ ...record, salt: '', hash: '' });
  expect(storage.values.get(appLockKey)).not.toContain('4711');
});

test('hashes of the first kind are still read, and known as such', async () => {
  const salt = 'MDEyMzQ1Njc4OWFiY2RlZg==';
  // The older hash is an HMAC keyed with the salt's base64 text as it stands, not with the bytes
  // it encodes.
  const hash = createHmac('sha256', salt).update('4711').digest('hex');
  const store = new AppLockStore(new MemoryKeyValueStorage(), () => {});
  const record = { ...whole, salt, hash };
  expect(await store.matches(record, '4711')).toBe(true);
  expect(await store.matches(record, '4712')).toBe(false);
  expect(store.isOutdated(record)).toBe(true);
});
