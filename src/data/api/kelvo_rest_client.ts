import { KelvoApiError } from '../../core/kelvo_api_error';
import { accountApi } from './account_api';
import { chatApi } from './chat_api';
import type { laterApi } from './later_api';
import { peopleApi } from './people_api';
import type { RestVerbs } from './rest_verbs';

/** Every operation of the server's REST API by its name, as in `client.fetchChannelPage(…)`. */
export interface KelvoRestClient
  extends ReturnType<typeof accountApi>,
    ReturnType<typeof chatApi>,
    ReturnType<typeof peopleApi>,
    ReturnType<typeof laterApi> {}

/** The code of `laterApi` is loaded at its first call: its records are as large as all others together. */
export function kelvoRestClient(verbs: RestVerbs): KelvoRestClient {
  const first = { ...accountApi(verbs), ...chatApi(verbs), ...peopleApi(verbs) };
  return new Proxy(first as KelvoRestClient, {
    get(_, name) {
      // Whoever awaits the client itself asks for a `then`.
      if (typeof name === 'symbol' || name === 'then') return undefined;
      if (name in first) return first[name as keyof typeof first];
      return async (...args: unknown[]) => {
        const api: object = await loadLater(verbs);
        return (api as Record<string, (...args: unknown[]) => unknown>)[name]?.(...args);
      };
    },
  });
}

async function loadLater(verbs: RestVerbs): Promise<ReturnType<typeof laterApi>> {
  const module = await import('./later_api').catch(() => {
    throw KelvoApiError.noReply();
  });
  return module.laterApi(verbs);
}
