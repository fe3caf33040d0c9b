/*
 * Runs the real store and repository over a storage in memory and a fake server client, so that
 * the value the app follows can be compared with what the next start would read. Several tests
 * hold back or fail the server's answer to a logout, because the device must forget the login
 * without it and a late answer must not end a newer sign-in. The others cover refused logins,
 * unreadable storage and changes to the member's own profile.
 */
import { expect, test, vi } from 'vitest';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { UserCard, UserUpdatedUser } from '../../protocol/user_card';
import { AuthRepository, readPersisted, type StoredAuth } from './auth_repository';
import { AuthStore } from './auth_store';

const ada: StoredAuth = {
  memberId: 'm1',
  token: 't1',
  account: 'ada',
  name: '阿达',
  avatar: 'a.png',
};

function storeWith(stored: StoredAuth | undefined) {
  // The keys carry the same prefix that the repository uses, or `readPersisted` would not find the
  // login. With nothing stored the map starts empty, so a size of 0 later on shows that no key was
  // left behind.
  const storage = new MemoryKeyValueStorage(
    Object.entries(stored ?? {}).map(([field, value]) => [`kelvo.auth.${field}`, value]),
  );
  const client = {
    login: vi.fn(async (account: string) => ({
      token: `token of ${account}`,
      user: UserCard.of({ id: `id of ${account}`, account, name: account, avatar: '' }),
    })),
    register: vi.fn(),
    logout: vi.fn(async (_registrationId?: string) => {}),
  };
  const store = new AuthStore({
    stored,
    repository: new AuthRepository(storage, client),
    registrationId: () => 'r1',
  });
  return { store, storage, client };
}

test('a login lasts until the member signs out, whether the server hears of it or not', async () => {
  const { store, storage, client } = storeWith(undefined);
  expect(store.value.loggedIn).toBe(false);
  await store.login('bo', 'secret');
  expect(store.value).toMatchObject({ loggedIn: true, memberId: 'id of bo', token: 'token of bo' });
  // The server's card has an empty avatar; saving deletes empty fields, so it reads back as
  // undefined.
  expect(await readPersisted(storage)).toEqual({
    memberId: 'id of bo',
    token: 'token of bo',
    account: 'bo',
    name: 'bo',
    avatar: undefined,
  });

  // The repository swallows this rejection, so the store still gets to the step that sets the
  // signed-out value.
  client.logout.mockRejectedValueOnce(new Error('no network'));
  await store.logout();
  expect(client.logout).toHaveBeenCalledWith('r1');
  expect([store.value, storage.values.size]).toEqual([{ loggedIn: false }, 0]);
});

test('who closes the app before the server has answered the logout has left all the same', async () => {
  const { store, storage, client } = storeWith(ada);
  client.logout.mockReturnValueOnce(new Promise(() => {}));
  // Not awaited, since this logout never settles. The deletes are asked for before `logout` first
  // waits, so the reads that follow already find nothing.
  void store.logout();
  expect(await readPersisted(storage)).toBeUndefined();
});

test('a refused login changes nothing', async () => {
  const { store, storage, client } = storeWith(undefined);
  client.login.mockRejectedValueOnce(new Error('wrong password'));
  await expect(store.login('bo', 'x')).rejects.toThrow('wrong password');
  expect([store.value.loggedIn, storage.values.size]).toEqual([false, 0]);
});

test('a slow logout does not end the sign-in that came after it', async () => {
  const { store, storage, client } = storeWith(ada);
  let answer = () => {};
  client.logout.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const logout = store.logout();
  // Signs out at once while the first logout still waits. When its answer comes, the current token
  // is `token of bo` and no longer `t1`, so the store leaves the value alone.
  store.forceLogout();
  await store.login('bo', 'secret');
  answer();
  await logout;
  expect(store.value.memberId).toBe('id of bo');
  expect((await readPersisted(storage))?.token).toBe('token of bo');
});

test('nor does a logout whose answer comes while the next login is being stored', async () => {
  const { store, storage, client } = storeWith(ada);
  let answer = () => {};
  client.logout.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const logout = store.logout();
  store.forceLogout();
  // Bound before the spy takes its place; calling `storage.write` inside the mock would call the
  // mock again.
  const write = storage.write.bind(storage);
  vi.spyOn(storage, 'write').mockImplementation(async (key, value) => {
    await write(key, value);
    // Lets the old logout finish between a write and the end of the save, when the store has not
    // yet entered the new login. A logout that deleted keys after the server's answer would wipe
    // the token here.
    answer();
    await logout;
  });
  await store.login('bo', 'secret');
  expect((await readPersisted(storage))?.token).toBe('token of bo');
});

test('a storage that cannot be read gives no login and loses none', async () => {
  const { storage } = storeWith(ada);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const read = vi.spyOn(storage, 'read').mockRejectedValue(new Error('sealed'));
  expect(await readPersisted(storage)).toBeUndefined();
  read.mockRestore();
  expect(await readPersisted(storage)).toEqual(ada);
  // An empty token counts as no login, even with the member's id still stored.
  await storage.write('kelvo.auth.token', '');
  expect(await readPersisted(storage)).toBeUndefined();
});

test.each([
  ['a new name', { displayName: '艾达', avatar: 'a.png' }, { name: '艾达', avatar: 'a.png' }],
  ['no name', { avatar: 'b.png' }, { name: '阿达', avatar: 'b.png' }],
  ['no picture', { displayName: '阿达' }, { name: '阿达', avatar: undefined }],
])('the own profile follows an update with %s', async (_, update, expected) => {
  // A missing name falls back to the known one, but a missing picture is taken as removed and its
  // key is deleted.
  const { store, storage } = storeWith(ada);
  store.applyUserUpdated(UserUpdatedUser.of({ id: 'm1', ...update }));
  expect(store.value).toMatchObject({ ...expected, token: 't1' });
  expect(await readPersisted(storage)).toMatchObject(expected);
});

test('what stood below the name is there at the next start, and not for the next member', async () => {
  const { store, storage } = storeWith(ada);
  store.keep({ signature: '慢慢来', orgNames: '云山、启屿' });
  // An empty text differs from the known one, so it is kept and its key deleted; the signature,
  // which this call does not name, stays.
  store.keep({ orgNames: '' });
  expect(await readPersisted(storage)).toEqual({ ...ada, signature: '慢慢来' });
  await store.logout();
  await store.login('bo', 'secret');
  expect((await readPersisted(storage))?.signature).toBeUndefined();
});

test('an update of someone else, or with nothing new, is none', () => {
  const { store, storage } = storeWith({
    memberId: 'm1',
    token: 't1',
    name: '阿达',
    avatar: '',
  });
  const changed = vi.fn();
  store.listen(changed);
  const written = vi.spyOn(storage, 'write');
  for (const id of ['m2', '']) {
    store.applyUserUpdated(UserUpdatedUser.of({ id, displayName: '别人' }));
  }
  // The update has no avatar and the stored one is empty. `keep` treats both as the same, so with
  // an equal name nothing is left to announce or write.
  store.applyUserUpdated(UserUpdatedUser.of({ id: 'm1', displayName: '阿达' }));
  expect(changed).not.toHaveBeenCalled();
  expect(written).not.toHaveBeenCalled();
});
