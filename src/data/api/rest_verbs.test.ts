import { afterEach, expect, test, vi } from 'vitest';
import { json, standInServer } from '../testing/stand_in_server';
import { unwrap } from './rest_verbs';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Status 0 means that no usable HTTP answer came. Timeouts, cancelled requests, network failures
 * and unreadable successes must all match this.
 */
const noReply = { status: 0, error: '网络连接失败，请检查网络后重试', code: undefined };

// `data` is taken out only when `ok` or `code` stands beside it, so { data: 5 } alone is a value
// of its own. { ok: false, data: 1 } still gives 1, because only the key counts and not what it
// says.
test.each([
  [{ ok: true, data: [1, 2] }, [1, 2]],
  [{ code: 0, data: null }, null],
  [{ ok: false, data: 1 }, 1],
  [{ data: 5 }, { data: 5 }],
  [{ ok: true }, { ok: true }],
  [[{ data: 5 }], [{ data: 5 }]],
  [null, null],
])('the value of the reply %j is %j', (body, value) => {
  expect(unwrap(body)).toEqual(value);
});

test('a request carries the token, the query and the body', async () => {
  const { verbs, sent, signIn } = standInServer(() => json({ ok: true, data: 1 }));
  await verbs.put('/api/a', { x: null }, { q: '甲 &', limit: 2, cursor: undefined });
  // The token is read at each send, so clearing it between the two requests is enough.
  signIn.token = undefined;
  expect(await verbs.get('/api/b', { query: { cursor: undefined } })).toBe(1);

  expect(sent[0]).toMatchObject({ method: 'PUT', body: { x: null } });
  // URLSearchParams writes 甲 as its three UTF-8 bytes, the space as + and the ampersand as %26, so
  // the text cannot split the query. The undefined cursor leaves no trace.
  expect(sent[0]?.url).toBe('/api/a?q=%E7%94%B2+%26&limit=2');
  expect(sent[0]?.headers.get('Authorization')).toBe('Bearer T1');
  expect(sent[0]?.headers.get('Content-Type')).toBe('application/json');
  // A query whose values are all undefined adds nothing to the path, not even a bare question
  // mark.
  expect(sent[1]).toMatchObject({ method: 'GET', url: '/api/b', body: undefined });
  expect(sent[1]?.headers.has('Authorization')).toBe(false);
});

// Whatever a refusal holds besides ok, error and code goes into `details`, which is undefined when
// nothing is left. An error that is no text gives way to the status. The last two rows have status
// 200: a success that cannot be read counts as no reply, while an unreadable refusal keeps its
// status.
test.each([
  [
    json({ ok: false, error: 'x', code: 'Y', retryAfterMs: 5000 }, 409),
    { status: 409, error: 'x', code: 'Y', details: { retryAfterMs: 5000 } },
  ],
  [json({ ok: false, error: 'x' }, 400), { error: 'x', code: undefined, details: undefined }],
  [json({ error: { a: 1 } }, 400), { error: 'HTTP 400', details: undefined }],
  [
    new Response('<html>', { status: 502, headers: { 'Content-Type': 'text/html' } }),
    { status: 502, error: 'HTTP 502', code: undefined, details: undefined },
  ],
  [
    new Response('{"err', { status: 500, headers: { 'Content-Type': 'application/json' } }),
    { status: 500, error: 'HTTP 500' },
  ],
  [new Response('{"da', { headers: { 'Content-Type': 'application/json' } }), noReply],
  [new Response('<html>', { headers: { 'Content-Type': 'text/html' } }), noReply],
])('a failing reply becomes one kind of error (%#)', async (response, error) => {
  // A Response body can be read only once, so each row sends a single request.
  const { verbs } = standInServer(() => response);
  await expect(verbs.post('/api/a', {})).rejects.toMatchObject({ name: 'KelvoApiError', ...error });
});

test('an empty reply has no value', async () => {
  const headers = { 'Content-Type': 'application/json' };
  // The empty text returns before the JSON is parsed; JSON.parse would throw on it and turn a
  // success into a failure.
  const { verbs } = standInServer(() => new Response('', { headers }));
  expect(await verbs.delete('/api/a')).toBeUndefined();
});

// The columns are the code, the status, the token held when the refusal arrives, and how often the
// sign-in is ended. Ending it takes both a 401 and one of the two sign-in codes, with the token
// gone or still the T1 that was sent.
test.each([
  ['AUTH_TOKEN_INVALID', 401, 'T1', 1],
  ['AUTH_REQUIRED', 401, 'T1', 1],
  ['AUTH_REQUIRED', 401, undefined, 1],
  ['AUTH_REQUIRED', 403, 'T1', 0],
  ['PASSWORD_WRONG', 401, 'T1', 0],
  [undefined, 401, 'T1', 0],
  // Somebody signed in again while the request was on its way.
  ['AUTH_TOKEN_INVALID', 401, 'T2', 0],
])(
  '%s with status %s while the token is %s ends %s sign-ins',
  async (code, status, token, ends) => {
    // The token changes inside the handler, after the request has taken T1 along, so the refusal
    // is judged against a newer state than the one it was sent with.
    const { verbs, signIn, onUnauthorized } = standInServer(() => {
      signIn.token = token;
      return json({ ok: false, error: 'x', code }, status);
    });
    await expect(verbs.get('/api/a')).rejects.toMatchObject({ status, error: 'x', code });
    expect(onUnauthorized).toHaveBeenCalledTimes(ends);
  },
);

/** Answers never; fails when the request is given up. */
const silence = ({ signal }: { signal: AbortSignal }) =>
  new Promise<Response>((_, reject) => {
    // Without this the promise would never settle, and a test that waits for it would hang.
    signal.addEventListener('abort', () => reject(signal.reason));
  });

test('no answer, no network and a cancelled request fail the same way', async () => {
  vi.useFakeTimers();
  const { verbs } = standInServer(silence);
  const cancel = new AbortController();
  const cancelled = verbs.get('/api/a', { signal: cancel.signal });
  cancel.abort();
  await expect(cancelled).rejects.toMatchObject(noReply);

  const failed = vi.fn();
  // The catch is attached at once; the rejection comes while the clock is being moved and would
  // otherwise count as unhandled.
  verbs.get('/api/a').catch(failed);
  // The first answer has 10,000 ms to connect, 0 for an empty body and 20,000 to reply: 30,000 in
  // all, so one millisecond less must not fail.
  await vi.advanceTimersByTimeAsync(29_999);
  expect(failed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(failed).toHaveBeenCalledWith(expect.objectContaining(noReply));

  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  const error = await verbs.get('/api/a').catch((reason: unknown) => reason);
  expect(String(error)).toBe('KelvoApiError(0, null, 网络连接失败，请检查网络后重试)');
});

test('an answer may take as long as it likes while it keeps coming, and no longer', async () => {
  vi.useFakeTimers();
  let parts: ReadableStreamDefaultController<Uint8Array> | undefined;
  const { verbs } = standInServer(({ signal }) => {
    const start = (controller: typeof parts) => {
      parts = controller;
      // Giving up must also break a body that is half read, so the abort is passed on to the
      // stream by hand.
      signal.addEventListener('abort', () => controller?.error(signal.reason));
    };
    const headers = { 'content-type': 'application/json' };
    return new Response(new ReadableStream({ start }), { headers });
  });
  const arrive = async (text: string) => {
    // 19 s is just inside the 20 s of silence allowed between parts. Three parts take 57 s, far
    // beyond the first limit of 30 s, and pass only because each part starts the time anew.
    await vi.advanceTimersByTimeAsync(19_000);
    parts?.enqueue(new TextEncoder().encode(text));
  };
  const whole = verbs.get('/api/a');
  // The parts cut the JSON text in the middle, so it can be parsed only once all of them have
  // come.
  for (const part of ['"一', '二', '三"']) await arrive(part);
  parts?.close();
  expect(await whole).toBe('一二三');
  // The limit must be stopped after a success too, or its timer would stay behind.
  expect(vi.getTimerCount()).toBe(0);

  const failed = vi.fn();
  verbs.get('/api/a').catch(failed);
  await arrive('"一');
  // `parts` now belongs to the second reply. Its first part has come, so from here only the 20 s
  // of silence count.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(failed).toHaveBeenCalledWith(expect.objectContaining(noReply));
});

test('what is long to send has the time for it', async () => {
  const timeout = vi.spyOn(globalThis, 'setTimeout');
  const { verbs } = standInServer(() => json({}));
  const form = new FormData();
  form.append('file', new Blob([new Uint8Array(20_000_000)]));
  await verbs.post('/api/upload', form, { timeout: 120_000 });
  // 20,000,000 bytes at 10 a millisecond add 2,000,000 ms to the 10,000 for connecting and the
  // 120,000 asked for.
  expect(timeout).toHaveBeenCalledWith(expect.anything(), 130_000 + 2_000_000);
});

test('a tagged value comes only when it has changed', async () => {
  const { verbs, sent } = standInServer(({ headers }) =>
    headers.get('If-None-Match') === 'v2'
      ? new Response(null, { status: 304 })
      : json({ ok: true, data: [1] }, 200, { ETag: 'v2' }),
  );
  expect(await verbs.getIfChanged('/api/a')).toEqual({ value: [1], etag: 'v2' });
  expect(sent[0]?.headers.has('If-None-Match')).toBe(false);
  expect(await verbs.getIfChanged('/api/a', 'v1')).toEqual({ value: [1], etag: 'v2' });
  // A 304 is not `ok`, so it has to be caught before the step that throws on refusals.
  expect(await verbs.getIfChanged('/api/a', 'v2')).toBeUndefined();
});

test('a measurement is sent only while signed in and never ends the sign-in', async () => {
  const { verbs, sent, signIn, onUnauthorized } = standInServer(() =>
    json({ code: 'AUTH_REQUIRED' }, 401),
  );
  // The same refusal would end the sign-in if it came through `get`; `report` throws it without
  // that step.
  await expect(verbs.report('/api/m', {})).rejects.toMatchObject({ status: 401 });
  expect(onUnauthorized).not.toHaveBeenCalled();
  signIn.token = undefined;
  await verbs.report('/api/m', {});
  // The second report resolved without sending anything.
  expect(sent).toHaveLength(1);
});
