import type { KeyValueStorage } from '../platform/key_value_storage';

/**
 * The storage for start-up: one read of all pairs, from which the first read of each key, and of all, is answered.
 * Falls back to the plain storage when that one read fails.
 */
export async function loadBootStorage(storage: KeyValueStorage): Promise<KeyValueStorage> {
  try {
    return new BootStorageSnapshot(storage, new Map(await storage.readAll()));
  } catch {
    return storage;
  }
}

class BootStorageSnapshot implements KeyValueStorage {
  readonly #storage: KeyValueStorage;
  readonly #snapshot: Map<string, string>;
  readonly #served = new Set<string>();
  #allServed = false;

  constructor(storage: KeyValueStorage, snapshot: Map<string, string>) {
    this.#storage = storage;
    this.#snapshot = snapshot;
  }

  async read(key: string): Promise<string | undefined> {
    if (this.#served.has(key)) return this.#storage.read(key);
    this.#served.add(key);
    return this.#snapshot.get(key);
  }

  async write(key: string, value: string): Promise<void> {
    this.#snapshot.set(key, value);
    await this.#storage.write(key, value);
  }

  async delete(key: string): Promise<void> {
    this.#snapshot.delete(key);
    await this.#storage.delete(key);
  }

  async readAll(): Promise<ReadonlyMap<string, string>> {
    if (this.#allServed) return this.#storage.readAll();
    this.#allServed = true;
    return new Map(this.#snapshot);
  }
}
