import { type ChangesSince, LateAnswers } from '../../../core/late_answers';
import { ChangeNotifier } from '../../../core/notifier';
import {
  isByMission,
  laneKeysOf,
  type ProjectLaneQuery,
  type ProjectLaneRefs,
  type ProjectLaneScreen,
} from '../../../protocol/project_lane';
import type { ProjectPeopleRef } from '../../../protocol/project_people';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { OwnReads } from '../../link/steady_reads';
import type { LaneBoard, ProjectLaneClient } from './lane_board';
import { LaneChanges, type TaskPush, withWritten } from './lane_changes';
import type { ProjectLaneFolds } from './lane_folds';
import { type ChangedTasks, landed } from './lane_landing';
import { LanePages } from './lane_pages';
import {
  everyLane,
  newLaneState,
  type ProjectLaneRows,
  type ProjectLaneState,
  taskLanes,
} from './lane_state';
import { MissionLanes } from './mission_lanes';
import { NeedsMeRows } from './needs_me_rows';

interface LaneStoreSetup {
  readonly projectId: string;
  readonly client: ProjectLaneClient;
  /** A board told how much needs the member, and how much waits for an answer. */
  onMine(needsMe: number, waitingMe: number): void;
  rememberPeople(people: ReadonlyMap<string, ProjectPeopleRef>): void;
  readonly reads: OwnReads;
  readonly folds: ProjectLaneFolds;
}

/** A load that was asked for while one ran. */
interface QueuedLoad {
  changed: ChangedTasks;
}

const mostStates = 4;
const longestRecall = 50;

/**
 * The task board of one project: a state for each way of looking at it, of which the shown one is kept up to date. The
 * states are immutable; the store tells when it has another.
 */
export class ProjectLaneStore extends ChangeNotifier {
  readonly folds: ProjectLaneFolds;
  readonly missions: MissionLanes;
  readonly needsMe: NeedsMeRows;
  readonly pages: LanePages;
  readonly #changes: LaneChanges;
  readonly #setup: LaneStoreSetup;
  readonly #board: LaneBoard;
  /** The one shown last is the last. */
  readonly #states = new Map<string, ProjectLaneState>();
  /** The numbers of the loads that are on their way. */
  readonly #loads = new Map<string, number>();
  readonly #queued = new Map<string, QueuedLoad>();
  readonly #missionNames = new Map<string, string>();
  readonly #end = new AbortController();
  #shownKey: string | undefined;
  #viewers = 0;
  #seq = 0;

  constructor(setup: LaneStoreSetup) {
    super();
    this.#setup = setup;
    this.folds = setup.folds;
    const store = this;
    const board: LaneBoard = {
      projectId: setup.projectId,
      client: setup.client,
      closed: this.#end.signal,
      get shown() {
        return store.shown;
      },
      late: new LateAnswers<ProjectTaskView>(),
      nextSeq: () => ++this.#seq,
      stateOf: (query) => this.stateOf(query),
      update: (query, change) => this.#update(query, change),
      notify: () => this.notify(),
      takeRefs: (refs) => this.#takeRefs(refs),
      reload: (changed) => this.#reload(changed),
      readRows: (taskIds) => this.#changes.readRows(taskIds),
      tryLater: () => this.#tryLater(),
    };
    this.#board = board;
    this.missions = new MissionLanes(board, setup.folds);
    this.needsMe = new NeedsMeRows(board);
    this.pages = new LanePages(board, this.missions);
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
    const { shown } = this;
    if (shown && key !== this.#shownKey && this.#changes.leave()) {
      this.#markStale((state) => state === shown);
    }
    const state = this.#states.get(key) ?? newLaneState(query);
    this.#shownKey = key;
    this.#states.delete(key);
    this.#states.set(key, state);
    const [oldest] = this.#states.keys();
    if (this.#states.size > mostStates && oldest !== undefined) this.#states.delete(oldest);
    void this.#loadShown();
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

  /** Anything may have changed. */
  markStale(): void {
    this.#markStale(() => true);
    this.needsMe.markOutdated();
  }

  /** After a reconnect, when any change may have been missed. */
  resync(): void {
    this.missions.tryCallAgain();
    this.#changes.forgetEchoes();
    this.markStale();
    this.#setup.reads.stopTrying(this);
    if (this.#viewers > 0) void this.#readOutdated().catch(() => this.#tryLater());
  }

  /** Somebody changed tasks. True when a board is loaded again for it that also tells what waits for the member. */
  applyTaskPush(push: TaskPush): boolean {
    this.#leaveStale();
    return this.#viewers > 0 && this.#changes.applyTaskPush(push);
  }

  applyMissionPush(missionIds: readonly string[] = []): void {
    const { shown } = this;
    this.#markStale((state) => state.byMission && (state !== shown || this.#viewers === 0));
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
    this.#markStale((state) => state !== shown);
    this.#changes.applyWritten(...written);
    return before;
  }

  /** Ends the store for its owner; what is on its way changes nothing any more. */
  close(): void {
    this.#end.abort();
    this.folds.dispose();
    this.dispose();
  }

  #leaveStale(): void {
    if (this.#viewers === 0) this.markStale();
    const { shown } = this;
    this.#markStale((state) => state !== shown);
  }

  #markStale(isStale: (state: ProjectLaneState) => boolean): void {
    for (const [key, state] of this.#states) {
      if (isStale(state)) this.#states.set(key, { ...state, stale: true });
    }
  }

  async #loadShown(): Promise<void> {
    const { shown } = this;
    if (!shown || shown.loading) return;
    if (!shown.loaded || shown.stale) await this.#load(shown.query, undefined);
    // Boards have brought them.
    if (this.needsMe.isOutdated) await this.needsMe.refresh();
  }

  /** Something could not be read: whatever is out of date is tried again until that succeeds. */
  #tryLater(): void {
    const { reads } = this.#setup;
    if (reads.isTrying(this)) return;
    void reads.keepTrying(this, async () => {
      if (this.#viewers > 0 && !this.#end.signal.aborted) await this.#readOutdated();
    });
  }

  async #readOutdated(): Promise<void> {
    const { shown } = this;
    if (!shown) return;
    const missions = shown.byMission && this.missions.readMissing(shown);
    await Promise.all([this.#loadShown(), this.#reopenOutdated(), missions]);
    const now = this.shown;
    if (!now || now.loading) return;
    const isBehind =
      now.stale ||
      this.needsMe.isOutdated ||
      outdatedLanes(now).length > 0 ||
      (now.byMission && this.missions.isBehind);
    if (isBehind) throw now.error ?? new Error('not all could be read');
  }

  async #reopenOutdated(): Promise<void> {
    const { shown } = this;
    if (shown) {
      await Promise.all(outdatedLanes(shown).map((lane) => this.pages.reopen(shown, lane)));
    }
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
    // What makes it stale from here on may be missing in the reply.
    this.#update(query, (old) => ({ ...old, loading: true, stale: false }));
    this.notify();
    const seq = ++this.#seq;
    this.#loads.set(key, seq);
    let hasFailed = false;
    try {
      const { answer, since } = await this.#board.late.ask(this.#fetchFirst(state));
      if (this.#end.signal.aborted || this.#loads.get(key) !== seq) return;
      this.#land(query, answer, { changed: state.stale ? undefined : changed, seq, since });
    } catch (error) {
      if (this.#end.signal.aborted || this.#loads.get(key) !== seq) return;
      hasFailed = true;
      this.#update(query, (old) => ({ ...old, error, stale: true }));
      // Other views leave it to the boards to bring what needs the member.
      if (query.view === 'board') this.needsMe.markOutdated();
      this.#tryLater();
    }
    this.#update(query, (old) => ({ ...old, loading: false }));
    const queued = this.#queued.get(key);
    this.#queued.delete(key);
    if (queued) void this.#load(query, queued.changed);
    else if (!hasFailed && this.#viewers > 0) void this.#loadShown();
    this.#changes.readRows([]);
    this.notify();
  }

  /** The first page of everything, and as many assignees and missions as are shown. */
  async #fetchFirst(state: ProjectLaneState): Promise<ProjectLaneScreen> {
    const { client, projectId } = this.#setup;
    const { query, groups, missionLanes } = state;
    const { signal } = this.#end;
    const fetch = (page: { groupCursor?: string; missionCursor?: string }) =>
      isByMission(query)
        ? client.getMissionBoard(projectId, {
            ...query,
            ...page,
            expand: this.missions.expandOf(state),
            signal,
          })
        : client.getTaskLanes(projectId, { ...query, ...page });
    if (isByMission(query)) await this.#recallFolds();
    let all = await fetch({});
    this.#takeRefs(all.refs);
    for (;;) {
      const { nextGroupCursor: groupCursor, missionCursor } = all;
      const hasGroups = !groupCursor || all.groups.length >= groups.length;
      const hasMissions = !missionCursor || (all.missionLanes ?? []).length >= missionLanes.length;
      if (hasGroups && hasMissions) return all;
      const page = await fetch({ groupCursor, missionCursor });
      this.#takeRefs(page.refs);
      all = {
        ...all,
        groups: [...all.groups, ...page.groups],
        nextGroupCursor: page.nextGroupCursor,
        missionLanes: all.missionLanes && [...all.missionLanes, ...(page.missionLanes ?? [])],
        missionCursor: page.missionCursor,
      };
    }
  }

  /** The board's reply brings the tasks of open missions, if it is soon known which those are. */
  async #recallFolds(): Promise<void> {
    const patience = new Promise((resolve) => setTimeout(resolve, longestRecall));
    await Promise.race([this.folds.load(), patience]);
  }

  #land(
    query: ProjectLaneQuery,
    reply: ProjectLaneScreen,
    {
      since,
      ...load
    }: { changed: ChangedTasks; seq: number; since: ChangesSince<ProjectTaskView> },
  ): void {
    const isOpen = (missionId: string) => this.folds.isOpen(missionId);
    const state = this.#update(query, (old) =>
      withWritten(landed(old, reply, { ...load, isOpen }), since),
    );
    if (!state) return;
    // Loads come without the rows that were asked for by themselves.
    const isPaged = taskLanes(state).some(({ paged }) => paged);
    if (state !== this.shown) {
      if (isPaged) this.#update(query, (old) => ({ ...old, stale: true }));
    } else {
      if (load.changed && isPaged) this.#changes.readRows(load.changed);
      void this.#reopenOutdated();
    }
    if (query.view === 'board') {
      if (reply.missionLanes || reply.needsMe) this.needsMe.land(state.needsMe, load.seq);
      if (reply.waitingMe !== undefined) {
        this.#setup.onMine(reply.needsMeCount ?? 0, reply.waitingMe);
      }
    }
    if (state.byMission) this.missions.onLanded(state, load.seq);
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

function outdatedLanes(state: ProjectLaneState): readonly ProjectLaneRows[] {
  return taskLanes(state).filter(({ opened, outdated }) => opened && outdated);
}

function keyOf(query: ProjectLaneQuery): string {
  return Object.values(laneKeysOf(query)).join('|');
}
