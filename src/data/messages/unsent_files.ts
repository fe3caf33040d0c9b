import { nowMs } from '../../core/time_stamp_util';
import type { FileStore } from '../../platform/file_store';

const root = 'unsent_files';
/** Milliseconds for which a file that nothing names may belong to a text that is being stored. */
const sweepAge = 600_000;

/**
 * The files of what the member has not sent, or the server not confirmed, so that they outlive the page. Each has the
 * name under which a stored text tells of it.
 */
export class UnsentFiles {
  readonly #store: FileStore;
  /** By name: what is being done to the files that are here. */
  readonly #kept = new Map<string, Promise<unknown>>();
  readonly #names = new WeakMap<Blob, string>();
  readonly #namesBefore = new WeakMap<Blob, string>();

  constructor(store: FileStore) {
    this.#store = store;
  }

  keep(name: string, file: Blob): void {
    const before = this.#names.get(file) ?? name;
    this.#names.set(file, name);
    if (before !== name) this.#namesBefore.set(file, before);
    if (this.#kept.has(name)) return;
    const stored = this.#write(name, file, before).catch((error) => {
      warn(error);
      this.#kept.delete(name);
    });
    this.#kept.set(name, stored);
  }

  /** Where the file is as long as it has not got its present name. */
  nameBefore(file: Blob): string | undefined {
    return this.#namesBefore.get(file);
  }

  drop(name: string): void {
    const storing = this.#kept.get(name);
    this.#kept.delete(name);
    void storing?.then(() => this.#delete(name)).catch(warn);
  }

  /** Resolves once it is known whether the device has the file. */
  async has(name: string): Promise<boolean> {
    await this.#kept.get(name);
    return this.#kept.has(name);
  }

  /** What an earlier page stored, unless that is not all of the file. */
  async read(name: string, size: number | undefined, before?: string): Promise<File | undefined> {
    // That page may have ended before the file got its name.
    if (before) await this.#store.move(pathOf(before), pathOf(name)).catch(() => {});
    const file = await this.#store.read(pathOf(name));
    if (file?.size === size) this.#kept.set(name, Promise.resolve());
    else await this.#delete(name);
    return file?.size === size ? file : undefined;
  }

  /** Deletes files that none of the `texts` names: a page may end before it has done so. */
  async sweep(texts: string): Promise<void> {
    for (const name of await this.#store.list(root)) {
      const file = texts.includes(name) ? undefined : await this.#store.read(pathOf(name));
      // Another tab may be about to store its text.
      if (file && file.lastModified < nowMs() - sweepAge) await this.#delete(name);
    }
  }

  async clearOnLogout(): Promise<void> {
    await Promise.all(this.#kept.values());
    this.#kept.clear();
    await this.#store.delete(root);
  }

  /** A picture that leaves its draft to be sent is here already, and only gets the name of its message. */
  async #write(name: string, file: Blob, before: string): Promise<void> {
    const stored = this.#kept.get(before);
    this.#kept.delete(before);
    await stored;
    const renaming = stored && this.#store.move(pathOf(before), pathOf(name));
    const isRenamed = await renaming?.then(
      () => true,
      () => false,
    );
    if (isRenamed) return;
    const writer = await this.#store.create(pathOf(name));
    await writer.write(file);
    await writer.close();
  }

  #delete(name: string): Promise<void> {
    return this.#store.delete(pathOf(name));
  }
}

function pathOf(name: string): string {
  return `${root}/${name}`;
}

function warn(error: unknown): void {
  console.warn('[unsent]', error);
}
