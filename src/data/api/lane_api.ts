/*
 * Reads a project's task board from the server, either as a whole or one lane at a time. The first
 * three methods ask the same `task-lanes` address and differ in the query: by group, by mission,
 * or the heads of chosen missions. Further tasks of a lane are then fetched with the paging
 * methods, which take a cursor. Replies go straight to the readers of the lane protocol together
 * with `projectId`, and no state is kept between calls.
 */
import {
  laneKeysOf,
  lanePageFromJson,
  laneRowsFromJson,
  laneScreenFromJson,
  missionLanesFromJson,
  type ProjectLaneQuery,
} from '../../protocol/project_lane';
import { path } from './path';
import type { RestVerbs } from './rest_verbs';

/** How many missions the server opens in one reply. */
const mostExpanded = 3;

/** The task board of a project, lane by lane. */
export const laneApi = (verbs: RestVerbs) => ({
  async getTaskLanes(projectId: string, board: ProjectLaneQuery & { groupCursor?: string }) {
    // `laneKeysOf` gets the whole board, so the cursor has to be added by hand beside what it
    // returns.
    const query = { ...laneKeysOf(board), groupCursor: board.groupCursor };
    const reply = await verbs.get(path`/api/projects/${projectId}/task-lanes`, { query });
    return laneScreenFromJson(reply, projectId);
  },

  /** The board by missions; the first few of `expand` come with their lanes. */
  async getMissionBoard(
    projectId: string,
    board: ProjectLaneQuery & {
      missionCursor?: string;
      expand?: readonly string[];
      signal?: AbortSignal;
    },
  ) {
    // An absent `expand` becomes an empty list, so the query below can slice it without a check.
    const { missionCursor, expand = [], signal } = board;
    // With `expand` of a, b, c and d, the query carries `a,b,c`; d comes without its lanes. An
    // empty list joins to an empty string, which `|| undefined` turns into no parameter at all.
    const reply = await verbs.get(path`/api/projects/${projectId}/task-lanes`, {
      query: {
        ...laneKeysOf(board),
        missionCursor,
        expand: expand.slice(0, mostExpanded).join(',') || undefined,
      },
      signal,
    });
    return laneScreenFromJson(reply, projectId);
  },

  async getMissionLaneHeads(heads: {
    projectId: string;
    missionIds: readonly string[];
    signal?: AbortSignal;
  }) {
    const { projectId, missionIds, signal } = heads;
    // The ids travel as one comma-separated value and are not cut to `mostExpanded`, unlike
    // `expand` above.
    const reply = await verbs.get(path`/api/projects/${projectId}/task-lanes`, {
      query: { view: 'board', by: 'mission', missionIds: missionIds.join(',') },
      signal,
    });
    return laneScreenFromJson(reply, projectId);
  },

  async getTaskRows(projectId: string, taskIds: readonly string[]) {
    // The rows asked for are named by id, so there is no cursor and one call is the whole answer.
    const reply = await verbs.get(path`/api/projects/${projectId}/tasks/rows`, {
      query: { ids: taskIds.join(','), fields: 'row' },
    });
    return laneRowsFromJson(reply, projectId);
  },

  async pageProjectTasks(
    projectId: string,
    page: {
      lane: string;
      assignee?: string;
      cursor?: string;
      limit?: number;
      signal?: AbortSignal;
    },
  ) {
    const { lane, assignee, cursor, limit, signal } = page;
    // Filters left undefined are dropped from the URL, so without an `assignee` the lane is not
    // narrowed to one person.
    const reply = await verbs.get(path`/api/projects/${projectId}/tasks/page`, {
      query: { lane, assignee, cursor, limit },
      signal,
    });
    return lanePageFromJson(reply, projectId);
  },

  /** Tasks outside any mission. */
  async pageOtherLane(
    projectId: string,
    page: { lane: string; cursor?: string; limit: number; signal?: AbortSignal },
  ) {
    const { lane, cursor, limit, signal } = page;
    // Same address as `pageProjectTasks`; `by: 'mission'` is what sets this request apart.
    const reply = await verbs.get(path`/api/projects/${projectId}/tasks/page`, {
      query: { lane, by: 'mission', cursor, limit },
      signal,
    });
    return lanePageFromJson(reply, projectId);
  },

  async fetchMissionLanes(mission: { projectId: string; missionId: string; signal?: AbortSignal }) {
    const { projectId, missionId, signal } = mission;
    // The path names only the mission. `projectId` is not sent but is still needed, because the
    // reader takes it along with the reply.
    const reply = await verbs.get(path`/api/missions/${missionId}/lanes`, { signal });
    return missionLanesFromJson(reply, projectId);
  },

  async pageMissionLane(page: {
    projectId: string;
    missionId: string;
    lane: string;
    cursor?: string;
    limit?: number;
    signal?: AbortSignal;
  }) {
    const { projectId, missionId, lane, cursor, limit, signal } = page;
    // Naming a `lane` here makes the reply one page of that lane, so it is read with the page
    // reader and not with the one `fetchMissionLanes` uses.
    const reply = await verbs.get(path`/api/missions/${missionId}/lanes`, {
      query: { lane, cursor, limit },
      signal,
    });
    return lanePageFromJson(reply, projectId);
  },
});
