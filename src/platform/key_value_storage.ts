/**
 * Small texts that outlive the page and that other programs must not read. Operations take effect
 * in the order in which they are asked for, awaited or not.
 */
export interface KeyValueStorage {
  read(key: string): Promise<string | undefined>;
  write(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
  readAll(): Promise<ReadonlyMap<string, string>>;
}

interface Sealed {
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

/** Milliseconds that the browser has to open its database. */
const patience = 5000;

/** The storage of this browser; where it has none or refuses it, one that forgets with the page. */
export async function openKeyValueStorage(): Promise<KeyValueStorage> {
  // An address without https has no WebCrypto, `localhost` excepted.
  if (globalThis.crypto?.subtle) {
    const storage = new SealedKeyValueStorage();
    const opened = storage.open().then(
      () => true,
      () => false,
    );
    const silence = new Promise<boolean>((resolve) => setTimeout(resolve, patience, false));
    if (await Promise.race([opened, silence])) {
      // Else the browser may throw the login away when the device runs short of space.
      navigator.storage.persist().catch(() => {});
      return storage;
    }
  }
  console.warn('[storage] what would be stored lasts only as long as this page');
  return new MemoryKeyValueStorage();
}

/**
 * Values in IndexedDB, each sealed under a key that the browser never hands out. A value that
 * cannot be unsealed fails its read: it must not pass for one that was never written.
 */
export class SealedKeyValueStorage implements KeyValueStorage {
  readonly #name: string;
  #opened: Promise<{ db: IDBDatabase; key: CryptoKey }> | undefined;
  #last: Promise<unknown> = Promise.resolve();

  constructor(name = 'kelvo-sealed') {
    this.#name = name;
  }

  /** Every call does so by itself; this tells whether it can. */
  async open(): Promise<void> {
    await this.#open();
  }

  read(key: string): Promise<string | undefined> {
    return this.#inTurn(async () => {
      const { db, key: seal } = await this.#open();
      const values = db.transaction('values').objectStore('values');
      const sealed: Sealed | undefined = await answerOf(values.get(key));
      return sealed && unsealText(seal, key, sealed);
    });
  }

  write(key: string, value: string): Promise<void> {
    return this.#inTurn(async () => {
      const { db, key: seal } = await this.#open();
      const sealed = await sealText(seal, key, value);
      await change(db, 'values', (values) => values.put(sealed, key));
    });
  }

  delete(key: string): Promise<void> {
    return this.#inTurn(async () => {
      const { db } = await this.#open();
      await change(db, 'values', (values) => values.delete(key));
    });
  }

  readAll(): Promise<ReadonlyMap<string, string>> {
    return this.#inTurn(async () => {
      const { db, key: seal } = await this.#open();
      const store = db.transaction('values').objectStore('values');
      const [names, values] = await Promise.all([
        answerOf(store.getAllKeys() as IDBRequest<string[]>),
        answerOf<Sealed[]>(store.getAll()),
      ]);
      const texts = await Promise.all(
        values.map((sealed, i) => unsealText(seal, names[i] as string, sealed)),
      );
      return new Map(texts.map((value, i) => [names[i] as string, value]));
    });
  }

  /** Sealing takes a while, in which a later delete would overtake an earlier write. */
  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const run = this.#last.then(work);
    this.#last = run.catch(() => {});
    return run;
  }

  #open() {
    this.#opened ??= this.#connect().catch((error) => {
      this.#opened = undefined;
      throw error;
    });
    return this.#opened;
  }

  async #connect() {
    const opening = indexedDB.open(this.#name, 1);
    opening.onupgradeneeded = () => {
      opening.result.createObjectStore('keys');
      opening.result.createObjectStore('values');
    };
    const db = await answerOf(opening);
    // The browser has closed it, as when the member clears what is stored.
    db.onclose = () => {
      this.#opened = undefined;
    };
    const key = await answerOf(db.transaction('keys').objectStore('keys').get('seal'));
    return { db, key: key ?? (await makeSealKey(db)) };
  }
}

/** Forgets with the page: for tests, and where nothing can be sealed. */
export class MemoryKeyValueStorage implements KeyValueStorage {
  readonly values: Map<string, string>;

  constructor(values: Iterable<readonly [string, string]> = []) {
    this.values = new Map(values);
  }

  async read(key: string): Promise<string | undefined> {
    return this.values.get(key);
  }

  async write(key: string, value: string): Promise<void> {
    this.values.set(key, value);
  }

  async delete(key: string): Promise<void> {
    this.values.delete(key);
  }

  async readAll(): Promise<ReadonlyMap<string, string>> {
    return new Map(this.values);
  }
}

function answerOf<Answer>(request: IDBRequest<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Resolves when the change is stored. */
function change(db: IDBDatabase, name: string, act: (store: IDBObjectStore) => void) {
  return new Promise<void>((resolve, reject) => {
    const writing = db.transaction(name, 'readwrite');
    writing.oncomplete = () => resolve();
    writing.onabort = () => reject(writing.error);
    act(writing.objectStore(name));
  });
}

async function makeSealKey(db: IDBDatabase): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // Two tabs may open the app for the first time at once: the key stored first is everybody's.
  let kept = made;
  await change(db, 'keys', (keys) => {
    const first = keys.get('seal');
    first.onsuccess = () => {
      if (first.result) kept = first.result;
      else keys.put(made, 'seal');
    };
  });
  return kept;
}

async function sealText(seal: CryptoKey, name: string, value: string): Promise<Sealed> {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const data = await crypto.subtle.encrypt(cipher(name, iv), seal, new TextEncoder().encode(value));
  return { iv, data };
}

async function unsealText(seal: CryptoKey, name: string, { iv, data }: Sealed): Promise<string> {
  return new TextDecoder().decode(await crypto.subtle.decrypt(cipher(name, iv), seal, data));
}

/** Bound to the entry's name, so that a value moved under another name does not open. */
function cipher(name: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: 'AES-GCM', iv, additionalData: new TextEncoder().encode(name) };
}
