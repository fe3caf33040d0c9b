import type { RunningServer } from '../../server/start_server';
import { orgsOf } from '../../server/world/orgs';

/** What the app's storage holds of a member who has been using it; for `storeTexts`. */
export function storedLogin(server: RunningServer, account: string) {
  const { token, user } = server.signIn.open(account, 'demo1234');
  return {
    'kelvo.auth.memberId': user.id,
    'kelvo.auth.token': token,
    'kelvo.auth.account': user.account,
    'kelvo.auth.name': user.name,
    'kelvo.auth.signature': server.world.user(user.id).signature ?? '',
    'kelvo.auth.orgNames': orgsOf(server.world, user.id)
      .map(({ name }) => name)
      .join('、'),
  };
}

/** Runs in the page: puts texts into the app's sealed storage, which must still be empty. */
export async function storeTexts(texts: Readonly<Record<string, string>>): Promise<void> {
  const opening = indexedDB.open('kelvo-sealed', 1);
  opening.onupgradeneeded = () => {
    opening.result.createObjectStore('keys');
    opening.result.createObjectStore('values');
  };
  await new Promise((resolve, reject) => {
    opening.onsuccess = resolve;
    opening.onerror = reject;
  });
  const seal = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  const bytes = new TextEncoder();
  const sealed = await Promise.all(
    Object.entries(texts).map(async ([name, text]) => {
      const iv = crypto.getRandomValues(new Uint8Array(12));
      const cipher = { name: 'AES-GCM', iv, additionalData: bytes.encode(name) };
      const data = await crypto.subtle.encrypt(cipher, seal, bytes.encode(text));
      return { name, value: { iv, data } };
    }),
  );
  const write = opening.result.transaction(['keys', 'values'], 'readwrite');
  write.objectStore('keys').put(seal, 'seal');
  for (const { name, value } of sealed) write.objectStore('values').put(value, name);
  await new Promise((resolve, reject) => {
    write.oncomplete = resolve;
    write.onabort = reject;
  });
  opening.result.close();
}
