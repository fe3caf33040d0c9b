import { nowMs } from '../../core/time_stamp_util';
import type { FileStore } from '../../platform/file_store';
import { hashKey } from './attachment_key';
import { sanitizeFileName } from './safe_file_name';

export interface CacheEntryInfo {
  readonly size: number;
  /** In the device's file store. */
  readonly path: string;
}

const root = 'attachment_cache/v1';
const tmpFolder = `${root}/tmp`;

/**
 * The attachments on the device, each in a folder named after its key. The folders are the only
 * index, so the cache outlives the page; nothing in it expires.
 */
export class AttachmentCacheStore {
  readonly #files: FileStore;
  #ready?: Promise<void>;

  constructor(files: FileStore) {
    this.#files = files;
  }

  /** The cached file; undefined when there is none, or none that can be read. */
  async queryByKey(key: string): Promise<CacheEntryInfo | undefined> {
    await this.#ensureReady();
    const folder = folderOf(key);
    try {
      const names = await this.#files.list(folder);
      const name = names.find((one) => !one.startsWith('.'));
      return name === undefined ? undefined : await this.#infoOf(`${folder}/${name}`);
    } catch {
      return undefined;
    }
  }

  /** A path for a download; `commit` or its owner takes the file away. */
  async allocateTmpPath(): Promise<string> {
    await this.#ensureReady();
    return `${tmpFolder}/${nowMs()}-${Math.random().toString(36).slice(2, 8)}.part`;
  }

  /** Makes a finished download the entry of its key, unless another was there first. */
  async commit(key: string, fileName: string, tmpPath: string): Promise<CacheEntryInfo> {
    const first = await this.queryByKey(key);
    if (first) {
      await this.#files.delete(tmpPath).catch(() => {});
      return first;
    }
    const path = `${folderOf(key)}/${sanitizeFileName(fileName, key)}`;
    await this.#files.move(tmpPath, path);
    const entry = await this.#infoOf(path);
    if (!entry) throw new Error(`${path} is gone`);
    return entry;
  }

  async #infoOf(path: string): Promise<CacheEntryInfo | undefined> {
    const file = await this.#files.read(path);
    return file && { size: file.size, path };
  }

  #ensureReady(): Promise<void> {
    this.#ready ??= this.#sweepTmp().catch(() => {});
    return this.#ready;
  }

  /** Removes what interrupted downloads left; files that another tab is writing can't be removed. */
  async #sweepTmp(): Promise<void> {
    for (const name of await this.#files.list(tmpFolder)) {
      await this.#files.delete(`${tmpFolder}/${name}`).catch(() => {});
    }
  }
}

function folderOf(key: string): string {
  const hash = hashKey(key);
  return `${root}/files/${hash.slice(0, 2)}/${hash}`;
}
