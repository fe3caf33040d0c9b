import { ValueNotifier } from '../../../core/notifier';

/** The member's signature; undefined until it is known. */
export class OwnSignature extends ValueNotifier<string | undefined> {
  readonly #read: () => Promise<string>;

  constructor(read: () => Promise<string>) {
    super(undefined);
    this.#read = read;
  }

  /** Reads it, also after a failure. Never fails. */
  async load(): Promise<void> {
    if (this.value !== undefined) return;
    const text = await this.#read().catch(() => undefined);
    // What the member has saved meanwhile is newer.
    this.value ??= text;
  }
}
