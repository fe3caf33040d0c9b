import { expect, test } from 'vitest';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { MeThemePref, readPersisted } from './theme_pref';

test('a choice is found again; following the system leaves nothing behind', async () => {
  const storage = new MemoryKeyValueStorage();
  const pref = new MeThemePref('system', storage);
  pref.choose('dark');
  expect(await readPersisted(storage)).toBe('dark');
  pref.choose('system');
  expect(storage.values.size).toBe(0);
});

test('what cannot be read follows the system', async () => {
  expect(await readPersisted(new MemoryKeyValueStorage([['kelvo_theme', 'Dark']]))).toBe('system');
});
