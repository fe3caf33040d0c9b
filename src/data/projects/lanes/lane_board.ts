import { KelvoApiError } from '../../../core/kelvo_api_error';
import type { ProjectLaneQuery, ProjectLaneRefs } from '../../../protocol/project_lane';
import type { KelvoRestClient } from '../../api/kelvo_rest_client';
import type { ChangedTasks } from './lane_landing';
import type { ProjectLaneState } from './lane_state';

export type ProjectLaneClient = Pick<
  KelvoRestClient,
  | 'getTaskLanes'
  | 'getMissionBoard'
  | 'getMissionLaneHeads'
  | 'getTaskRows'
  | 'getProjectTask'
  | 'pageProjectTasks'
  | 'pageOtherLane'
  | 'fetchMissionLanes'
  | 'pageMissionLane'
>;

/** What the parts of a project's lane store share. */
export interface LaneBoard {
  readonly projectId: string;
  readonly client: ProjectLaneClient;
  /** Aborted when the store ends: what arrives later is dropped. */
  readonly closed: AbortSignal;
  readonly shown: ProjectLaneState | undefined;
  /** Numbers the requests that bring rows of missions. */
  nextSeq(): number;
  update(
    query: ProjectLaneQuery,
    change: (state: ProjectLaneState) => ProjectLaneState,
  ): ProjectLaneState | undefined;
  /** Tells the views. */
  notify(): void;
  takeRefs(refs: ProjectLaneRefs): void;
  /** Loads the shown state again; undefined when anything may have changed. */
  reload(changed: ChangedTasks): void;
}

/** The server has forgotten where the next page begins. */
export function isInvalidCursor(error: unknown): boolean {
  return error instanceof KelvoApiError && error.status === 400 && error.code === 'CURSOR_INVALID';
}
