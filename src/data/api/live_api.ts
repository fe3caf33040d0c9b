import { accountApi } from './account_api';
import { chatApi } from './chat_api';
import { peopleApi } from './people_api';
import type { RestVerbs } from './rest_verbs';

/** What the live part of the app asks of the server, and the pages that are opened first. */
export const liveApi = (verbs: RestVerbs) => ({
  ...accountApi(verbs),
  ...chatApi(verbs),
  ...peopleApi(verbs),
});
