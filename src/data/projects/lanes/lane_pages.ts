/*
 * Loads further pages into a board's state and settles what happens when that state changes during
 * a request. The public methods check whether there is something to load, then go through
 * `#whileBusy`, which sets and clears the loading flag and sorts the outcomes; `reopen` skips it
 * and reads without a flag. `#loadRows` and `#loadPage` merge a reply only if the state is still
 * of the generation it was asked for. An overtaken request is started over from the current state,
 * except by `reopen`.
 */
import type { ProjectLaneQuery, ProjectLaneScreen } from '../../../protocol/project_lane';
import { isInvalidCursor, type LaneBoard } from './lane_board';
import { landedGroup, landedMission, toldIn } from './lane_landing';
import * as LaneLimits from './lane_limits';
import { compareRows } from './lane_order';
import {
  missionLaneOf,
  type ProjectLaneRows,
  type ProjectLaneState,
  taskLanes,
  withLane,
  withoutTasks,
  withPage,
  withTaskLanes,
} from './lane_state';
import type { MissionLanes } from './mission_lanes';

/**
 * `add` runs within the board's update, on the state of that moment and not on the one that
 * `fetch` was started from.
 */
interface FurtherPage {
  fetch(): Promise<ProjectLaneScreen>;
  add(state: ProjectLaneState, reply: ProjectLaneScreen): ProjectLaneState;
}

/**
 * A lane with 320 loaded rows is read again with 200; the rest comes back through `more`.
 */
const mostReopened = 200;

/** What a project's board shows beyond its first load: further tasks, assignees and missions, each when asked for. */
export class LanePages {
  readonly #board: LaneBoard;
  readonly #missions: MissionLanes;

  constructor(board: LaneBoard, missions: MissionLanes) {
    this.#board = board;
    this.#missions = missions;
  }

  /** Loads the next rows of a shown lane, or the first of a fold; false only when that failed. */
  async more({ id }: ProjectLaneRows): Promise<boolean> {
    const { shown } = this.#board;
    // The caller may hold an older copy of the lane, so the current one is looked up by id.
    const lane = shown && taskLanes(shown).find((one) => one.id === id);
    // True here means that there is nothing to do: the lane is gone, is loading already, or has no
    // further page. A fold has no cursor either but still gets its first rows.
    if (!lane || lane.loadingMore || (lane.opened && lane.cursor === undefined)) return true;
    const { query } = shown;
    const limit = lane.opened ? LaneLimits.pageOf(lane.key) : LaneLimits.firstOfFold;
    const result = await this.#whileBusy(
      query,
      (state, loadingMore) => withLane(state, lane, (now) => ({ ...now, loadingMore })),
      () => this.#loadRows(shown, lane, limit),
    );
    // The loading flag is cleared before the result arrives here; otherwise the repeated call
    // would stop at its own check.
    return result === 'overtaken' ? this.more(lane) : result === 'landed';
  }

  /** Reads a lane again as far as it was loaded. */
  async reopen(state: ProjectLaneState, lane: ProjectLaneRows): Promise<void> {
    const length = Math.max(LaneLimits.firstOfFold, lane.rows.length);
    // Without a cursor `#loadRows` treats the page as the start of the lane and replaces the rows
    // instead of adding to them.
    const fromStart = { ...lane, cursor: undefined };
    try {
      await this.#loadRows(state, fromStart, Math.min(mostReopened, length));
      this.#board.notify();
    } catch {
      this.#board.tryLater();
    }
  }

  /** Loads the next assignees; false only when that failed. */
  async moreGroups(): Promise<boolean> {
    const { client, projectId, shown } = this.#board;
    if (!shown?.nextGroupCursor || shown.loadingGroups) return true;
    const { query, nextGroupCursor: groupCursor } = shown;
    const result = await this.#whileBusy(
      query,
      (state, loadingGroups) => ({ ...state, loadingGroups }),
      () =>
        this.#loadPage(shown, {
          fetch: () => client.getTaskLanes(projectId, { ...query, groupCursor }),
          add: withMoreGroups,
        }),
    );
    return result === 'overtaken' ? this.moreGroups() : result === 'landed';
  }

  /** Loads the next missions; false only when that failed. */
  async moreMissionHeads(): Promise<boolean> {
    const { client, projectId, closed: signal, shown } = this.#board;
    if (!shown?.missionCursor || shown.loadingHeads) return true;
    const { query, missionCursor } = shown;
    const result = await this.#whileBusy(
      query,
      (state, loadingHeads) => ({ ...state, loadingHeads }),
      () =>
        this.#loadPage(shown, {
          fetch: () => client.getMissionBoard(projectId, { ...query, missionCursor, signal }),
          add: withMoreMissions,
        }),
    );
    // `shown` is from before the request and lacks the new missions, so the state is fetched
    // again.
    const landed = this.#board.stateOf(query);
    if (result === 'landed' && landed) {
      this.#missions.wantOpen();
      this.#missions.forgetEnded(landed);
    }
    return result === 'overtaken' ? this.moreMissionHeads() : result === 'landed';
  }

  /** With a cursor that the server has forgotten, all is loaded again. */
  async #whileBusy(
    query: ProjectLaneQuery,
    setBusy: (state: ProjectLaneState, busy: boolean) => ProjectLaneState,
    load: () => Promise<boolean>,
  ): Promise<'landed' | 'overtaken' | 'failed'> {
    // These functions are called apart from the board, so they must not depend on `this`.
    const { update, notify, closed, reload } = this.#board;
    const tell = (busy: boolean) => {
      update(query, (state) => setBusy(state, busy));
      notify();
    };
    tell(true);
    try {
      // A closed board counts as landed, because 'overtaken' would make the caller ask again.
      return (await load()) || closed.aborted ? 'landed' : 'overtaken';
    } catch (error) {
      if (!isInvalidCursor(error)) return 'failed';
      reload(undefined);
      return 'landed';
    } finally {
      // Runs after success, failure and reload alike, so the lane or list does not stay marked as
      // loading.
      tell(false);
    }
  }

  /** False when the state or the lane was read anew meanwhile: then the next page begins elsewhere. */
  async #loadRows(
    { query, generation, byMission }: ProjectLaneState,
    lane: ProjectLaneRows,
    limit: number,
  ): Promise<boolean> {
    const { late, closed, takeRefs, stateOf, update, readRows } = this.#board;
    const { answer: page, since } = await late.ask(this.#fetchRows(byMission, lane, limit));
    if (closed.aborted) return false;
    takeRefs(page.refs);
    const now = stateOf(query);
    const known = now && taskLanes(now).find(({ id }) => id === lane.id);
    // A further page fits only if the lane still waits at the cursor it was asked with; a page
    // from the start has nothing to continue.
    const isContinued = lane.cursor === undefined || known?.cursor === lane.cursor;
    if (now?.generation !== generation || !isContinued) return false;
    // What changed while the page was on its way stays where it is until it is read once more.
    const rows = page.rows.filter(({ taskId }) => !since.has(taskId));
    const fresh = new Set(rows.map(({ taskId }) => taskId));
    update(query, (state) =>
      withTaskLanes(state, (one) => {
        // A task that this page brings may still stand in the lane it came from, and would show
        // twice.
        if (one.id !== lane.id) return withoutTasks(one, fresh);
        const isStart = lane.cursor === undefined;
        // If 'a', 'b', 'c' were loaded, 'b' changed meanwhile and the first page now has 'a', 'b',
        // 'd', then 'b' is kept, 'a' and 'd' come from the page, and 'c' goes.
        const kept = isStart ? one.rows.filter(({ taskId }) => since.has(taskId)) : one.rows;
        const next = withPage({ ...one, rows: kept }, { ...page, rows });
        // A task may have been put in ahead of its page.
        const ordered = next.rows.toSorted((a, b) => compareRows(lane.key, a, b));
        // `end` comes from the whole page, including rows held back above, since it marks where
        // the server stopped. Only a reading from the start clears `outdated`, as a further page
        // says nothing about the rows before it.
        return {
          ...next,
          rows: ordered,
          end: page.rows.at(-1),
          outdated: !isStart && one.outdated,
        };
      }),
    );
    // Comes after the update, so that the changed tasks are read against the lane as it stands
    // with the new page.
    readRows(since.ids);
    return true;
  }

  #fetchRows(
    byMission: boolean,
    { key, assignee, missionId, cursor }: ProjectLaneRows,
    limit: number,
  ) {
    const { client, projectId, closed: signal } = this.#board;
    const page = { lane: key, cursor, limit, signal };
    if (!byMission) {
      return client.pageProjectTasks(projectId, { ...page, assignee });
    }
    // On a board by mission, lanes outside the missions carry 'none' and have a request of their
    // own.
    if (missionId === undefined || missionId === 'none')
      return client.pageOtherLane(projectId, page);
    return client.pageMissionLane({ projectId, missionId, ...page });
  }

  async #loadPage(
    { query, generation }: ProjectLaneState,
    { fetch, add }: FurtherPage,
  ): Promise<boolean> {
    const { late, closed, takeRefs, stateOf, update, readRows } = this.#board;
    const { answer, since } = await late.ask(fetch());
    if (closed.aborted) return false;
    takeRefs(answer.refs);
    // There is no check of the cursor here, only of the generation, which each first load raises
    // by one.
    if (stateOf(query)?.generation !== generation) return false;
    update(query, (state) => add(state, answer));
    readRows(since.ids);
    return true;
  }
}

function withMoreGroups(
  state: ProjectLaneState,
  { groups, nextGroupCursor }: ProjectLaneScreen,
): ProjectLaneState {
  // An assignee already shown keeps the loaded rows; the copy in this page is ignored.
  const known = new Set(state.groups.map(({ assigneeId }) => assigneeId));
  const fresh = groups.filter(({ assigneeId }) => !known.has(assigneeId));
  // Some may have come from another assignee meanwhile.
  const told = toldIn(fresh.map(({ open }) => open));
  const left = withTaskLanes(state, (lane) => withoutTasks(lane, told));
  // These groups are new to the state, so `landedGroup` has no older rows to merge and takes the
  // page as it is.
  const landed = fresh.map((data) => landedGroup(left, data, { changed: new Set(), told }));
  return { ...left, groups: [...left.groups, ...landed], nextGroupCursor };
}

function withMoreMissions(
  state: ProjectLaneState,
  { missionLanes: heads = [], missionCursor }: ProjectLaneScreen,
): ProjectLaneState {
  // Sequence 0 lets a later reading of the mission's lanes with 0 or more replace these.
  const fresh = heads
    .filter(({ missionId }) => !missionLaneOf(state, missionId))
    .map((head) => landedMission(undefined, head, { changed: new Set(), seq: 0 }));
  // The cursor is taken over even when undefined, and then `moreMissionHeads` stops at its first
  // check.
  return { ...state, missionLanes: [...state.missionLanes, ...fresh], missionCursor };
}
