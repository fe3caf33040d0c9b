import { type DBSchema, type IDBPDatabase, openDB } from 'idb';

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

interface Schema extends DBSchema {
  keys: { key: 'seal'; value: CryptoKey };
  values: { key: string; value: Sealed };
}

/** The storage of this browser; without encryption at hand, one that forgets with the page. */
export function openKeyValueStorage(): KeyValueStorage {
  // An address without https has no WebCrypto, `localhost` excepted.
  if (globalThis.crypto?.subtle) {
    // Else the browser may throw the login away when the device runs short of space.
    navigator.storage.persist().catch(() => {});
    return new SealedKeyValueStorage();
  }
  console.warn('[storage] no secure context: what would be stored lasts only as long as this page');
  return new MemoryKeyValueStorage();
}

/**
 * Values in IndexedDB, each sealed under a key that the browser never hands out. A value that
 * cannot be unsealed fails its read: it must not pass for one that was never written.
 */
export class SealedKeyValueStorage implements KeyValueStorage {
  readonly #name: string;
  #opened: Promise<{ db: IDBPDatabase<Schema>; key: CryptoKey }> | undefined;
  #last: Promise<unknown> = Promise.resolve();

  constructor(name = 'kelvo-sealed') {
    this.#name = name;
  }

  read(key: string): Promise<string | undefined> {
    return this.#inTurn(async () => {
      const { db, key: seal } = await this.#open();
      const sealed = await db.get('values', key);
      return sealed && unsealText(seal, key, sealed);
    });
  }

  write(key: string, value: string): Promise<void> {
    return this.#inTurn(async () => {
      const { db, key: seal } = await this.#open();
      await db.put('values', await sealText(seal, key, value), key);
    });
  }

  delete(key: string): Promise<void> {
    return this.#inTurn(async () => {
      const { db } = await this.#open();
      await db.delete('values', key);
    });
  }

  readAll(): Promise<ReadonlyMap<string, string>> {
    return this.#inTurn(async () => {
      const { db, key: seal } = await this.#open();
      const read = db.transaction('values');
      const [names, values] = await Promise.all([read.store.getAllKeys(), read.store.getAll()]);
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
    const db = await openDB<Schema>(this.#name, 1, {
      upgrade(fresh) {
        fresh.createObjectStore('keys');
        fresh.createObjectStore('values');
      },
      terminated: () => {
        this.#opened = undefined;
      },
    });
    return { db, key: (await db.get('keys', 'seal')) ?? (await makeSealKey(db)) };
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

async function makeSealKey(db: IDBPDatabase<Schema>): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // Two tabs may open the app for the first time at once: the key stored first is everybody's.
  const write = db.transaction('keys', 'readwrite');
  const first = await write.store.get('seal');
  if (!first) await write.store.put(made, 'seal');
  await write.done;
  return first ?? made;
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
