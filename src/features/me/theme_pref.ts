import { ValueNotifier } from '../../core/notifier';
import { type Provider, provider } from '../../core/providers';
import * as PlatformProviders from '../../data/platform_providers';
import type { KeyValueStorage } from '../../platform/key_value_storage';

export const themeModes = ['system', 'light', 'dark'] as const;
export type ThemeMode = (typeof themeModes)[number];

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

  choose(mode: ThemeMode): void {
    if (mode === this.value) return;
    this.value = mode;
    const kept = mode === 'system' ? this.#storage.delete(key) : this.#storage.write(key, mode);
    kept.catch((error) => console.warn('[theme] the choice holds only until the app ends', error));
  }
}

/** The theme found on the device; start-up gives it. */
export const themeBootstrap: Provider<ThemeMode> = provider('themeBootstrap', () => 'system');

export const themePref: Provider<MeThemePref> = provider(
  'themePref',
  (ref) => new MeThemePref(ref.get(themeBootstrap), ref.get(PlatformProviders.storage)),
);
