import type { FileStore } from './file_store';

/** An address under which a view can show a stored file, until it gives it back. */
export interface FileLoan {
  /** Undefined when there is no such file. */
  readonly url: Promise<string | undefined>;
  /** The same at once, when another view has it already. */
  readonly readyUrl: string | undefined;
  release(): void;
}

interface Lent {
  readonly url: Promise<string | undefined>;
  readyUrl?: string;
  borrowers: number;
}

/**
 * Whether a file of this type can hold no script. Any other one, a page or an SVG, would run as a
 * part of the app if it were opened under an address of ours.
 */
export function isInert(type: string): boolean {
  return /^((image|audio|video)\/[\w.-]+|application\/pdf)$/.test(type);
}

/** Lends object URLs: one a file, however many views show it, revoked with its last return. */
export class FileUrls {
  readonly #files: Pick<FileStore, 'read'>;
  readonly #lent = new Map<string, Lent>();

  constructor(files: Pick<FileStore, 'read'>) {
    this.#files = files;
  }

  lend(path: string): FileLoan {
    const lent = this.#lent.get(path) ?? this.#firstLoan(path);
    lent.borrowers++;
    let held = true;
    return {
      url: lent.url,
      readyUrl: lent.readyUrl,
      release: () => {
        if (!held) return;
        held = false;
        if (--lent.borrowers === 0) this.#revoke(path, lent);
      },
    };
  }

  #firstLoan(path: string): Lent {
    const lent: Lent = { url: this.#makeUrl(path), borrowers: 0 };
    this.#lent.set(path, lent);
    lent.url.then(
      (url) => {
        lent.readyUrl = url;
      },
      () => {},
    );
    return lent;
  }

  async #makeUrl(path: string): Promise<string | undefined> {
    const file = await this.#files.read(path);
    if (!file) return undefined;
    // Views recognise pictures and sounds by their content; a tab only saves what has no type.
    const shown = isInert(file.type) ? file : file.slice(0, file.size, 'application/octet-stream');
    return URL.createObjectURL(shown);
  }

  #revoke(path: string, lent: Lent): void {
    this.#lent.delete(path);
    lent.url.then((url) => url && URL.revokeObjectURL(url)).catch(() => {});
  }
}
