import { accountApi } from './account_api';
import { agentApi } from './agent_api';
import { chatApi } from './chat_api';
import { laneApi } from './lane_api';
import { missionApi } from './mission_api';
import { modelApi } from './model_api';
import { peopleApi } from './people_api';
import { projectApi } from './project_api';
import type { RestVerbs } from './rest_verbs';
import { skillApi } from './skill_api';
import { taskApi } from './task_api';

/** Every operation of the server's REST API by its name, as in `client.fetchChannelPage(…)`. */
export interface KelvoRestClient
  extends ReturnType<typeof accountApi>,
    ReturnType<typeof agentApi>,
    ReturnType<typeof chatApi>,
    ReturnType<typeof laneApi>,
    ReturnType<typeof missionApi>,
    ReturnType<typeof modelApi>,
    ReturnType<typeof peopleApi>,
    ReturnType<typeof projectApi>,
    ReturnType<typeof skillApi>,
    ReturnType<typeof taskApi> {}

export function kelvoRestClient(verbs: RestVerbs): KelvoRestClient {
  return {
    ...accountApi(verbs),
    ...agentApi(verbs),
    ...chatApi(verbs),
    ...laneApi(verbs),
    ...missionApi(verbs),
    ...modelApi(verbs),
    ...peopleApi(verbs),
    ...projectApi(verbs),
    ...skillApi(verbs),
    ...taskApi(verbs),
  };
}
