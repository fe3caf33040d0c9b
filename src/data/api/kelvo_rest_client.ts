import { KelvoApiError } from '../../core/kelvo_api_error';
import type { laterApi } from './later_api';
import type { liveApi } from './live_api';
import type { RestVerbs } from './rest_verbs';
import { startApi } from './start_api';

/** Every operation of the server's REST API by its name, as in `client.fetchChannelPage(…)`. */
export interface KelvoRestClient
  extends ReturnType<typeof startApi>,
    ReturnType<typeof liveApi>,
    ReturnType<typeof laterApi> {}

type Calls = Readonly<Record<string, (...args: unknown[]) => unknown>>;

/** Each is loaded at the first call that those before it do not have. */
const laterParts: readonly ((verbs: RestVerbs) => Promise<object>)[] = [
  async (verbs) => (await import('./live_api')).liveApi(verbs),
  async (verbs) => (await import('./later_api')).laterApi(verbs),
];

export function kelvoRestClient(verbs: RestVerbs): KelvoRestClient {
  const parts: object[] = [startApi(verbs)];
  const callOf = (name: string) => (parts.find((part) => name in part) as Calls)?.[name];
  const load = async (name: string) => {
    for (const [i, loadPart] of laterParts.entries()) {
      parts[i + 1] ??= await loadPart(verbs).catch(() => {
        throw KelvoApiError.noReply();
      });
      if (callOf(name)) break;
    }
    return callOf(name);
  };
  return new Proxy({} as KelvoRestClient, {
    get(_, name) {
      // Whoever awaits the client itself asks for a `then`.
      if (typeof name === 'symbol' || name === 'then') return undefined;
      // At once where it can be: a page that is being left waits for nothing.
      return callOf(name) ?? (async (...args: unknown[]) => (await load(name))?.(...args));
    },
  });
}
