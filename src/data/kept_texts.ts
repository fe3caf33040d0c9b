import type { KeyValueStorage } from '../platform/key_value_storage';
import type { TabClaims } from '../platform/tab_claims';

interface KeptTextsSetup {
  readonly storage: KeyValueStorage;
  /** Of the browser's tab. It stores at once, but unsealed: only for what would be lost otherwise. */
  readonly tab: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> | undefined;
  readonly tabs: Pick<TabClaims, 'claim'>;
  readonly memberId: () => string | undefined;
  /** Keeps texts of another kind apart from the drafts of messages. */
  readonly area?: string;
}

const anyMember = 'kelvo.draft.';
const lateTexts = 'kelvo.drafts';

/**
 * The member's own texts that outlive the page, by id. Each is stored at every change, since a page may go at any
 * moment; what is not stored by then waits in the tab for the next page.
 *
 * A text belongs to the page that wrote it, whose name ends its key. Once that page is gone, the next one that starts
 * takes it over; what another tab is writing is left alone.
 */
export class KeptTexts {
  readonly #setup: KeptTextsSetup;
  readonly #page = `${Math.random()}`;
  /** Whose texts are this page's: its own, and those of pages that are gone. */
  readonly #claims = new Map<string, Promise<boolean>>();
  /** Where a text is stored, by member and id. */
  readonly #keys = new Map<string, string>();
  readonly #unstored = new Map<string, string>();
  #storing = false;

  constructor(setup: KeptTextsSetup) {
    this.#setup = setup;
  }

  /** An empty text is one less. */
  put(id: string, text: string): void {
    this.#write(this.#keyOf(this.#ownKeys + id), text);
  }

  /** What the pages before this one left. */
  async load(): Promise<ReadonlyMap<string, string>> {
    const { storage, tab } = this.#setup;
    const own = this.#ownKeys;
    const late: [key: string, text: string][] = JSON.parse(tab?.getItem(this.#lateKey) ?? '[]');
    tab?.removeItem(this.#lateKey);
    for (const [key, text] of late) if (key.startsWith(own)) this.#write(key, text);
    const [stored] = await Promise.all([storage.readAll(), this.#claim(this.#page)]);
    const kept = new Map<string, string>();
    const take = async ([key, text]: [string, string]) => {
      if (!key.startsWith(own) || !text) return;
      const [place = '', page = ''] = key.split(' ');
      // Where two pages wrote under one id, the other text waits for the next start.
      if ((await this.#claim(page)) && this.#keyOf(place, key) === key) {
        kept.set(place.slice(own.length), text);
      }
    };
    await Promise.all([...new Map([...stored, ...late])].map(take));
    return this.#ownKeys === own ? kept : new Map();
  }

  pageGoes(): void {
    if (this.#unstored.size === 0) return;
    this.#setup.tab?.setItem(this.#lateKey, JSON.stringify([...this.#unstored]));
  }

  /** It has come back as it was. */
  pageStays(): void {
    this.#setup.tab?.removeItem(this.#lateKey);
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

  #keyOf(place: string, found = `${place} ${this.#page}`): string {
    const key = this.#keys.get(place) ?? found;
    this.#keys.set(place, key);
    return key;
  }

  #claim(page: string): Promise<boolean> {
    const claim = this.#claims.get(page) ?? this.#setup.tabs.claim(this.#lateKey + page);
    this.#claims.set(page, claim);
    return claim;
  }

  #write(key: string, text: string): void {
    this.#unstored.set(key, text);
    if (!this.#storing) void this.#store();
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
