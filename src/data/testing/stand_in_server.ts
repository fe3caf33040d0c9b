import { vi } from 'vitest';
import { RestVerbs } from '../api/rest_verbs';

interface SentRequest {
  method: string;
  /** Path and query as sent. */
  url: string;
  headers: Headers;
  /** The JSON body, else the body as it is. */
  body: unknown;
  signal: AbortSignal;
}

type Answer = (request: SentRequest) => Response | Promise<Response>;

export const json = (value: unknown, status = 200, headers: Record<string, string> = {}) =>
  new Response(JSON.stringify(value), {
    status,
    headers: { 'Content-Type': 'application/json; charset=utf-8', ...headers },
  });

/** Puts `answer` in the place of the network until `vi.unstubAllGlobals`; tells what was sent. */
export function standInServer(answer: Answer) {
  const sent: SentRequest[] = [];
  const signIn: { token: string | undefined } = { token: 'T1' };
  const onUnauthorized = vi.fn();
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const { body, method = 'GET' } = init;
    const request: SentRequest = {
      method,
      url: url.replace('https://api.test', ''),
      headers: new Headers(init.headers),
      body: typeof body === 'string' ? JSON.parse(body) : body,
      signal: init.signal ?? new AbortController().signal,
    };
    sent.push(request);
    return answer(request);
  });
  const verbs = new RestVerbs({
    server: 'https://api.test',
    readToken: () => signIn.token,
    onUnauthorized,
  });
  return { verbs, sent, signIn, onUnauthorized };
}
