import { type Provider, provider } from '../core/providers';
import { inBackground } from '../platform/app_lifecycle';
import * as DataProviders from './data_providers';
import { KeptTexts } from './kept_texts';
import * as PlatformProviders from './platform_providers';

/** What the member has written into a text of a project and not saved: it waits there, also for the next page. */
export class KeptEdits {
  readonly #texts: Pick<KeptTexts, 'put' | 'load' | 'clearOnLogout'>;
  #edits: Promise<Map<string, string>> | undefined;

  constructor(texts: Pick<KeptTexts, 'put' | 'load' | 'clearOnLogout'>) {
    this.#texts = texts;
    // At once: what the last page stored in haste goes with the first change of this one's state.
    this.#edits = this.#load();
  }

  /** Undefined when there is nothing to save. */
  async of(id: string): Promise<string | undefined> {
    this.#edits ??= this.#load();
    return (await this.#edits).get(id);
  }

  keep(id: string, text: string): void {
    void this.#edits?.then((edits) => edits.set(id, text));
    // An empty text is one less to them, but it may be what the member wants to save.
    this.#texts.put(id, `=${text}`);
  }

  forget(id: string): void {
    void this.#edits?.then((edits) => edits.delete(id));
    this.#texts.put(id, '');
  }

  clearOnLogout(): Promise<void> {
    this.#edits = undefined;
    return this.#texts.clearOnLogout();
  }

  async #load(): Promise<Map<string, string>> {
    try {
      return new Map([...(await this.#texts.load())].map(([id, text]) => [id, text.slice(1)]));
    } catch (error) {
      console.warn('[edit] what was not saved cannot be read', error);
      return new Map();
    }
  }
}

export const keptEdits: Provider<KeptEdits> = provider('keptEdits', (ref) => {
  const auth = ref.get(DataProviders.authStore);
  const texts = new KeptTexts({
    storage: ref.get(PlatformProviders.storage),
    tab: sessionStorage,
    memberId: () => auth.value.memberId,
    area: 'project.',
  });
  const edits = new KeptEdits(texts);
  ref.onDispose(
    ref.get(PlatformProviders.lifecycle).state.listen((state) => {
      if (state === 'detached') texts.pageGoes();
      else if (!inBackground(state)) texts.pageStays();
    }),
  );
  ref.onDispose(
    auth.listen(({ loggedIn }) => {
      if (loggedIn) return;
      edits.clearOnLogout().catch((error) => {
        console.warn('[edit] what was not saved cannot be deleted', error);
      });
    }),
  );
  return edits;
});
