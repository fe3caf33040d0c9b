import { ChangeNotifier } from '../../../core/notifier';
import {
  isByMission,
  type ProjectLaneQuery,
  type ProjectLaneRefs,
  type ProjectLaneScreen,
} from '../../../protocol/project_lane';
import type { ProjectPeopleRef } from '../../../protocol/project_people';
import { isInvalidCursor, type LaneBoard, type ProjectLaneClient } from './lane_board';
import { LaneChanges, type TaskPush } from './lane_changes';
import { type ChangedTasks, landed, landedGroup, landedMission } from './lane_landing';
import * as LaneLimits from './lane_limits';
import {
  everyLane,
  isSameLane,
  missionLaneOf,
  newLaneState,
  type ProjectLaneRows,
  type ProjectLaneState,
  withLane,
  withPage,
} from './lane_state';
import { MissionLanes } from './mission_lanes';
import { NeedsMeRows } from './needs_me_rows';

interface LaneStoreSetup {
  readonly projectId: string;
  readonly client: ProjectLaneClient;
  /** A board told how much needs the member, and how much waits for an answer. */
  onMine(needsMe: number, waitingMe: number): void;
  rememberPeople(people: ReadonlyMap<string, ProjectPeopleRef>): void;
}

/** A load that was asked for while one ran. */
interface QueuedLoad {
  changed: ChangedTasks;
}

const mostStates = 4;
const longestRecall = 50;
const mostReopened = 200;

/**
 * The task board of one project: a state for each way of looking at it, of which the shown one is kept up to date. The
 * states are immutable; the store tells when it has another.
 */
export class ProjectLaneStore extends ChangeNotifier {
  readonly missions: MissionLanes;
  readonly needsMe: NeedsMeRows;
  readonly #changes: LaneChanges;
  readonly #setup: LaneStoreSetup;
  /** The one shown last is the last. */
  readonly #states = new Map<string, ProjectLaneState>();
  readonly #queued = new Map<string, QueuedLoad>();
  readonly #missionNames = new Map<string, string>();
  readonly #end = new AbortController();
  #shownKey: string | undefined;
  #viewers = 0;
  #seq = 0;
  #isRecalling = false;

  constructor(setup: LaneStoreSetup) {
    super();
    this.#setup = setup;
    const store = this;
    const board: LaneBoard = {
      projectId: setup.projectId,
      client: setup.client,
      closed: this.#end.signal,
      get shown() {
        return store.shown;
      },
      nextSeq: () => ++this.#seq,
      update: (query, change) => this.#update(query, change),
      notify: () => this.notify(),
      takeRefs: (refs) => this.#takeRefs(refs),
      reload: (changed) => this.#reload(changed),
    };
    this.missions = new MissionLanes(board);
    this.needsMe = new NeedsMeRows(board);
    this.#changes = new LaneChanges(board, this.missions, this.needsMe);
  }

  get shown(): ProjectLaneState | undefined {
    return this.#shownKey === undefined ? undefined : this.#states.get(this.#shownKey);
  }

  stateOf(query: ProjectLaneQuery): ProjectLaneState | undefined {
    return this.#states.get(keyOf(query));
  }

  missionNameOf(missionId: string): string | undefined {
    return this.#missionNames.get(missionId);
  }

  /** Makes this the way in which the tasks are shown, and loads what is missing or out of date. */
  show(query: ProjectLaneQuery): void {
    const key = keyOf(query);
    const state = this.#states.get(key) ?? newLaneState(query);
    this.#shownKey = key;
    this.#states.delete(key);
    this.#states.set(key, state);
    const [oldest] = this.#states.keys();
    if (this.#states.size > mostStates && oldest !== undefined) this.#states.delete(oldest);
    this.#loadShown();
    this.notify();
  }

  /** Loads the shown tasks again. */
  async refresh(): Promise<void> {
    if (this.shown) await this.#load(this.shown.query, undefined);
  }

  /** For as long as somebody looks at the project, what is shown follows the server. */
  attach(): void {
    this.#viewers += 1;
    if (this.#viewers === 1) this.markStale();
  }

  detach(): void {
    this.#viewers = Math.max(0, this.#viewers - 1);
  }

  markStale(isStale: (state: ProjectLaneState) => boolean = () => true): void {
    for (const [key, state] of this.#states) {
      if (isStale(state)) this.#states.set(key, { ...state, stale: true });
    }
  }

  /** After a reconnect, when any change may have been missed. */
  resync(): void {
    this.missions.tryCallAgain();
    this.markStale();
    if (this.#viewers > 0) this.#reload(undefined);
  }

  /** Holds the first load back, for a moment at most, until it is known which missions were open the last time. */
  async recallFirst(remembered: Promise<readonly string[]>): Promise<void> {
    if (this.#isRecalling) return;
    this.#isRecalling = true;
    const opened = await Promise.race([
      remembered.catch(() => undefined),
      new Promise<undefined>((resolve) => setTimeout(resolve, longestRecall)),
    ]);
    this.#isRecalling = false;
    if (this.#end.signal.aborted) return;
    if (opened) this.missions.restoreOpened(opened);
    this.#loadShown();
  }

  /** Loads the next rows of a shown lane, or the first of a fold; false only when that failed. */
  async more(lane: ProjectLaneRows): Promise<boolean> {
    const { shown } = this;
    const current = shown && everyLane(shown).find((one) => isSameLane(one, lane));
    if (!current || current.loadingMore) return true;
    if (current.opened && current.cursor === undefined) return true;
    const { query, generation } = shown;
    const change = (next: (lane: ProjectLaneRows) => ProjectLaneRows) =>
      this.#update(query, (state) => withLane(state, lane, next));
    change((rows) => ({ ...rows, loadingMore: true }));
    this.notify();
    return this.#page(query, async () => {
      const page = await this.#fetchPage(shown, current);
      // The first page of a fold continues nothing: it fits whatever was loaded meanwhile.
      const before = current.opened ? generation : this.stateOf(query)?.generation;
      this.#landPage(query, before, page, (state) =>
        withLane(state, lane, (rows) => ({ ...withPage(rows, page), paged: rows.opened })),
      );
    }).finally(() => {
      change((rows) => ({ ...rows, loadingMore: false }));
      this.notify();
    });
  }

  /** Loads the next assignees; false only when that failed. */
  async moreGroups(): Promise<boolean> {
    const { shown } = this;
    if (!shown?.nextGroupCursor || shown.loadingGroups) return true;
    const { query, generation, nextGroupCursor: groupCursor } = shown;
    this.#update(query, (state) => ({ ...state, loadingGroups: true }));
    this.notify();
    return this.#page(query, async () => {
      const { client, projectId } = this.#setup;
      const reply = await client.getTaskLanes(projectId, { ...query, groupCursor });
      this.#landPage(query, generation, reply, (state) => {
        const known = new Set(state.groups.map(({ assigneeId }) => assigneeId));
        const fresh = reply.groups.filter(({ assigneeId }) => !known.has(assigneeId));
        return {
          ...state,
          groups: [...state.groups, ...fresh.map((data) => landedGroup(state, data, undefined))],
          nextGroupCursor: reply.nextGroupCursor,
        };
      });
    }).finally(() => {
      this.#update(query, (state) => ({ ...state, loadingGroups: false }));
      this.notify();
    });
  }

  /** Loads the next missions; false only when that failed. */
  async moreMissionHeads(): Promise<boolean> {
    const { shown } = this;
    if (!shown?.missionCursor || shown.loadingHeads) return true;
    const { query, generation, missionCursor } = shown;
    this.#update(query, (state) => ({ ...state, loadingHeads: true }));
    this.notify();
    return this.#page(query, async () => {
      const { client, projectId } = this.#setup;
      const { signal } = this.#end;
      const reply = await client.getMissionBoard(projectId, { ...query, missionCursor, signal });
      const landedState = this.#landPage(query, generation, reply, (state) => {
        const fresh = (reply.missionLanes ?? []).filter(
          ({ missionId }) => !missionLaneOf(state, missionId),
        );
        const lanes = fresh.map((head) =>
          landedMission(undefined, head, { changed: undefined, seq: 0 }),
        );
        return {
          ...state,
          missionLanes: [...state.missionLanes, ...lanes],
          missionCursor: reply.missionCursor,
        };
      });
      if (!landedState) return;
      this.missions.wantOpen(landedState);
      this.missions.forgetEnded(landedState);
    }).finally(() => {
      this.#update(query, (state) => ({ ...state, loadingHeads: false }));
      this.notify();
    });
  }

  /** Somebody changed tasks. True when a board is loaded again for it that also tells what waits for the member. */
  applyTaskPush(push: TaskPush): boolean {
    this.#leaveStale();
    return this.#viewers > 0 && this.#changes.applyTaskPush(push);
  }

  applyMissionPush(missionIds: readonly string[] = []): void {
    const { shown } = this;
    this.markStale((state) => state.byMission && (state !== shown || this.#viewers === 0));
    if (this.#viewers === 0 || !shown || !isByMission(shown.query)) return;
    // What is on its way already may be older.
    if (shown.loading || (shown.byMission && missionIds.length === 0)) this.#reload(new Set());
    else if (shown.byMission) this.missions.wantHeads(missionIds);
  }

  /** The member changed a task. The status that it had on the board before, if it was there. */
  applyWritten(...written: Parameters<LaneChanges['applyWritten']>): string | undefined {
    const [{ taskId }] = written;
    const before = [...this.#states.values()]
      .flatMap((state) => everyLane(state).flatMap(({ rows }) => rows))
      .find((row) => row.taskId === taskId)?.status;
    const { shown } = this;
    this.markStale((state) => state !== shown);
    this.#changes.applyWritten(...written);
    return before;
  }

  /** Ends the store for its owner; what is on its way changes nothing any more. */
  close(): void {
    this.#end.abort();
    this.dispose();
  }

  #leaveStale(): void {
    const { shown } = this;
    this.markStale((state) => state !== shown || this.#viewers === 0);
  }

  #loadShown(): void {
    const { shown } = this;
    if (!shown || shown.loading || this.#isRecalling) return;
    if (!shown.loaded || shown.stale) void this.#load(shown.query, undefined);
  }

  #reload(changed: ChangedTasks): void {
    if (this.shown) void this.#load(this.shown.query, changed);
  }

  /** One load at a time for each state; what is asked for meanwhile becomes one more. */
  async #load(query: ProjectLaneQuery, changed: ChangedTasks): Promise<void> {
    const state = this.stateOf(query);
    if (!state || this.#end.signal.aborted) return;
    const key = keyOf(query);
    if (state.loading) {
      const queued = this.#queued.get(key);
      const isFull = !changed || (queued && !queued.changed);
      const all = new Set([...(queued?.changed ?? []), ...(changed ?? [])]);
      this.#queued.set(key, { changed: isFull ? undefined : all });
      return;
    }
    this.#update(query, (old) => ({ ...old, loading: true }));
    this.notify();
    const seq = ++this.#seq;
    try {
      const reply = await this.#fetchFirst(state);
      if (this.#end.signal.aborted) return;
      this.#takeRefs(reply.refs);
      this.#land(query, reply, { changed, seq });
    } catch (error) {
      if (this.#end.signal.aborted) return;
      this.#update(query, (old) => ({ ...old, error }));
    }
    this.#update(query, (old) => ({ ...old, loading: false }));
    const queued = this.#queued.get(key);
    this.#queued.delete(key);
    if (queued) void this.#load(query, queued.changed);
    this.#changes.onLoaded();
    this.notify();
  }

  #fetchFirst(state: ProjectLaneState): Promise<ProjectLaneScreen> {
    const { client, projectId } = this.#setup;
    const { query } = state;
    if (!isByMission(query)) return client.getTaskLanes(projectId, query);
    const expand = this.missions.expandOf(state);
    return client.getMissionBoard(projectId, { ...query, expand, signal: this.#end.signal });
  }

  #land(
    query: ProjectLaneQuery,
    reply: ProjectLaneScreen,
    load: { changed: ChangedTasks; seq: number },
  ): void {
    const state = this.#update(query, (old) => landed(old, reply, load));
    if (!state) return;
    for (const lane of everyLane(state)) {
      if (lane.opened && lane.outdated) void this.#reopen(state, lane);
    }
    if (query.view === 'board') {
      if (reply.missionLanes || reply.needsMe) this.needsMe.land(state.needsMe);
      if (reply.waitingMe !== undefined) {
        this.#setup.onMine(reply.needsMeCount ?? 0, reply.waitingMe);
      }
    }
    this.missions.onLanded(state, load.seq);
  }

  /** What a further page adds to a state, unless that was loaded anew meanwhile. */
  #landPage(
    query: ProjectLaneQuery,
    generation: number | undefined,
    { refs }: Pick<ProjectLaneScreen, 'refs'>,
    add: (state: ProjectLaneState) => ProjectLaneState,
  ): ProjectLaneState | undefined {
    if (this.#end.signal.aborted) return undefined;
    this.#takeRefs(refs);
    if (this.stateOf(query)?.generation !== generation) return undefined;
    return this.#update(query, add);
  }

  /** Reads an open fold again, as far as it was loaded. */
  async #reopen(state: ProjectLaneState, fold: ProjectLaneRows): Promise<void> {
    const { query, generation } = state;
    const limit = Math.min(mostReopened, Math.max(LaneLimits.firstOfFold, fold.rows.length));
    const page = await this.#fetchPage(state, { ...fold, cursor: undefined }, limit).catch(
      // The next load tries again.
      () => undefined,
    );
    if (!page) return;
    const fresh = { rows: page.rows, cursor: page.nextCursor, outdated: false };
    this.#landPage(query, generation, page, (now) =>
      withLane(now, fold, (lane) => ({ ...lane, ...fresh })),
    );
    this.notify();
  }

  #fetchPage(
    { byMission }: ProjectLaneState,
    lane: ProjectLaneRows,
    limit = lane.opened ? LaneLimits.pageOf(lane.key) : LaneLimits.firstOfFold,
  ) {
    const { client, projectId } = this.#setup;
    const { signal } = this.#end;
    const { key, assignee, missionId, cursor } = lane;
    const page = { lane: key, cursor, limit, signal };
    if (missionId !== undefined) return client.pageMissionLane({ projectId, missionId, ...page });
    const isOther = byMission && assignee === undefined && key !== 'needsMe';
    if (isOther) return client.pageOtherLane(projectId, page);
    return client.pageProjectTasks(projectId, { ...page, assignee });
  }

  /** False only when the page failed. With a cursor that the server has forgotten, all is loaded again. */
  async #page(query: ProjectLaneQuery, load: () => Promise<void>): Promise<boolean> {
    try {
      await load();
    } catch (error) {
      if (!isInvalidCursor(error)) return false;
      void this.#load(query, undefined);
    }
    return true;
  }

  #update(
    query: ProjectLaneQuery,
    change: (state: ProjectLaneState) => ProjectLaneState,
  ): ProjectLaneState | undefined {
    const key = keyOf(query);
    const state = this.#states.get(key);
    if (!state) return undefined;
    const next = change(state);
    this.#states.set(key, next);
    return next;
  }

  #takeRefs({ people, missions }: ProjectLaneRefs): void {
    for (const [id, name] of missions) this.#missionNames.set(id, name);
    if (people.size > 0) this.#setup.rememberPeople(people);
  }
}

function keyOf({ view, status, alert = false, by }: ProjectLaneQuery): string {
  return [view, status, alert, by].join('|');
}
