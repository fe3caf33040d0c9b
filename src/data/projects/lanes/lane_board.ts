import { KelvoApiError } from '../../../core/kelvo_api_error';
import type { LateAnswers } from '../../../core/late_answers';
import type { ProjectLaneQuery, ProjectLaneRefs } from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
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
  /** Requests for tasks go through it, and every change of a task is noted there. */
  readonly late: LateAnswers<ProjectTaskView>;
  /** Numbers the requests that bring rows of missions. */
  nextSeq(): number;
  stateOf(query: ProjectLaneQuery): ProjectLaneState | undefined;
  update(
    query: ProjectLaneQuery,
    change: (state: ProjectLaneState) => ProjectLaneState,
  ): ProjectLaneState | undefined;
  /** Tells the views. */
  notify(): void;
  takeRefs(refs: ProjectLaneRefs): void;
  /** Loads the shown state again; undefined when anything may have changed. */
  reload(changed: ChangedTasks): void;
  /** Reads these tasks of the shown state again, and puts them where they belong. */
  readRows(taskIds: Iterable<string>): void;
  /** Something could not be read: what is out of date is tried again after a pause. */
  tryLater(): void;
}

/** The server has forgotten where the next page begins. */
export function isInvalidCursor(error: unknown): boolean {
  return error instanceof KelvoApiError && error.status === 400 && error.code === 'CURSOR_INVALID';
}
