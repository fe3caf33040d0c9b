import { Emitter, type Listenable, type Unsubscribe } from '../../core/notifier';
import type { FileLoan } from '../../platform/file_urls';
import type { CacheDownloadResult, CacheProgressEvent } from './attachment_cache_downloader';
import type { CacheEntryInfo } from './attachment_cache_store';
import { deriveCacheKey } from './attachment_key';
import type { AttachmentMediaGateway, MediaActionResult } from './attachment_media_gateway';
import type { CacheErrorCode } from './cache_error';

/** `miss`: not on the device, or its last download failed. */
export type AttachmentCacheStatus = 'unknown' | 'miss' | 'downloading' | 'cached';

export interface AttachmentCacheChange {
  readonly key: string;
  readonly status: AttachmentCacheStatus;
}

/** What is known of one attachment; another object after every change. */
export interface AttachmentState {
  readonly status: AttachmentCacheStatus;
  /** Of a cached one. */
  readonly entry?: CacheEntryInfo;
  /** Of a download, from 0 to 100, once it is known. */
  readonly percent?: number;
  /** It was downloaded without being asked for, which happens once. */
  readonly autoTried?: boolean;
}

/** Failures have a message for the member. */
export type CacheOpResult = MediaActionResult;

/** With the reason of a failed download, where there was one. */
export type CacheFetchResult = CacheOpResult & { readonly code?: CacheErrorCode };

/** Where a picture is found: the address always, the file once it is cached. */
export interface AttachmentImageSrc {
  readonly path?: string;
  readonly remoteUrl: string;
}

interface AttachmentCacheSetup {
  store: { queryByKey(key: string): Promise<CacheEntryInfo | undefined> };
  downloader: {
    readonly progress: Emitter<CacheProgressEvent>;
    download(key: string, fileName: string): Promise<CacheDownloadResult>;
    cancelAll(): void;
  };
  tickets: { sign(url: string): string };
  urls: {
    lend(path: string): FileLoan;
    readyUrlOf(path: string): string | undefined;
    isReadable(path: string): Promise<boolean>;
    forget(path: string): void;
  };
  gateway: AttachmentMediaGateway;
  /** Milliseconds before a picture that shows from the server is also fetched onto the device. */
  autoFetchDelay?: number;
}

class AttachmentsOfLogin {
  readonly states = new Map<string, AttachmentState>();
  /** Keys that are being looked up on the device. */
  readonly lookups = new Set<string>();
  /** Keys that are fetched after a while. */
  readonly waiting = new Set<string>();
}

const unknownState: AttachmentState = { status: 'unknown' };
const notCacheable: CacheOpResult = { ok: false, message: '附件地址不可缓存' };

/**
 * The attachments of messages, by their addresses as the messages carry them: what is on the device,
 * how to get it there, and what the member can do with it. Nothing here throws.
 */
export class AttachmentCache {
  readonly changes = new Emitter<AttachmentCacheChange>();
  readonly #setup: AttachmentCacheSetup;
  readonly #unlisten: Unsubscribe;
  /** All that belongs to one sign-in; an answer that finds another one here came too late. */
  #login = new AttachmentsOfLogin();

  constructor(setup: AttachmentCacheSetup) {
    this.#setup = setup;
    this.#unlisten = setup.downloader.progress.listen(({ key, percent }) => {
      const state = this.#login.states.get(key);
      if (state?.status === 'downloading') this.#put(key, { ...state, percent });
    });
  }

  /** Tells of the changes of this attachment only. */
  changesOf(url: string): Listenable {
    const key = deriveCacheKey(url);
    return {
      listen: (listener) =>
        this.changes.listen((change) => {
          if (change.key === key) listener();
        }),
    };
  }

  stateOf(url: string): AttachmentState {
    const key = deriveCacheKey(url);
    return (key !== undefined && this.#login.states.get(key)) || unknownState;
  }

  statusOf(url: string): AttachmentCacheStatus {
    return this.stateOf(url).status;
  }

  localPathOf(url: string): string | undefined {
    return this.stateOf(url).entry?.path;
  }

  byteSizeOf(url: string): number | undefined {
    return this.stateOf(url).entry?.size;
  }

  percentOf(url: string): number | undefined {
    return this.stateOf(url).percent;
  }

  /** The larger one of the size that a message states and that of the cached file. */
  imageBytesOf(url: string, stated?: number): number | undefined {
    const cached = this.byteSizeOf(url);
    return stated === undefined || cached === undefined
      ? (stated ?? cached)
      : Math.max(stated, cached);
  }

  signedRemoteUrl(url: string): string {
    return this.#setup.tickets.sign(url);
  }

  /** An address under which a view can show the cached file; undefined when it is not cached. */
  lend(url: string): FileLoan | undefined {
    const path = this.localPathOf(url);
    return path === undefined ? undefined : this.#setup.urls.lend(path);
  }

  /** Where a view can show the attachment from at once; undefined while the file has yet to be found or read. */
  readySrc(url: string): string | undefined {
    const path = this.localPathOf(url);
    if (path !== undefined) return this.#setup.urls.readyUrlOf(path);
    const isSearched = this.statusOf(url) === 'unknown' && deriveCacheKey(url) !== undefined;
    return isSearched ? undefined : this.signedRemoteUrl(url);
  }

  /** Also fetches the picture into the cache. Views have `useImageSrc`, which waits for the render. */
  imageSrc(url: string, fileName = ''): AttachmentImageSrc {
    this.ensureQueried(url, { auto: true, fileName });
    return { path: this.localPathOf(url), remoteUrl: this.signedRemoteUrl(url) };
  }

  /** Finds out whether the attachment is on the device; with `auto` it is fetched, once, if not. */
  ensureQueried(url: string, { auto = false, fileName = '' } = {}): void {
    const key = deriveCacheKey(url);
    if (key === undefined) return;
    const state = this.#login.states.get(key);
    if (!state) {
      void this.#lookUp(key, () => this.ensureQueried(url, { auto, fileName }));
    } else if (auto && state.status === 'miss' && !state.autoTried) {
      void this.#fetchLater(key, fileName);
    }
  }

  /**
   * For whoever could not use the file. If it is gone, it is missing from now on: in a private window, the browser drops
   * all files while a phone sleeps.
   */
  async lookAgain(url: string): Promise<void> {
    const key = deriveCacheKey(url) ?? '';
    const { store, urls } = this.#setup;
    const { states } = this.#login;
    const state = states.get(key);
    if (!state?.entry) return;
    const { path } = state.entry;
    // Another tab may have fetched it again.
    if ((await store.queryByKey(key)) && (await urls.isReadable(path))) return;
    if (states !== this.#login.states || states.get(key) !== state) return;
    urls.forget(path);
    this.#put(key, { status: 'miss' });
  }

  async download(url: string, fileName: string): Promise<CacheFetchResult> {
    const key = deriveCacheKey(url);
    return key === undefined ? notCacheable : this.#download(key, fileName);
  }

  /** Takes a file that was just uploaded into the cache. */
  warmUploaded(url: string, fileName: string): void {
    void this.download(url, fileName);
  }

  openCached(url: string, mime?: string): Promise<CacheOpResult> {
    return this.#withFile(url, (path) => this.#setup.gateway.openFile(path, mime));
  }

  shareCached(url: string, mime?: string): Promise<CacheOpResult> {
    return this.#withFile(url, (path) => this.#setup.gateway.shareFile(path, mime));
  }

  /** Saves a picture to the gallery, any other file where the member keeps files. */
  exportCached(url: string, mime = ''): Promise<CacheOpResult> {
    const { gateway } = this.#setup;
    return this.#withFile(url, (path) =>
      mime.startsWith('image/') ? gateway.saveImageToGallery(path) : gateway.saveFileToPicker(path),
    );
  }

  /** Lets the views fetch again what failed to come by itself. */
  retryOnReconnect(): void {
    for (const [key, state] of this.#login.states) {
      if (state.status === 'miss') this.#put(key, { status: 'miss' });
    }
  }

  /** Ends the downloads and forgets what is known; the files stay. */
  clearOnLogout(): void {
    this.#login = new AttachmentsOfLogin();
    this.#setup.downloader.cancelAll();
  }

  dispose(): void {
    // What still waits to be fetched finds another login, and ends.
    this.#login = new AttachmentsOfLogin();
    this.#unlisten();
    this.changes.dispose();
  }

  async #lookUp(key: string, goOn: () => void): Promise<void> {
    const login = this.#login;
    if (login.lookups.has(key)) return;
    login.lookups.add(key);
    const entry = await this.#setup.store.queryByKey(key);
    login.lookups.delete(key);
    // A download may have begun meanwhile.
    if (login !== this.#login || login.states.has(key)) return;
    this.#put(key, entry ? { status: 'cached', entry } : { status: 'miss' });
    goOn();
  }

  async #fetchLater(key: string, fileName: string): Promise<void> {
    const { autoFetchDelay } = this.#setup;
    const login = this.#login;
    if (login.waiting.has(key)) return;
    login.waiting.add(key);
    if (autoFetchDelay) await new Promise((resolve) => setTimeout(resolve, autoFetchDelay));
    login.waiting.delete(key);
    const isMissing = login === this.#login && login.states.get(key)?.status === 'miss';
    if (isMissing) await this.#download(key, fileName, true);
  }

  async #download(key: string, fileName: string, auto = false): Promise<CacheFetchResult> {
    const login = this.#login;
    const before = login.states.get(key);
    if (before?.status === 'cached') return { ok: true };
    const autoTried = auto || before?.autoTried;
    this.#put(key, { status: 'downloading', autoTried });
    const result = await this.#setup.downloader.download(key, fileName);
    if (login === this.#login) {
      const missed: AttachmentState = { status: 'miss', autoTried };
      // An address from before a sign-out may be that of a file that was lost.
      if (result.ok) this.#setup.urls.forget(result.entry.path);
      this.#put(key, result.ok ? { status: 'cached', entry: result.entry } : missed);
    }
    return result;
  }

  async #withFile(
    url: string,
    act: (path: string) => Promise<CacheOpResult>,
  ): Promise<CacheOpResult> {
    const path = this.localPathOf(url);
    if (path === undefined) return { ok: false, message: '附件尚未下载' };
    const result = await act(path);
    if (!result.ok) void this.lookAgain(url);
    return result;
  }

  #put(key: string, state: AttachmentState): void {
    this.#login.states.set(key, state);
    this.changes.emit({ key, status: state.status });
  }
}
