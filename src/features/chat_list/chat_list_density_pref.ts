import { ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { KeyValueStorage } from '../../platform/key_value_storage';
import { type ChatListDensity, chatListDensities } from '../../widgets/chat_row/chat_list_density';

/** Windows are wide from 760 pixels on; each kind keeps a density of its own. */
export type ChatListDensityBucket = 'wide' | 'narrow';
export type ChatListDensityState = Readonly<Record<ChatListDensityBucket, ChatListDensity>>;

const storageKey = 'kelvo_chat_list_density';
const defaults: ChatListDensityState = { wide: 'full', narrow: 'compact' };

export function bucketOf({ width }: { width: number }): ChatListDensityBucket {
  return width >= 760 ? 'wide' : 'narrow';
}

/** Never fails: what cannot be read is the default. */
export async function readPersisted(storage: KeyValueStorage): Promise<ChatListDensityState> {
  try {
    return decode(await storage.read(storageKey));
  } catch {
    return defaults;
  }
}

/** The densities that the member chose for the conversation list on pads, kept on the device. */
export class ChatListDensityPref extends ValueNotifier<ChatListDensityState> {
  readonly #storage: KeyValueStorage;
  /** Chosen before a slow storage has answered: these stay. */
  readonly #chosen = new Set<ChatListDensityBucket>();

  constructor(storage: KeyValueStorage, bootstrap?: ChatListDensityState) {
    super(bootstrap ?? defaults, sameValue);
    this.#storage = storage;
    if (!bootstrap) void this.#restore();
  }

  async set(bucket: ChatListDensityBucket, density: ChatListDensity): Promise<void> {
    this.#chosen.add(bucket);
    if (this.value[bucket] === density) return;
    this.value = { ...this.value, [bucket]: density };
    await this.#persist();
  }

  /** On to the next density, and from the last to the first. */
  cycle(bucket: ChatListDensityBucket): Promise<void> {
    const next = chatListDensities.indexOf(this.value[bucket]) + 1;
    return this.set(bucket, chatListDensities[next % chatListDensities.length] ?? 'full');
  }

  async #restore(): Promise<void> {
    const stored = await readPersisted(this.#storage);
    const chosen = [...this.#chosen].map((bucket) => [bucket, this.value[bucket]]);
    const merged: ChatListDensityState = { ...stored, ...Object.fromEntries(chosen) };
    if (sameValue(merged, this.value)) return;
    this.value = merged;
    if (this.#chosen.size > 0) await this.#persist();
  }

  /** The choice holds for this run even when it cannot be stored. */
  async #persist(): Promise<void> {
    const { wide, narrow } = this.value;
    const stored = sameValue(this.value, defaults)
      ? this.#storage.delete(storageKey)
      : this.#storage.write(storageKey, `${wide},${narrow}`);
    await stored.catch(() => {});
  }
}

function decode(text = ''): ChatListDensityState {
  const [wide, narrow] = text.split(',');
  const known = (name: string | undefined) => chatListDensities.find((density) => density === name);
  return { wide: known(wide) ?? defaults.wide, narrow: known(narrow) ?? defaults.narrow };
}
