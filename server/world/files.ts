import { createHash } from 'node:crypto';
import { extname } from 'node:path';

export interface StoredFile {
  readonly body: Buffer;
  readonly mime: string;
  readonly name: string;
}

/** Files under "/uploads/": those that members sent, and those that are made when first asked for. */
export class Files {
  private readonly stored = new Map<string, StoredFile>();
  private readonly makers = new Map<string, () => StoredFile>();

  /** Keeps a file under the digest of its content, by which clients check what they downloaded. */
  add(file: StoredFile): string {
    const digest = createHash('sha256').update(file.body).digest('hex');
    const extension = /^\.[a-z0-9]{1,8}$/.exec(extname(file.name).toLowerCase())?.[0] ?? '';
    const path = `/uploads/${digest}${extension}`;
    this.stored.set(path, file);
    return path;
  }

  /** Promises a file that takes a moment to make. */
  promise(path: string, make: () => StoredFile): string {
    this.makers.set(path, make);
    return path;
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
