/*
 * Keeps files in a map in memory, under names that `clean` has brought to one form: `/a//b/` and
 * `a/b` are the same file. A writer gathers its chunks apart, and `close` puts them in the map as
 * one new file; until then `read` gives the old file, or an empty one where there was none.
 * Folders exist only as the beginnings of names.
 */
import type { FileStore, FileWriter } from './file_store';

/** Files that go with the page: for tests, and for browsers without a file system. */
export class MemoryFileStore implements FileStore {
  readonly #files = new Map<string, File>();

  async read(path: string): Promise<File | undefined> {
    return this.#files.get(clean(path));
  }

  async create(path: string): Promise<FileWriter> {
    const chunks: BlobPart[] = [];
    if (!(await this.read(path))) this.#put(path, new Blob());
    return {
      write: async (chunk) => {
        // The caller may fill the same array again.
        chunks.push(chunk instanceof Uint8Array ? chunk.slice() : chunk);
      },
      close: async () => this.#put(path, new Blob(chunks)),
      abort: async () => {},
    };
  }

  async move(from: string, to: string): Promise<void> {
    const file = this.#files.get(clean(from));
    if (!file) throw new Error(`no file ${from}`);
    // Taken out before it is put back, so a move onto its own name keeps the file.
    this.#files.delete(clean(from));
    this.#put(to, file);
  }

  async delete(path: string): Promise<void> {
    for (const name of this.#files.keys()) {
      // The slash spares `ab` when `a` is deleted.
      if (name === clean(path) || name.startsWith(`${clean(path)}/`)) this.#files.delete(name);
    }
  }

  async list(folder: string): Promise<readonly string[]> {
    const start = `${clean(folder)}/`;
    return [...this.#files.keys()]
      .filter((path) => path.startsWith(start) && !path.includes('/', start.length))
      .map((path) => path.slice(start.length))
      .sort();
  }

  #put(path: string, content: Blob): void {
    const name = clean(path);
    this.#files.set(name, new File([content], name.slice(name.lastIndexOf('/') + 1)));
  }
}

function clean(path: string): string {
  return path
    .split('/')
    .filter((part) => part !== '')
    .join('/');
}
