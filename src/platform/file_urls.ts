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
  readonly file: Promise<Blob | undefined>;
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

/** Lends object URLs: one a file, however many views show it. */
export class FileUrls {
  readonly #files: Pick<FileStore, 'read'>;
  readonly #lent = new Map<string, Lent>();
  /** The paths of those that nobody shows, the longest idle first. */
  readonly #idle = new Set<string>();
  readonly #maxIdle: number;

  /** `maxIdle` addresses that nobody shows are kept for views that come back, as in a list that is scrolled. */
  constructor(files: Pick<FileStore, 'read'>, maxIdle = 1000) {
    this.#files = files;
    this.#maxIdle = maxIdle;
  }

  /** The address of a file that some view shows or has shown, without a loan: good for this moment only. */
  readyUrlOf(path: string): string | undefined {
    return this.#lent.get(path)?.readyUrl;
  }

  lend(path: string): FileLoan {
    const lent = this.#lent.get(path) ?? this.#firstLoan(path);
    lent.borrowers++;
    this.#idle.delete(path);
    let held = true;
    return {
      url: lent.url,
      readyUrl: lent.readyUrl,
      release: () => {
        if (!held) return;
        held = false;
        if (--lent.borrowers > 0) return;
        if (this.#lent.get(path) !== lent) revoke(lent);
        else if (lent.readyUrl) this.#rest(path);
        else this.forget(path);
      },
    };
  }

  /** False when nobody can read the file any more under the address that it has, though there may be another by now. */
  async isReadable(path: string): Promise<boolean> {
    try {
      const file = await this.#lent.get(path)?.file;
      await file?.slice(0, 1).arrayBuffer();
      return true;
    } catch {
      return false;
    }
  }

  /** From now on the file has another address. The old one is good until the last view gives it back. */
  forget(path: string): void {
    const lent = this.#lent.get(path);
    this.#lent.delete(path);
    this.#idle.delete(path);
    if (lent?.borrowers === 0) revoke(lent);
  }

  #firstLoan(path: string): Lent {
    const file = this.#files.read(path);
    const lent: Lent = { file, url: file.then(urlOf), borrowers: 0 };
    this.#lent.set(path, lent);
    lent.url.then(
      (url) => {
        lent.readyUrl = url;
      },
      () => {},
    );
    return lent;
  }

  #rest(path: string): void {
    this.#idle.add(path);
    for (const oldest of this.#idle) {
      if (this.#idle.size <= this.#maxIdle) break;
      this.forget(oldest);
    }
  }
}

function urlOf(file: File | undefined): string | undefined {
  if (!file) return undefined;
  // Views recognise pictures and sounds by their content; a tab only saves what has no type.
  const shown = isInert(file.type) ? file : file.slice(0, file.size, 'application/octet-stream');
  return URL.createObjectURL(shown);
}

function revoke({ url }: Lent): void {
  url.then((url) => url && URL.revokeObjectURL(url)).catch(() => {});
}
