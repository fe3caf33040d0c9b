import { agentApi } from './agent_api';
import { laneApi } from './lane_api';
import { missionApi } from './mission_api';
import { modelApi } from './model_api';
import { projectApi } from './project_api';
import type { RestVerbs } from './rest_verbs';
import { skillApi } from './skill_api';
import { taskApi } from './task_api';

/** What only agents' pages, models, skills and projects ask of the server: half of all records. */
export const laterApi = (verbs: RestVerbs) => ({
  ...agentApi(verbs),
  ...laneApi(verbs),
  ...missionApi(verbs),
  ...modelApi(verbs),
  ...projectApi(verbs),
  ...skillApi(verbs),
  ...taskApi(verbs),
});
