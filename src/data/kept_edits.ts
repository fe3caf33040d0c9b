import { type Provider, provider } from '../core/providers';
import { keepingTexts } from './keeping_texts';
import type { KeptTexts } from './kept_texts';

interface KeptEdit {
  readonly text: string;
  /** What stood there when the member began, for texts that others change too. */
  readonly basis?: string;
}

/** What the editing of a text begins with. */
export interface EditStart {
  readonly text: string;
  /** Another version that the member wrote and did not save, before somebody else changed the text. */
  readonly aside?: string;
}

/**
 * What the member has written into an editor or a form and not saved: it waits there, also for the next page. So do the
 * calls of `MadeOnce` whose answer has not come.
 */
export class KeptEdits {
  readonly #texts: Pick<KeptTexts, 'put' | 'load' | 'clearOnLogout'>;
  #edits: Promise<Map<string, KeptEdit>> | undefined;

  constructor(texts: Pick<KeptTexts, 'put' | 'load' | 'clearOnLogout'>) {
    this.#texts = texts;
    // At once: what the last page stored in haste goes with the first change of this one's state.
    this.#edits = this.#load();
  }

  /** Undefined when there is nothing to save. */
  async of(id: string): Promise<string | undefined> {
    return (await this.#all()).get(id)?.text;
  }

  /** What stood there when the member began, if that was kept too. */
  async basisOf(id: string): Promise<string | undefined> {
    return (await this.#all()).get(id)?.basis;
  }

  /** Goes on with what was kept, unless the text has changed since: then that is put aside. */
  async resume(id: string, current: string): Promise<EditStart> {
    const { text, basis = current } = (await this.#all()).get(id) ?? { text: current };
    const isOutdated = isOther(basis, current);
    if (isOutdated) this.putAside(id, text, current);
    // What is there by now did reach the server last time, though the answer was lost.
    if (isOutdated || !isOther(text, current)) this.forget(id);
    const aside = await this.of(asideOf(id));
    return {
      text: isOutdated ? current : text,
      aside: aside !== undefined && isOther(aside, current) ? aside : undefined,
    };
  }

  /** What only repeats its basis is not worth keeping. */
  keep(id: string, text: string, basis?: string): void {
    if (basis !== undefined && !isOther(text, basis)) {
      this.forget(id);
      return;
    }
    void this.#edits?.then((edits) => edits.set(id, { text, basis }));
    this.#texts.put(id, stored({ text, basis }));
  }

  /** Keeps another version beside the one that the member goes on with. */
  putAside(id: string, text: string, basis: string): void {
    this.keep(asideOf(id), text, basis);
  }

  forget(id: string): void {
    void this.#edits?.then((edits) => edits.delete(id));
    this.#texts.put(id, '');
  }

  /** The member has settled how the text is to be: no version of it is left to save. */
  forgetAll(id: string): void {
    this.forget(id);
    this.forget(asideOf(id));
  }

  clearOnLogout(): Promise<void> {
    this.#edits = undefined;
    return this.#texts.clearOnLogout();
  }

  #all(): Promise<Map<string, KeptEdit>> {
    this.#edits ??= this.#load();
    return this.#edits;
  }

  async #load(): Promise<Map<string, KeptEdit>> {
    try {
      return new Map([...(await this.#texts.load())].map(([id, text]) => [id, editOf(text)]));
    } catch (error) {
      console.warn('[edit] what was not saved cannot be read', error);
      return new Map();
    }
  }
}

/** Whether a text says something else, apart from space around it. */
export function isOther(text: string, than: string): boolean {
  return text.trim() !== than.trim();
}

const asideOf = (id: string) => `${id}.aside`;

/** Never empty: an empty text is none to the storage, but it may be what the member wants to save. */
function stored({ text, basis }: KeptEdit): string {
  return basis === undefined ? `=${text}` : JSON.stringify([text, basis]);
}

function editOf(stored: string): KeptEdit {
  if (stored.startsWith('=')) return { text: stored.slice(1) };
  const [text, basis] = JSON.parse(stored);
  return { text, basis };
}

/** Only projects had such texts at first: under that name, those of older versions are found. */
export const keptEdits: Provider<KeptEdits> = provider('keptEdits', (ref) =>
  keepingTexts(ref, (texts) => new KeptEdits(texts), 'project.'),
);
