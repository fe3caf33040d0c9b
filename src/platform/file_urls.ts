import type { FileStore } from './file_store';

/** An address under which a view can show a stored file, until it gives it back. */
export interface FileLoan {
  /** Undefined when there is no such file. */
  readonly url: Promise<string | undefined>;
  release(): void;
}

interface Lent {
  readonly url: Promise<string | undefined>;
  borrowers: number;
}

/** Lends object URLs: one a file, however many views show it, revoked with its last return. */
export class FileUrls {
  readonly #files: Pick<FileStore, 'read'>;
  readonly #lent = new Map<string, Lent>();

  constructor(files: Pick<FileStore, 'read'>) {
    this.#files = files;
  }

  lend(path: string): FileLoan {
    const lent = this.#lent.get(path) ?? { url: this.#makeUrl(path), borrowers: 0 };
    this.#lent.set(path, lent);
    lent.borrowers++;
    let held = true;
    return {
      url: lent.url,
      release: () => {
        if (!held) return;
        held = false;
        if (--lent.borrowers === 0) this.#revoke(path, lent);
      },
    };
  }

  async #makeUrl(path: string): Promise<string | undefined> {
    const file = await this.#files.read(path);
    return file && URL.createObjectURL(file);
  }

  #revoke(path: string, lent: Lent): void {
    this.#lent.delete(path);
    lent.url.then((url) => url && URL.revokeObjectURL(url)).catch(() => {});
  }
}
