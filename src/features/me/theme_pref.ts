import { ValueNotifier } from '../../core/notifier';
import type { KeyValueStorage } from '../../platform/key_value_storage';

export type ThemeMode = 'system' | 'light' | 'dark';

const key = 'kelvo_theme';

/** The member's choice of theme; "system" when there is none or it can't be read. */
export async function readPersisted(storage: KeyValueStorage): Promise<ThemeMode> {
  const stored = await storage.read(key).catch(() => undefined);
  return stored === 'light' || stored === 'dark' ? stored : 'system';
}

/** The theme on show, kept on the device. */
export class MeThemePref extends ValueNotifier<ThemeMode> {
  readonly #storage: KeyValueStorage;

  constructor(mode: ThemeMode, storage: KeyValueStorage) {
    super(mode);
    this.#storage = storage;
  }

  async choose(mode: ThemeMode): Promise<void> {
    this.value = mode;
    await this.#storage.write(key, mode);
  }
}
