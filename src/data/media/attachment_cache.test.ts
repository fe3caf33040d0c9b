/*
 * Runs the attachment cache with its store, downloader, tickets and gateway against a server
 * started by the test itself; the device's files are kept in memory. The server lives through all
 * tests, while the files, the cache and one picture are new for each. Status changes of that
 * picture go to `changes`, and what the gateway passes on goes to `handedOver`. The cache does not
 * await its own lookups and automatic downloads, so the tests wait for the last change to be the
 * expected one.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type RunningServer, startServer } from '../../../server/start_server';
import { ValueNotifier } from '../../core/notifier';
import type { AppLifecycleState } from '../../platform/app_lifecycle';
import { FileUrls } from '../../platform/file_urls';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { AttachmentCache } from './attachment_cache';
import { AttachmentCacheDownloader } from './attachment_cache_downloader';
import { AttachmentCacheStore } from './attachment_cache_store';
import { AttachmentMediaGateway } from './attachment_media_gateway';
import { MediaTicketManager } from './media_ticket_manager';

let server: RunningServer;
let files: MemoryFileStore;
let cache: AttachmentCache;
let url: string;
/** What was handed to the member or to other apps. */
let handedOver: string[];
const changes: string[] = [];

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
});
afterAll(() => server.close());

beforeEach(() => {
  files = new MemoryFileStore();
  handedOver = [];
  const note = (action: string) => (file: File) =>
    void handedOver.push(`${action} ${file.name} ${file.type}`);
  const tickets = new MediaTicketManager({
    server: server.url,
    lifecycle: { state: new ValueNotifier<AppLifecycleState>('resumed') },
    // Taken from the server object and not by a request, so the spies on `fetch` see the requests
    // for files alone.
    fetchTicket: async () => server.signIn.newTicket(server.signIn.tokenFor('usr_demo')),
  });
  const store = new AttachmentCacheStore(files);
  // Without an `autoFetchDelay`, an automatic download begins in the same turn as the call that
  // causes it, which the status checks right after `imageSrc` rely on.
  cache = new AttachmentCache({
    store,
    downloader: new AttachmentCacheDownloader({ store, files, tickets }),
    tickets,
    urls: new FileUrls(files),
    gateway: new AttachmentMediaGateway(files, {
      open: note('open'),
      save: note('save'),
      share: async (file) => {
        if (file.type === 'text/plain') throw new Error('no app takes it');
        note('share')(file);
      },
    }),
  });
  const body = Buffer.from(`picture ${Math.random()}`);
  url = server.world.files.add({ body, name: 'a.png', mime: 'image/png' });
  changes.length = 0;
  // The cache stores a state before it tells of it, so reading the status here gives the new one.
  cache.changesOf(url).listen(() => changes.push(cache.statusOf(url)));
});
afterEach(() => {
  cache.dispose();
  server.faults.clear();
  vi.restoreAllMocks();
});

/** A busy machine takes its time. */
const soon = (check: () => void) => vi.waitFor(check, 10_000);
/**
 * Looks at the last change told, so a status reached before the call counts as well.
 */
const settled = (status: string) => soon(() => expect(changes.at(-1)).toBe(status));

test('many views of one picture cause one look on the device and one download', async () => {
  const fetches = vi.spyOn(globalThis, 'fetch');
  // The first call starts the lookup; the other nine find the key in `lookups` and add nothing.
  for (let i = 0; i < 10; i += 1) expect(cache.imageSrc(url, 'a.png').path).toBeUndefined();
  await settled('cached');
  expect(changes.filter((status) => status === 'miss')).toHaveLength(1);
  // The first request shows that a ticket is needed.
  const signed = fetches.mock.calls.map(([address]) => String(address).includes('?mt='));
  expect(signed).toEqual([false, true]);

  const { path = '', remoteUrl } = cache.imageSrc(url);
  expect((await files.read(path))?.name).toBe('a.png');
  expect((await fetch(remoteUrl)).ok).toBe(true);
  // "picture " alone takes 8 bytes, so the size must include the random number after it.
  expect(cache.imageBytesOf(url)).toBeGreaterThan(8);
  expect(cache.imageBytesOf(url, 1000)).toBe(1000);
});

test('a picture that failed to come is fetched again after a reconnect, or when asked for', async () => {
  server.faults.cut(new URL(url).pathname, 3);
  cache.imageSrc(url);
  // The first `miss` is the answer of the lookup, the second the failed download.
  await soon(() => expect(changes).toEqual(['miss', 'downloading', 'miss']));
  // The state now carries `autoTried`, so another view does not start a download; one would show
  // as `downloading` at once.
  cache.imageSrc(url);
  expect(cache.statusOf(url)).toBe('miss');
  const told = { ok: false, message: '网络异常，下载中断' };
  expect(await cache.download(url, '')).toMatchObject(told);
  cache.imageSrc(url);
  expect(cache.statusOf(url)).toBe('miss');

  // Puts a plain `miss` without `autoTried`, which allows one more automatic download. That one
  // fails too; the next one asked for succeeds.
  cache.retryOnReconnect();
  cache.imageSrc(url);
  expect(cache.statusOf(url)).toBe('downloading');
  await settled('miss');
  expect(await cache.download(url, '')).toMatchObject({ ok: true });
  cache.retryOnReconnect();
  expect(cache.statusOf(url)).toBe('cached');
});

test('a sign-out during a download leaves nothing behind for the next member', async () => {
  server.faults.delay(new URL(url).pathname, 50);
  const first = cache.download(url, 'a');
  // The late result of `first` finds another login and is not stored, so it cannot replace the
  // `downloading` of `second`.
  cache.clearOnLogout();
  expect(cache.statusOf(url)).toBe('unknown');
  const second = cache.download(url, 'b');
  expect(await first).toMatchObject({ ok: false, message: '下载已取消' });
  expect(cache.statusOf(url)).toBe('downloading');
  expect(await second).toMatchObject({ ok: true });
  expect(cache.localPathOf(url)).toMatch(/b$/);
});

test('files that cannot be read count as missing', async () => {
  vi.spyOn(files, 'list').mockRejectedValue(new DOMException('', 'UnknownError'));
  // Without `auto` the lookup ends at `miss` and no download follows.
  cache.ensureQueried(url);
  await settled('miss');
});

test('an address of another place is shown as it is, and never fetched', async () => {
  const fetches = vi.spyOn(globalThis, 'fetch');
  const other = 'https://example.test/a.png';
  expect(cache.imageSrc(other)).toEqual({ path: undefined, remoteUrl: other });
  expect(await cache.download(other, '')).toEqual({ ok: false, message: '附件地址不可缓存' });
  expect(cache.statusOf(other)).toBe('unknown');
  expect(fetches).not.toHaveBeenCalled();
});

test('what the member does with a file', async () => {
  expect(await cache.openCached(url)).toEqual({ ok: false, message: '附件尚未下载' });
  await cache.download(url, 'a.png');
  const done = { ok: true };
  expect(await cache.openCached(url, 'image/png')).toEqual(done);
  expect(await cache.shareCached(url, 'image/*')).toEqual(done);
  expect(await cache.exportCached(url, 'image/png')).toEqual(done);
  expect(handedOver).toEqual(['open a.png image/png', 'share a.png ', 'save a.png ']);
  expect(await cache.shareCached(url, 'text/plain')).toEqual({ ok: false, message: '分享失败' });
  // The cache still holds its entry and learns of the loss when the export fails: that starts
  // `lookAgain`, which is not awaited.
  await files.delete('attachment_cache');
  expect(await cache.exportCached(url)).toEqual({ ok: false, message: '文件不存在' });
  // The browser has dropped it.
  await settled('miss');
  await cache.download(url, 'a.png');
  expect(await cache.openCached(url)).toEqual(done);
});
