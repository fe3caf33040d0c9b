import type { KeyValueStorage } from '../../platform/key_value_storage';
import { type AppLockRecord, recordFromJson } from './app_lock_record';
import { hashPin, isOldHash, isPinOf } from './pin_hash';
import { appLockKey } from './stored_app_lock';

/** Keeps the record of the lock on the device, and makes and checks the hash of its PIN. */
export class AppLockStore {
  readonly #storage: KeyValueStorage;
  readonly #onChange: () => void;

  /** `onChange` runs after each change that has been stored. */
  constructor(storage: KeyValueStorage, onChange: () => void) {
    this.#storage = storage;
    this.#onChange = onChange;
  }

  /**
   * The record on the device. One that cannot be read, even at the second try, gives a record that no PIN opens and
   * that signs its member out: without it, damage would be a way around the lock.
   */
  static async readPersisted(
    storage: KeyValueStorage,
    memberId: string | undefined,
  ): Promise<AppLockRecord | undefined> {
    for (let tries = 0; tries < 2; tries++) {
      try {
        const stored = await storage.read(appLockKey);
        if (!stored) return undefined;
        const record = recordFromJson(JSON.parse(stored));
        if (record) return record;
      } catch {
        // The second try, or the record below.
      }
    }
    return {
      memberId: memberId ?? '',
      salt: '',
      hash: '',
      biometric: false,
      failures: 0,
      clearing: 'forgotPin',
    };
  }

  read(memberId: string | undefined): Promise<AppLockRecord | undefined> {
    return AppLockStore.readPersisted(this.#storage, memberId);
  }

  async save(record: AppLockRecord): Promise<void> {
    const { memberId, salt, hash, biometric, failures, clearing } = record;
    const stored = { memberId, salt, hash, biometric, failures, clearing };
    await this.#storage.write(appLockKey, JSON.stringify(stored));
    this.#onChange();
  }

  async clear(): Promise<void> {
    await this.#storage.delete(appLockKey);
    this.#onChange();
  }

  /** A new record. It is not stored yet. */
  async create(memberId: string, pin: string): Promise<AppLockRecord> {
    return { memberId, ...(await saltedHash(pin)), biometric: false, failures: 0 };
  }

  /** The record with another PIN. It is not stored yet. */
  async rekey(record: AppLockRecord, pin: string): Promise<AppLockRecord> {
    return { ...record, ...(await saltedHash(pin)), failures: 0 };
  }

  matches({ hash, salt }: AppLockRecord, pin: string): Promise<boolean> {
    return isPinOf(hash, pin, salt);
  }

  /** Whether the PIN should be hashed anew, now that the member has entered it. */
  isOutdated({ hash }: AppLockRecord): boolean {
    return isOldHash(hash);
  }
}

async function saltedHash(pin: string): Promise<Pick<AppLockRecord, 'salt' | 'hash'>> {
  const salt = btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(16))));
  return { salt, hash: await hashPin(pin, salt) };
}
