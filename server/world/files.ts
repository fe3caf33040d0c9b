import { createHash } from 'node:crypto';
import { extname } from 'node:path';

export interface StoredFile {
  readonly body: Buffer;
  readonly mime: string;
  readonly name: string;
}

/**
 * Stands before the path of most files, as with a service that keeps its files elsewhere. Clients ask this server for
 * them all the same.
 */
const FILE_HOST = 'https://files.test';

/** Files under "/uploads/": those that members sent, and those that are made when first asked for. */
export class Files {
  private readonly stored = new Map<string, StoredFile>();
  private readonly makers = new Map<string, () => StoredFile>();

  /**
   * Keeps a file under the digest of its content, by which clients check what they downloaded. Gives its address, as
   * `promise` does.
   */
  add(file: StoredFile): string {
    const digest = createHash('sha256').update(file.body).digest('hex');
    const extension = /^\.[a-z0-9]{1,8}$/.exec(extname(file.name).toLowerCase())?.[0] ?? '';
    const path = `/uploads/${digest}${extension}`;
    this.stored.set(path, file);
    return FILE_HOST + path;
  }

  /** Promises a file that takes a moment to make. */
  promise(path: string, make: () => StoredFile): string {
    this.makers.set(path, make);
    return FILE_HOST + path;
  }

  get(path: string): StoredFile | undefined {
    const stored = this.stored.get(path);
    const make = this.makers.get(path);
    if (stored || !make) return stored;
    const file = make();
    this.stored.set(path, file);
    return file;
  }
}
