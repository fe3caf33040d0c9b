/*
 * Runs the package store on files in memory against a stubbed `fetch` that serves a body of 1000
 * bytes. `setUp` gives a test its own store, a log of the ranges asked for, and `serve`, which
 * must run before `download` and may run again to change the server between two downloads. Whether
 * a package is whole is read through `complete`, which compares the pieces with the stored length.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { AppUpdatePackage } from './app_update_package';

afterEach(() => vi.unstubAllGlobals());

const version = '0.2.0';
/**
 * The pattern repeats every 251 bytes, so a part joined at the wrong place shows: byte 700 is 198,
 * not 0.
 */
const apk = Uint8Array.from({ length: 1000 }, (_, i) => i % 251);

interface ServerOptions {
  /** Ends the body after so many bytes. */
  cutAt?: number;
  /**
   * When false, the range is ignored and the whole body comes with status 200.
   */
  ranges?: boolean;
  lengths?: boolean;
  status?: number;
}

function setUp() {
  const files = new MemoryFileStore();
  const packages = new AppUpdatePackage(files, '0.1.34');
  const asked: (string | null)[] = [];
  const serve = ({ cutAt, ranges = true, lengths = true, status }: ServerOptions = {}) => {
    vi.stubGlobal('fetch', async (_: string, init: RequestInit) => {
      const range = new Headers(init.headers).get('range');
      asked.push(range);
      const from = range && ranges ? Number(/\d+/.exec(range)?.[0]) : 0;
      if (status) return new Response('x', { status });
      // A range that starts at or behind the end, such as 1200 of 1000, cannot be served.
      if (from >= apk.length) return new Response('x', { status: 416 });
      const headers = new Headers();
      // Only the rest is counted: 300 when the answer starts at 700.
      if (lengths) headers.set('content-length', `${apk.length - from}`);
      if (from > 0) headers.set('content-range', `bytes ${from}-999/1000`);
      // `cutAt` counts from the start of the package, not from `from`. The headers still promise
      // the full length, which is how the download notices that bytes are lacking.
      return new Response(apk.slice(from, cutAt), { status: from > 0 ? 206 : 200, headers });
    });
  };
  const progress: string[] = [];
  const download = (cancelled = new AbortController().signal) =>
    packages.download({
      version,
      url: 'https://our.server/a.apk',
      cancelled,
      onProgress: (received, total) => progress.push(`${received}/${total}`),
    });
  const bytes = async () => {
    const file = await packages.complete(version);
    return file && new Uint8Array(await file.arrayBuffer());
  };
  return { files, packages, asked, progress, serve, download, bytes };
}

test('a download that broke off goes on from where it was', async () => {
  const { serve, download, asked, progress, bytes } = setUp();
  serve({ cutAt: 700 });
  await expect(download()).rejects.toMatchObject({ failure: 'net' });
  // 700 bytes are here but the stored length says 1000, so nothing is handed out.
  expect(await bytes()).toBeUndefined();
  serve();
  await download();
  expect(asked).toEqual([null, 'bytes=700-']);
  expect(progress).toContain('700/1000');
  expect(await bytes()).toEqual(apk);
});

test.each<[string, ServerOptions]>([
  ['sends everything again', { ranges: false }],
  ['does not say how long it is', { ranges: false, lengths: false }],
])('a server that %s is understood', async (_, options) => {
  const { serve, download, bytes } = setUp();
  serve({ cutAt: 700 });
  // This failure is expected; it leaves 700 bytes behind for the second download to deal with.
  await download().catch(() => {});
  serve(options);
  await download();
  expect(await bytes()).toEqual(apk);
});

test('what does not fit the package on the server is fetched anew, once', async () => {
  const { serve, download, asked, bytes, files } = setUp();
  const writer = await files.create(`updates/kelvo-${version}.apk.000000`);
  await writer.write(new Uint8Array(1200));
  await writer.close();
  serve();
  await download();
  // The 416 makes the download delete its pieces and ask again from the start, without a range.
  expect(asked).toEqual(['bytes=1200-', null]);
  expect(await bytes()).toEqual(apk);
});

test.each([404, 416, 500])('a status of %i is a bad address', async (status) => {
  const { serve, download } = setUp();
  serve({ status });
  await expect(download()).rejects.toMatchObject({ failure: 'link' });
});

test('a full device is told how much is missing', async () => {
  const { serve, download, files } = setUp();
  serve();
  // Taken before the spy is set, or the mock would call itself.
  const create = files.create.bind(files);
  vi.spyOn(files, 'create').mockImplementation(async (path) => {
    const writer = await create(path);
    const full = async () => Promise.reject(new DOMException('', 'QuotaExceededError'));
    // The length can still be written, so the total is known and the need is 1000 - 0.
    return path.endsWith('.len') ? writer : { ...writer, write: full };
  });
  await expect(download()).rejects.toMatchObject({ failure: 'space', need: 1000 });
});

test('only useful packages are kept', async () => {
  const { files, packages } = setUp();
  const names = ['0.1.33', '0.1.34', '0.2.0', '0.3.0'].map((one) => `kelvo-${one}.apk.000000`);
  for (const name of [...names, 'notes.txt']) await (await files.create(`updates/${name}`)).close();
  // Without a check only the running version and older ones go; with an offer, newer ones that
  // differ from it go too.
  await packages.cleanup(undefined);
  expect(await files.list('updates')).toEqual([names[2], names[3], 'notes.txt']);
  await packages.cleanup({ version: '0.3.0' });
  expect(await files.list('updates')).toEqual([names[3], 'notes.txt']);
});
