/*
 * Tests the downloader with the actual store on files in memory, while `fetch` is replaced by a
 * stub that notes each path in `asked` and replies with whatever `answer` gives at that moment.
 * Tests steer a download by changing `answer`, also in the middle of one, and judge it by its
 * result, the requests made and what is left in the temporary folder. Time limits and progress run
 * on fake timers, which are put back after each test along with the stub.
 */
import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryFileStore } from '../../platform/memory_file_store';
import { AttachmentCacheDownloader, type CacheProgressEvent } from './attachment_cache_downloader';
import { AttachmentCacheStore } from './attachment_cache_store';

const tmpFolder = 'attachment_cache/v1/tmp';
const key = '/uploads/a.txt';

let files: MemoryFileStore;
let store: AttachmentCacheStore;
let downloader: AttachmentCacheDownloader;
/** The requests so far, and what to answer the next one with. */
let asked: string[];
/**
 * It gets the signal of the request, so that a reply can break off when the download is ended.
 */
let answer: (signal: AbortSignal) => Response | Promise<Response>;
const refreshNow = vi.fn(async () => {});

beforeEach(() => {
  files = new MemoryFileStore();
  store = new AttachmentCacheStore(files);
  downloader = new AttachmentCacheDownloader({
    store,
    files,
    tickets: { sign: (path) => `https://api.test${path}`, refreshNow },
  });
  asked = [];
  answer = () => new Response('hello');
  vi.stubGlobal('fetch', async (url: string, { signal }: { signal: AbortSignal }) => {
    asked.push(url.replace('https://api.test', ''));
    return answer(signal);
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  refreshNow.mockReset();
});

/** A reply whose body the test sends; it breaks off with the request, as that of a server does. */
function slowReply(headers: Record<string, string> = {}) {
  // Set once the request is answered; until then `send` and `end` do nothing.
  let body: ReadableStreamDefaultController<Uint8Array> | undefined;
  answer = (signal) => {
    const stream = new ReadableStream<Uint8Array>({
      start: (controller) => {
        body = controller;
        signal.addEventListener('abort', () => controller.error(signal.reason));
      },
    });
    return new Response(stream, { headers });
  };
  return {
    send: (size: number) => body?.enqueue(new Uint8Array(size)),
    end: () => body?.close(),
  };
}

const digestOf = (text: string) => createHash('sha256').update(text).digest('hex');
const answerPage = () => {
  // The charset makes sure that a page is also recognised with parameters after its type.
  answer = () => new Response('<p>', { headers: { 'content-type': 'text/html; charset=utf-8' } });
};

const textOf = async (path: string) => (await files.read(path))?.text();

test('what was downloaded once comes from the device from then on', async () => {
  // A leftover of an earlier download, which has to be gone at the end as well.
  await (await files.create(`${tmpFolder}/old.part`)).close();
  // The second call joins the running download and gets the very same result, so the file keeps
  // the name given first.
  const twice = [downloader.download(key, 'first.txt'), downloader.download(key, 'second.txt')];
  const [first, second] = await Promise.all(twice);
  if (!first?.ok) throw new Error(first?.message);
  expect(second).toBe(first);
  // The folder repeats the first two characters of the 64 in the next segment: 2 + 62.
  expect(first.entry.path).toMatch(/^attachment_cache\/v1\/files\/(..)\/\1.{62}\/first\.txt$/);
  expect(await textOf(first.entry.path)).toBe('hello');
  // Nothing is running any more, so this result is a new object, made from what the store finds.
  expect(await downloader.download(key, '')).toEqual(first);
  expect(asked).toEqual([key]);
  expect(await files.list(tmpFolder)).toEqual([]);
});

test('of two finished downloads the first one counts', async () => {
  // A downloader joins only its own downloads; two tabs can both get as far as `commit` with the
  // same key.
  for (const name of ['first', 'second']) {
    const tmpPath = await store.allocateTmpPath();
    const writer = await files.create(tmpPath);
    await writer.write(name);
    await writer.close();
    const { path } = await store.commit(key, name, tmpPath);
    expect(await textOf(path)).toBe('first');
  }
  expect(await files.list(tmpFolder)).toEqual([]);
});

// The first may be a page by its ending, whatever the case; the second because its digest vouches
// for the content, which is then compared.
test.each(['/uploads/report.HTML', `/uploads/${digestOf('<p>')}`])(
  '%s may be a page',
  async (key) => {
    answerPage();
    expect(await downloader.download(key, '')).toMatchObject({ ok: true });
  },
);

test('no key leads to another place on the server', async () => {
  await downloader.download('/uploads/%2e%2e/api/图 1', '');
  // The percent sign itself is encoded, `%2e` to `%252e`, so the server does not read the segment
  // as two dots.
  expect(asked).toEqual(['/uploads/%252e%252e/api/%E5%9B%BE%201']);
  for (const bad of ['/uploads/../api', '/api/me', '/uploads/a?b', '/uploads/a#b', '/uploads/']) {
    expect(await downloader.download(bad, '')).toMatchObject({ code: 'invalidKey' });
  }
  expect(asked).toHaveLength(1);
});

const status = (code: number) => () => {
  answer = () => new Response('', { status: code });
};

test.each<[string, string, () => void, key?: string]>([
  ['the server refuses the ticket', '附件鉴权失败', status(403)],
  ['the file is gone', '附件不存在', status(404)],
  ['the server fails', '附件下载失败', status(500)],
  [
    'there is no network',
    '网络异常，下载中断',
    () => {
      answer = () => Promise.reject(new TypeError('Failed to fetch'));
    },
  ],
  [
    'the end is missing',
    '网络异常，下载中断',
    () => {
      // Four bytes of the five announced: a body that ends early counts as a broken connection,
      // not as a smaller file.
      answer = () => new Response('hell', { headers: { 'content-length': '5' } });
    },
  ],
  [
    'the content is not that of its name',
    '附件内容校验不合',
    () => {
      // The digest is compared after the last chunk, when all bytes are already in the temporary
      // file, so this case also tests its removal.
      answer = () => new Response('hullo');
    },
    `/uploads/${digestOf('hello')}.txt`,
  ],
  ['a page comes in place of the file', '附件下载失败', answerPage],
  [
    'the device is full',
    '本地磁盘写入失败',
    () => {
      // The file is really created and only writing to it fails, so there is something to clean
      // up.
      const create = files.create.bind(files);
      files.create = async (path) => {
        const write = () => Promise.reject(new DOMException('', 'QuotaExceededError'));
        return { ...(await create(path)), write };
      };
    },
  ],
  [
    'there is no place for the download',
    '缓存下载异常',
    () => {
      // A plain error without a code of its own, which `download` reports as `internal`.
      store.allocateTmpPath = () => Promise.reject(new Error());
    },
  ],
])(
  'when %s, the member is told "%s" and nothing stays',
  async (_, message, arrange, failing = key) => {
    arrange();
    expect(await downloader.download(failing, 'a.txt')).toMatchObject({ ok: false, message });
    expect(await files.list(tmpFolder)).toEqual([]);
    expect(await store.queryByKey(failing)).toBeUndefined();
  },
);

// In the second case the digest is in capitals, which `digestIn` does not take for one, so the
// content is not compared. In the third the length counts the compressed bytes, 3, while 5 arrive,
// so it cannot tell whether the body is complete.
test.each([
  ['content that fits its name', `/uploads/${digestOf('hello')}.txt`, {}],
  ['a name that is no digest', `/uploads/${digestOf('other').toUpperCase()}.txt`, {}],
  [
    'a compressed body of another length',
    key,
    { 'content-encoding': 'gzip', 'content-length': '3' },
  ],
])('%s is taken', async (_, name, headers) => {
  answer = () => new Response('hello', { headers });
  expect(await downloader.download(name, 'a')).toMatchObject({ ok: true, entry: { size: 5 } });
});

test('a refused ticket is renewed and the download tried once more', async () => {
  status(401)();
  // The reply changes only with the renewal, so the second request succeeds just because the
  // ticket was refreshed before it.
  refreshNow.mockImplementationOnce(async () => {
    answer = () => new Response('hello');
  });
  expect(await downloader.download(key, 'a')).toMatchObject({ ok: true });
  expect(asked).toEqual([key, key]);
});

test('a transfer that brings nothing for a minute is over', async () => {
  vi.useFakeTimers();
  const reply = slowReply();
  const result = downloader.download(key, 'a');
  await vi.advanceTimersByTimeAsync(59_000);
  reply.send(1);
  await vi.advanceTimersByTimeAsync(59_000);
  reply.send(1);
  // After 118 seconds it still runs, as each chunk starts the minute anew. `result` stands first
  // in the race and would win had it settled.
  expect(await Promise.race([result, 'running'])).toBe('running');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await result).toMatchObject({ code: 'network' });
  // A timer left behind would go on after the transfer has ended.
  expect(vi.getTimerCount()).toBe(0);
});

test('the progress is told in whole steps, at most twice a second', async () => {
  vi.useFakeTimers();
  const told: CacheProgressEvent[] = [];
  downloader.progress.listen((event) => told.push(event));
  const reply = slowReply({ 'content-length': '1000' });
  const result = downloader.download(key, 'a');
  // Bytes to send and the milliseconds to wait afterwards. 100 of 1000 tell 10; the next 100 come
  // after 100 ms, too soon to be told. At 500 ms, 204 bytes round down to 20; the empty chunk at
  // 1000 ms would repeat 20 and is left out; the last 796 tell 100.
  for (const [size, pause] of [
    [100, 100],
    [100, 400],
    [4, 500],
    [0, 500],
    [796, 0],
  ] as const) {
    // Lets the download get as far as reading the body; sent earlier, the first chunk would be
    // lost.
    await vi.advanceTimersByTimeAsync(0);
    reply.send(size);
    await vi.advanceTimersByTimeAsync(pause);
  }
  reply.end();
  expect(await result).toMatchObject({ ok: true });
  expect(told.map(({ percent }) => percent)).toEqual([10, 20, 100]);
});

test('four transfers run at once, the others wait in their order', async () => {
  const replies = new Map<string, (response: Response) => void>();
  answer = () =>
    new Promise((resolve) => {
      // The stub notes the path right before it calls `answer`, so the last one asked belongs to
      // this reply.
      replies.set(asked.at(-1) ?? '', resolve);
    });
  const keys = [1, 2, 3, 4, 5, 6].map((n) => `/uploads/${n}`);
  const results = keys.map((one) => downloader.download(one, 'a'));
  await vi.waitFor(() => expect(asked).toEqual(keys.slice(0, 4)));
  // A failed transfer gives up its slot just as a finished one does, and the fifth key moves up.
  replies.get('/uploads/3')?.(new Response('', { status: 500 }));
  expect(await results[2]).toMatchObject({ code: 'http' });
  await vi.waitFor(() => expect(asked).toEqual(keys.slice(0, 5)));
  replies.get('/uploads/1')?.(new Response('x'));
  await vi.waitFor(() => expect(asked).toEqual(keys));
});

test('a sign-out ends what runs and what waits, and the next sign-in begins anew', async () => {
  slowReply();
  const keys = [1, 2, 3, 4, 5].map((n) => `/uploads/${n}`);
  const results = keys.map((one) => downloader.download(one, 'a'));
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  downloader.cancelAll();
  answer = () => new Response('hello');
  // The same key as one that was just cancelled: it must not join that download. The old one still
  // gets its turn for a slot, finds itself cancelled and passes the slot on without a request,
  // which makes 4 + 1 requests.
  const next = downloader.download('/uploads/5', 'a');
  for (const result of results) expect(await result).toMatchObject({ code: 'cancelled' });
  expect(await next).toMatchObject({ ok: true });
  expect(asked).toHaveLength(5);
  expect(await files.list(tmpFolder)).toEqual([]);
});
