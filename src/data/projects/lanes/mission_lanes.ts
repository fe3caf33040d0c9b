import { KelvoApiError } from '../../../core/kelvo_api_error';
import type {
  ProjectLaneData,
  ProjectLaneScreen,
  ProjectMissionLaneHead,
} from '../../../protocol/project_lane';
import type { LaneBoard } from './lane_board';
import { isStalled, withWritten } from './lane_changes';
import type { ProjectLaneFolds } from './lane_folds';
import { landedMission, toldIn, withMissionLanes } from './lane_landing';
import { missionLaneOf, type ProjectLaneState, withoutTasks, withTaskLanes } from './lane_state';

interface LaneFetch {
  readonly seq: number;
  readonly request: AbortController;
}

/** How many missions the server opens in one reply. */
const mostExpanded = 3;
const headsPause = 2000;
const mostHeads = 20;
const noChanges: ReadonlySet<string> = new Set();

/** What a server without a mission's lanes in one reply is asked for instead. */
const singleLanes = [
  ['in_progress', 10],
  ['queued', 5],
  ['todo', 5],
  ['done', 1],
] as const;

/**
 * The missions of a board that is arranged by them. Their heads always come with the board, their tasks only while they
 * are open: a few within the board's reply, the others one by one.
 */
export class MissionLanes {
  readonly #board: LaneBoard;
  readonly #folds: ProjectLaneFolds;
  readonly #fetches = new Map<string, LaneFetch>();
  readonly #failed = new Set<string>();
  /** The heads to be read next. */
  readonly #wanted = new Set<string>();
  #pause: ReturnType<typeof setTimeout> | undefined;
  #headsRequest: { ids: readonly string[]; request: AbortController } | undefined;
  /** The server does not know the call for all lanes of a mission. */
  #isCallMissing = false;
  /** The number of the last load of the board. */
  #landedSeq = 0;

  constructor(board: LaneBoard, folds: ProjectLaneFolds) {
    this.#board = board;
    this.#folds = folds;
    folds.listen(() => this.wantOpen());
    board.closed.addEventListener('abort', () => clearTimeout(this.#pause), { once: true });
  }

  hasFailed(missionId: string): boolean {
    return this.#failed.has(missionId);
  }

  /** Open missions whose tasks could not be read. */
  get #missing(): readonly string[] {
    return [...this.#failed].filter((id) => this.#folds.isOpen(id));
  }

  get isBehind(): boolean {
    return this.#missing.length > 0;
  }

  async readMissing(state: ProjectLaneState): Promise<void> {
    await Promise.all(this.#missing.map((id) => this.#fetchLanes(state, id)));
  }

  /** After a reconnect the server may be a newer one. */
  tryCallAgain(): void {
    this.#isCallMissing = false;
  }

  /** The missions whose tasks a board's reply should bring: those that the member opened last. */
  expandOf({ loaded, byMission, missionIds, gone }: ProjectLaneState): readonly string[] {
    const candidates = this.#folds.allOpen.filter(
      (id) => !gone.has(id) && (!loaded || !byMission || missionIds.has(id)),
    );
    return candidates.slice(-mostExpanded);
  }

  /** A load with this number has landed: requests that it has overtaken end, and open missions get their tasks. */
  onLanded(state: ProjectLaneState, seq: number): void {
    this.#landedSeq = seq;
    for (const missionId of this.#fetches.keys()) {
      if (!missionLaneOf(state, missionId)) this.#dropFetch(missionId);
    }
    for (const mission of state.missionLanes) {
      const { missionId } = mission.head;
      const isFetching = (this.#fetches.get(missionId)?.seq ?? 0) > seq;
      if (mission.seq === seq) {
        this.#failed.delete(missionId);
        if (!isFetching) this.#dropFetch(missionId);
      } else if (mission.seq < seq && !isFetching && this.#folds.isOpen(missionId)) {
        void this.#fetchLanes(state, missionId);
      }
    }
    this.forgetEnded(state);
  }

  /** Loads the tasks of a mission on the board, unless they are there. */
  want(missionId: string): void {
    const { shown } = this.#board;
    const mission = shown && missionLaneOf(shown, missionId);
    if (!mission || this.#fetches.has(missionId)) return;
    // While it was closed, its tasks were not kept up to date.
    if (mission.lanes.length > 0 && mission.seq >= this.#landedSeq) return;
    void this.#fetchLanes(shown, missionId);
  }

  /** Loads what open missions still miss. */
  wantOpen(): void {
    for (const { head } of this.#board.shown?.missionLanes ?? [])
      if (this.#folds.isOpen(head.missionId)) this.want(head.missionId);
  }

  forgetEnded(state: ProjectLaneState): void {
    if (!state.byMission) return;
    const areAllLoaded = state.missionCursor === undefined;
    this.#folds.drop((id) => state.gone.has(id) || (areAllLoaded && !missionLaneOf(state, id)));
  }

  /** Reads the heads of these missions again, now or once the last reading is two seconds past. */
  wantHeads(missionIds: readonly string[]): void {
    for (const id of missionIds) this.#wanted.add(id);
    if (this.#pause === undefined) void this.#pullHeads();
  }

  async #pullHeads(): Promise<void> {
    const { client, projectId, closed, shown } = this.#board;
    this.#headsRequest?.request.abort();
    const ids = [...new Set([...(this.#headsRequest?.ids ?? []), ...this.#wanted])];
    this.#headsRequest = undefined;
    this.#wanted.clear();
    if (closed.aborted || ids.length === 0 || !shown?.loaded || !shown.byMission) return;
    this.#pause = setTimeout(() => {
      this.#pause = undefined;
      if (this.#wanted.size > 0) void this.#pullHeads();
    }, headsPause);
    if (ids.length > mostHeads || shown.loading) {
      this.#board.reload(noChanges);
      return;
    }
    const running = { ids, request: new AbortController() };
    this.#headsRequest = running;
    const signal = AbortSignal.any([closed, running.request.signal]);
    try {
      const reply = await client.getMissionLaneHeads({ projectId, missionIds: ids, signal });
      if (signal.aborted) return;
      this.#board.takeRefs(reply.refs);
      const { shown: now } = this.#board;
      if (now?.query === shown.query && now.generation === shown.generation) {
        this.#landHeads(now, ids, reply);
      }
    } catch {
      if (!signal.aborted) this.#board.reload(noChanges);
    } finally {
      if (this.#headsRequest === running) this.#headsRequest = undefined;
    }
  }

  #landHeads(state: ProjectLaneState, asked: readonly string[], reply: ProjectLaneScreen): void {
    const heads = new Map((reply.missionLanes ?? []).map((head) => [head.missionId, head]));
    const missing = asked.filter((id) => !heads.has(id));
    for (const id of missing) this.#dropFetch(id);
    const areAllLoaded = state.missionCursor === undefined;
    let needsReload = missing.length > 0;
    for (const [id, head] of heads) {
      const old = missionLaneOf(state, id)?.head;
      // One without tasks is probably new, and not on a further page.
      if (!old) needsReload ||= areAllLoaded || hasNoTasks(head);
      else if (!reply.stalledHosts) needsReload ||= !isSameSet(offlineOf(old), offlineOf(head));
    }
    this.#board.update(state.query, (now) => ({
      ...now,
      gone: new Set([...now.gone, ...missing]),
      stalledHosts: reply.stalledHosts ?? now.stalledHosts,
      missionLanes: now.missionLanes
        // One that a further page brought, and that is gone.
        .filter(({ head: { missionId } }) => {
          return now.missionIds.has(missionId) || !missing.includes(missionId);
        })
        .map((mission) => {
          const head = heads.get(mission.head.missionId);
          return head
            ? landedMission(mission, head, { changed: noChanges, seq: mission.seq })
            : mission;
        }),
    }));
    if (needsReload) this.#board.reload(noChanges);
    this.#board.notify();
  }

  async #fetchLanes({ query }: ProjectLaneState, missionId: string): Promise<void> {
    this.#dropFetch(missionId);
    const seq = this.#board.nextSeq();
    const fetch = { seq, request: new AbortController() };
    this.#fetches.set(missionId, fetch);
    if (this.#failed.delete(missionId)) this.#board.notify();
    const signal = AbortSignal.any([this.#board.closed, fetch.request.signal]);
    try {
      const { answer: lanes, since } = await this.#board.late.ask(this.#lanesOf(missionId, signal));
      if (signal.aborted) return;
      const told = toldIn(lanes);
      this.#board.update(query, (state) => {
        const missionLanes = state.missionLanes.map((mission) =>
          mission.head.missionId === missionId && mission.seq <= seq
            ? withMissionLanes(mission, lanes, { changed: noChanges, seq })
            : mission,
        );
        // Some may have come from another mission meanwhile.
        const others = withTaskLanes({ ...state, missionLanes }, (lane) =>
          lane.missionId === missionId ? lane : withoutTasks(lane, told),
        );
        return withWritten(others, since);
      });
    } catch {
      if (signal.aborted) return;
      this.#failed.add(missionId);
      this.#board.tryLater();
    } finally {
      if (this.#fetches.get(missionId) === fetch) this.#fetches.delete(missionId);
    }
    this.#board.notify();
  }

  async #lanesOf(missionId: string, signal: AbortSignal): Promise<readonly ProjectLaneData[]> {
    const { client, projectId } = this.#board;
    if (!this.#isCallMissing) {
      try {
        const { lanes, refs } = await client.fetchMissionLanes({ projectId, missionId, signal });
        this.#board.takeRefs(refs);
        return lanes;
      } catch (error) {
        if (!isUnknownCall(error)) throw error;
        this.#isCallMissing = true;
      }
    }
    return Promise.all(
      singleLanes.map(async ([key, limit]) => {
        const mission = { projectId, missionId, lane: key, limit, signal };
        const { rows, nextCursor, refs } = await client.pageMissionLane(mission);
        this.#board.takeRefs(refs);
        return { key, rows, nextCursor };
      }),
    );
  }

  #dropFetch(missionId: string): void {
    this.#fetches.get(missionId)?.request.abort();
    this.#fetches.delete(missionId);
  }
}

function isUnknownCall(error: unknown): boolean {
  return error instanceof KelvoApiError && error.status === 400 && error.code === 'MISSION_INVALID';
}

function hasNoTasks({ counts }: ProjectMissionLaneHead): boolean {
  const { todo, queued, inProgress, done, cancelled } = counts;
  return todo + queued + inProgress + done + cancelled === 0;
}

/** The tasks of a mission that stand still because their computer is offline. */
function offlineOf({ active }: ProjectMissionLaneHead): ReadonlySet<string> {
  return new Set(active.filter(isStalled).map(({ taskId }) => taskId));
}

function isSameSet(a: ReadonlySet<string>, b: ReadonlySet<string>): boolean {
  return a.size === b.size && [...a].every((one) => b.has(one));
}
