import type { KeyValueStorage } from '../platform/key_value_storage';

interface KeptTextsSetup {
  readonly storage: KeyValueStorage;
  /** Of the browser's tab. It stores at once, but unsealed: only for what would be lost otherwise. */
  readonly tab: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  readonly memberId: () => string | undefined;
  /** Keeps texts of another kind apart from the drafts of messages. */
  readonly area?: string;
}

const anyMember = 'kelvo.draft.';
const lateTexts = 'kelvo.drafts';

/**
 * The member's own texts that outlive the page, by id. Each is stored at every change, since a page may go at any
 * moment; what is not stored by then waits in the tab for the next page.
 */
export class KeptTexts {
  readonly #setup: KeptTextsSetup;
  readonly #unstored = new Map<string, string>();
  #storing = false;

  constructor(setup: KeptTextsSetup) {
    this.#setup = setup;
  }

  /** An empty text is one less. */
  put(id: string, text: string): void {
    this.#unstored.set(this.#ownKeys + id, text);
    if (!this.#storing) void this.#store();
  }

  /** What the pages before this one left. */
  async load(): Promise<ReadonlyMap<string, string>> {
    const { storage, tab } = this.#setup;
    const own = this.#ownKeys;
    const late: [key: string, text: string][] = JSON.parse(tab.getItem(this.#lateKey) ?? '[]');
    tab.removeItem(this.#lateKey);
    for (const [key, text] of late) if (key.startsWith(own)) this.put(key.slice(own.length), text);
    const all = new Map([...(await storage.readAll()), ...late]);
    if (this.#ownKeys !== own) return new Map();
    const kept = [...all].filter(([key, text]) => key.startsWith(own) && text);
    return new Map(kept.map(([key, text]) => [key.slice(own.length), text]));
  }

  pageGoes(): void {
    if (this.#unstored.size === 0) return;
    this.#setup.tab.setItem(this.#lateKey, JSON.stringify([...this.#unstored]));
  }

  /** It has come back as it was. */
  pageStays(): void {
    this.#setup.tab.removeItem(this.#lateKey);
  }

  async clearOnLogout(): Promise<void> {
    const { storage } = this.#setup;
    this.#unstored.clear();
    const keys = [...(await storage.readAll()).keys()];
    const ours = keys.filter((key) => key.startsWith(anyMember));
    await Promise.all(ours.map((key) => storage.delete(key)));
  }

  get #ownKeys(): string {
    const { area = '', memberId } = this.#setup;
    return `${anyMember}${area}${memberId()}.`;
  }

  get #lateKey(): string {
    return lateTexts + (this.#setup.area ?? '');
  }

  /** One at a time, so that what is typed meanwhile costs one more and not many. */
  async #store(): Promise<void> {
    const { storage } = this.#setup;
    this.#storing = true;
    for (let [next] = this.#unstored; next; [next] = this.#unstored) {
      const [key, text] = next;
      const storing = text ? storage.write(key, text) : storage.delete(key);
      await storing.catch((error) => console.warn('[draft] cannot be stored', error));
      if (this.#unstored.get(key) === text) this.#unstored.delete(key);
    }
    this.#storing = false;
  }
}
