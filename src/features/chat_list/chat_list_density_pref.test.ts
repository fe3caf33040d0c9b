/*
 * Checks how the densities for wide and narrow windows are read, stepped through and written back,
 * against an in-memory storage whose answer can be held back. The stored text is the wide density,
 * a comma, and the narrow one; a pair that equals the defaults leaves no entry at all.
 */
import { expect, test } from 'vitest';
import type { KeyValueStorage } from '../../platform/key_value_storage';
import { bucketOf, ChatListDensityPref, readPersisted } from './chat_list_density_pref';

const key = 'kelvo_chat_list_density';

class Storage implements KeyValueStorage {
  readonly values = new Map<string, string>();
  /** What a read waits for. */
  ready: Promise<void> = Promise.resolve();
  constructor(stored?: string) {
    if (stored !== undefined) this.values.set(key, stored);
  }
  async read(name: string) {
    // Looked up before the wait, so a held-back read still answers with the value from the time of
    // the call, whatever is written meanwhile.
    const value = this.values.get(name);
    await this.ready;
    return value;
  }
  async write(name: string, value: string) {
    this.values.set(name, value);
  }
  async delete(name: string) {
    this.values.delete(name);
  }
  async readAll() {
    return this.values;
  }
}

test.each([
  [undefined, 'full', 'compact'],
  ['avatar,compact', 'avatar', 'compact'],
  ['compact', 'compact', 'compact'],
  ['bogus,avatar', 'full', 'avatar'],
  ['avatar,compact,full', 'avatar', 'compact'],
])('stored as %s', async (stored, wide, narrow) => {
  const storage = new Storage(stored);
  expect(await readPersisted(storage)).toEqual({ wide, narrow });
});

test('steps through all densities; what is back at the default is not stored', async () => {
  const storage = new Storage();
  const pref = new ChatListDensityPref(storage, { wide: 'full', narrow: 'compact' });
  const seen: (string | undefined)[] = [];
  for (let i = 0; i < 3; i++) {
    await pref.cycle('wide');
    seen.push(storage.values.get(key));
  }
  expect(seen).toEqual(['compact,compact', 'avatar,compact', undefined]);
});

test('a choice made before the storage has answered stays', async () => {
  const storage = new Storage('avatar,full');
  let answer = () => {};
  storage.ready = new Promise((resolve) => {
    answer = resolve;
  });
  const pref = new ChatListDensityPref(storage);
  // Writes full,avatar while the read is pending. The restore then takes wide from storage and
  // keeps narrow as chosen, which gives avatar,avatar and a second write.
  await pref.set('narrow', 'avatar');
  answer();
  await new Promise((resolve) => setTimeout(resolve));
  expect(pref.value).toEqual({ wide: 'avatar', narrow: 'avatar' });
  expect(storage.values.get(key)).toBe('avatar,avatar');
});

test('a window of 760 is wide', () => {
  expect([bucketOf({ width: 760 }), bucketOf({ width: 759.9 })]).toEqual(['wide', 'narrow']);
});
