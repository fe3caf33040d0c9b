import { KelvoApiError } from '../../core/kelvo_api_error';
import { SilenceLimit } from '../../core/silence_limit';
import { asMap, asText, type JsonMap } from '../../core/wire_json';

export type Query = Readonly<Record<string, string | number | undefined>>;

interface RestVerbsSetup {
  /** The origin of the server, without a trailing slash. */
  server: string;
  /** The signed-in member's token; asked anew for every request. */
  readToken: () => string | undefined;
  /** The server no longer accepts the sign-in that is current. */
  onUnauthorized: (error: KelvoApiError) => void;
}

interface Request {
  query?: Query;
  body?: object;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** How long the server may take to answer, and be silent within its answer. */
  timeout?: number;
}

const connectTimeout = 10_000;
const replyTimeout = 20_000;
/** For requests that carry a file. */
export const uploadTimeout = 120_000;
/** In characters: the browser lets only so much outlive its page, all requests together. */
const mostToOutlive = 4096;
/** Bytes a millisecond on a line that is slow and yet alive: sending alone never times out on it. */
const slowestUpload = 10;

const signInRefusals = new Set(['AUTH_REQUIRED', 'AUTH_TOKEN_INVALID']);

/** Requests to the server's REST API: each resolves with the reply's value or throws `KelvoApiError`. */
export class RestVerbs {
  readonly #setup: RestVerbsSetup;

  constructor(setup: RestVerbsSetup) {
    this.#setup = setup;
  }

  get(path: string, options: { query?: Query; signal?: AbortSignal } = {}): Promise<unknown> {
    return this.#value('GET', path, options);
  }

  post(path: string, body: object, options: { timeout?: number } = {}): Promise<unknown> {
    return this.#value('POST', path, { ...options, body });
  }

  put(path: string, body: object, query?: Query): Promise<unknown> {
    return this.#value('PUT', path, { body, query });
  }

  patch(path: string, body: object): Promise<unknown> {
    return this.#value('PATCH', path, { body });
  }

  delete(path: string, query?: Query): Promise<unknown> {
    return this.#value('DELETE', path, { query });
  }

  /** The value with its entity tag; nothing when it is still the one that `etag` names. */
  async getIfChanged(
    path: string,
    etag?: string,
  ): Promise<{ value: unknown; etag: string | undefined } | undefined> {
    const headers: Record<string, string> = etag ? { 'If-None-Match': etag } : {};
    const reply = await this.#send('GET', path, { headers });
    if (reply.status === 304) return undefined;
    return { value: this.#accept(reply), etag: reply.etag };
  }

  /**
   * Sends a measurement, even while the page goes away. Nothing is sent while signed out, and a
   * refusal has no say in the sign-in.
   */
  async report(path: string, body: object): Promise<void> {
    if (!this.#setup.readToken()) return;
    const reply = await this.#send('POST', path, { body });
    if (!reply.ok) throw errorOf(reply);
  }

  async #value(method: string, path: string, request: Request): Promise<unknown> {
    return this.#accept(await this.#send(method, path, request));
  }

  #accept(reply: Reply): unknown {
    if (reply.ok) return unwrap(reply.body);
    const error = errorOf(reply);
    if (error.status === 401 && signInRefusals.has(error.code ?? '')) {
      // A late refusal of an earlier sign-in must not end the one that came after it.
      const current = this.#setup.readToken();
      if (!current || current === reply.token) this.#setup.onUnauthorized(error);
    }
    throw error;
  }

  async #send(method: string, path: string, request: Request): Promise<Reply> {
    const token = this.#setup.readToken();
    const headers = new Headers(request.headers);
    if (token) headers.set('Authorization', `Bearer ${token}`);
    const { body, size } = encodeBody(request.body);
    if (typeof body === 'string') headers.set('Content-Type', 'application/json');

    const timeout = request.timeout ?? replyTimeout;
    const silence = new SilenceLimit();
    const signals = [silence.signal];
    if (request.signal) signals.push(request.signal);
    silence.allow(connectTimeout + size / slowestUpload + timeout);
    try {
      const response = await fetch(this.#setup.server + path + queryText(request.query), {
        method,
        headers,
        body,
        signal: AbortSignal.any(signals),
        // What the member changes reaches the server also when they leave at once.
        keepalive: method !== 'GET' && size <= mostToOutlive,
        // Answers are the member's own and change at any time: no browser cache.
        cache: 'no-store',
      });
      return {
        ok: response.ok,
        status: response.status,
        etag: response.headers.get('etag') ?? undefined,
        token,
        body: await decodeBody(heard(response, () => silence.allow(timeout))),
      };
    } catch {
      throw KelvoApiError.noReply();
    } finally {
      silence.stop();
    }
  }
}

interface Reply {
  ok: boolean;
  status: number;
  etag: string | undefined;
  /** The token that the request was sent with. */
  token: string | undefined;
  body: unknown;
}

/**
 * The value inside a reply of the form { ok or code, data }; any other reply is the value itself.
 * What "ok" says is not heeded: a failure has a status of its own.
 */
export function unwrap(body: unknown): unknown {
  const json = asMap(body);
  if (!json || !Object.hasOwn(json, 'data')) return body;
  return Object.hasOwn(json, 'ok') || Object.hasOwn(json, 'code') ? json.data : body;
}

/** The reply as an object; a failure with `message` when it is none. */
export function mapOrFail(reply: unknown, message: string): JsonMap {
  return asMap(reply) ?? badReply(message);
}

/** The text, which must be there and not empty; else a failure with `message`. */
export function textOrFail(value: unknown, message: string): string {
  return asText(value) || badReply(message);
}

/** Fails because a reply has not the shape that it must have. */
export function badReply(message: string): never {
  throw new KelvoApiError({ status: 0, error: message });
}

function errorOf({ status, body }: Reply): KelvoApiError {
  const { ok, error, code, ...details } = asMap(body) ?? {};
  return new KelvoApiError({
    status,
    error: asText(error) ?? `HTTP ${status}`,
    code: asText(code),
    details: Object.keys(details).length > 0 ? details : undefined,
  });
}

function queryText(query: Query = {}): string {
  const given = Object.entries(query).filter(([, value]) => value !== undefined);
  if (given.length === 0) return '';
  return `?${new URLSearchParams(given.map(([key, value]) => [key, String(value)]))}`;
}

function encodeBody(body: object | undefined): { body?: string | FormData; size: number } {
  if (!body) return { size: 0 };
  if (body instanceof FormData) {
    let size = 0;
    for (const part of body.values()) size += typeof part === 'string' ? part.length : part.size;
    return { body, size };
  }
  const text = JSON.stringify(body);
  return { body: text, size: text.length };
}

/** The same answer; `onNews` is called for every part of it that comes. */
function heard(response: Response, onNews: () => void): Response {
  const transform = (part: Uint8Array, out: TransformStreamDefaultController<Uint8Array>) => {
    onNews();
    out.enqueue(part);
  };
  return new Response(response.body?.pipeThrough(new TransformStream({ transform })), response);
}

async function decodeBody(response: Response): Promise<unknown> {
  const text = await response.text();
  if (text === '') return undefined;
  try {
    if (/[/+]json\b/i.test(response.headers.get('content-type') ?? '')) return JSON.parse(text);
    throw new Error('somebody else has answered in place of the server');
  } catch (error) {
    // A refusal counts by its status; a success that can't be read is none.
    if (response.ok) throw error;
    return text;
  }
}
