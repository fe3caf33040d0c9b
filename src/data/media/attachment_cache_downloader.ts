import { Emitter } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import type { FileStore } from '../../platform/file_store';
import type { AttachmentCacheStore, CacheEntryInfo } from './attachment_cache_store';
import { isAttachmentPath } from './attachment_key';
import { AttachmentTransfer, type Chunks } from './attachment_transfer';
import { CacheError, type CacheErrorCode, orFail } from './cache_error';
import { Sha256 } from './sha256';

export type CacheDownloadResult =
  | { readonly ok: true; readonly entry: CacheEntryInfo }
  | { readonly ok: false; readonly code: CacheErrorCode; readonly message: string };

export interface CacheProgressEvent {
  readonly key: string;
  /** From 0 to 100; undefined while the size is not known. */
  readonly percent: number | undefined;
}

interface DownloaderSetup {
  store: AttachmentCacheStore;
  files: Pick<FileStore, 'create' | 'delete'>;
  tickets: {
    sign(url: string): string;
    refreshNow(): Promise<void>;
  };
}

const transfersAtOnce = 4;
const progressPause = 500;

class DownloadsOfLogin {
  /** By key: who asks for the same attachment waits for the same download. */
  readonly running = new Map<string, Promise<CacheDownloadResult>>();
  readonly ending = new AbortController();
}

interface Download {
  readonly key: string;
  readonly fileName: string;
  readonly cancelled: AbortSignal;
}

/** Fetches attachments from the server into the cache store. Nothing here throws. */
export class AttachmentCacheDownloader {
  readonly progress = new Emitter<CacheProgressEvent>();
  readonly #setup: DownloaderSetup;
  #login = new DownloadsOfLogin();
  #freeSlots = transfersAtOnce;
  readonly #waiting: (() => void)[] = [];

  constructor(setup: DownloaderSetup) {
    this.#setup = setup;
  }

  /** Gives the cached file, downloaded first where it is missing; it is kept as `fileName`. */
  download(key: string, fileName: string): Promise<CacheDownloadResult> {
    const { running, ending } = this.#login;
    const joined = running.get(key);
    if (joined) return joined;
    const result = this.#run({ key, fileName, cancelled: ending.signal })
      .then((entry) => ({ ok: true, entry }) as const)
      .catch((error) => {
        const { code, message } = error instanceof CacheError ? error : new CacheError('internal');
        return { ok: false, code, message } as const;
      })
      .finally(() => running.delete(key));
    running.set(key, result);
    return result;
  }

  /** Ends every download, also those that wait for their turn. */
  cancelAll(): void {
    this.#login.ending.abort(new CacheError('cancelled'));
    this.#login = new DownloadsOfLogin();
  }

  dispose(): void {
    this.cancelAll();
    this.progress.dispose();
  }

  async #run(download: Download): Promise<CacheEntryInfo> {
    const { key, cancelled } = download;
    if (!isAttachmentPath(key) || /[?#]/.test(key)) throw new CacheError('invalidKey');
    const { store } = this.#setup;
    const cached = await store.queryByKey(key);
    if (cached) return cached;
    await this.#takeSlot();
    try {
      cancelled.throwIfAborted();
      // Another tab may have fetched it during the wait.
      return (await store.queryByKey(key)) ?? (await this.#fetchWithTicket(download));
    } finally {
      this.#leaveSlot();
    }
  }

  async #takeSlot(): Promise<void> {
    if (this.#freeSlots > 0) this.#freeSlots -= 1;
    else await new Promise<void>((resolve) => this.#waiting.push(resolve));
  }

  /** The slot passes to who has waited longest. */
  #leaveSlot(): void {
    const next = this.#waiting.shift();
    if (next) next();
    else this.#freeSlots += 1;
  }

  async #fetchWithTicket(download: Download): Promise<CacheEntryInfo> {
    try {
      return await this.#fetchToCache(download);
    } catch (error) {
      if (!(error instanceof CacheError) || error.code !== 'auth') throw error;
      await this.#setup.tickets.refreshNow();
      download.cancelled.throwIfAborted();
      return this.#fetchToCache(download);
    }
  }

  async #fetchToCache({ key, fileName, cancelled }: Download): Promise<CacheEntryInfo> {
    const { store, files, tickets } = this.#setup;
    // Encoded, no segment of a key leads to another place on the server.
    const path = key.split('/').map(encodeURIComponent).join('/');
    const transfer = new AttachmentTransfer(cancelled);
    try {
      const { size, isPage, chunks } = await transfer.open(tickets.sign(path));
      // A network that wants the member to sign in answers so for any file.
      if (isPage && !digestIn(key) && !/\.html?$/i.test(key)) throw new CacheError('http');
      const tmpPath = await store.allocateTmpPath();
      try {
        await this.#write(tmpPath, this.#watched(key, size, chunks));
        return await orFail('disk', store.commit(key, fileName, tmpPath));
      } catch (error) {
        await files.delete(tmpPath).catch(() => {});
        throw error;
      }
    } finally {
      transfer.end();
    }
  }

  async #write(path: string, chunks: Chunks): Promise<void> {
    const writer = await orFail('disk', this.#setup.files.create(path));
    try {
      for await (const chunk of chunks) await orFail('disk', writer.write(chunk));
    } catch (error) {
      await writer.abort().catch(() => {});
      throw error;
    }
    await orFail('disk', writer.close());
  }

  /** The same chunks, with reports of the progress; fails when they are not what the key promises. */
  async *#watched(key: string, size: number | undefined, chunks: Chunks) {
    const digest = digestIn(key);
    const hash = digest && new Sha256();
    const report = this.#progressOf(key, size);
    let received = 0;
    for await (const chunk of chunks) {
      if (hash) hash.update(chunk);
      received += chunk.length;
      report(received);
      yield chunk;
    }
    if (hash && hash.digest() !== digest) throw new CacheError('integrity');
  }

  /** Tells of a download's progress, given the bytes so far; not with every chunk. */
  #progressOf(key: string, size: number | undefined): (received: number) => void {
    let toldAt = 0;
    let told: number | undefined;
    return (received) => {
      const now = nowMs();
      if (now - toldAt < progressPause) return;
      const percent = size ? Math.min(100, Math.floor((received * 100) / size)) : undefined;
      if (percent !== undefined && percent === told) return;
      toldAt = now;
      told = percent;
      this.progress.emit({ key, percent });
    };
  }
}

/** Most files are named by what they hold. */
function digestIn(key: string): string | undefined {
  return /\/([0-9a-f]{64})(\.[A-Za-z0-9]+)?$/.exec(key)?.[1];
}
