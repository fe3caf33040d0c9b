/*
 * Keeps a small project in memory as the server's truth and joins it to a `ProjectNews` and a
 * `ProjectRepository` through a hand-made client. A change to a task replaces the `tasks` array,
 * raises the shared clock and puts an event into `events`; a client call or storage read puts a
 * request into `requests`. Neither moves by itself: a test runs the event closures, and calls
 * `serve` and then `reply`, or `fail`, for each request. So a test picks the order in which news
 * and answers reach the repository, and can compare what that holds with `laneOf` and `countsOf`.
 */
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { ProjectHome, ProjectRunningView } from '../../protocol/project';
import {
  type ProjectLaneData,
  ProjectLanePage,
  type ProjectLaneQuery,
  ProjectLaneRowsResult,
  ProjectLaneScreen,
  ProjectMissionLanes,
  ProjectStalledHost,
} from '../../protocol/project_lane';
import { ProjectTaskView } from '../../protocol/project_task';
import { ClientProjectChangedEnvelope } from '../../protocol/server_envelopes';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import { SteadyReads } from '../link/steady_reads';
import { compareRows } from '../projects/lanes/lane_order';
import { ProjectNews } from '../projects/project_news';
import { ProjectRepository } from '../projects/project_repository';
import { testKeptEdits } from './test_kept_edits';

/**
 * A request is settled in two steps: `serve` reads the data, and the function it returns later
 * hands that over. Changes made between the two are missing from the reply, which then arrives out
 * of date.
 */
interface Request {
  /** Hands over what the server saw when it answered; undefined while the request is on its way. */
  answer?: () => void;
  /** Lets the server answer now. */
  readonly serve: () => () => void;
  /**
   * Settles the promise without any read, which is how `fail` ends a request.
   */
  readonly reject: (error: Error) => void;
}

interface Page {
  readonly cursor?: string;
  readonly limit?: number;
}

const statuses = ['todo', 'queued', 'in_progress', 'done', 'cancelled'];
/**
 * Leaves out `cancelled`, the last status, so the order of `statuses` matters here.
 */
const boardLanes = statuses.slice(0, 4);
const firstPage = 4;
/**
 * Pages both missions and groups: four missions come as 3 and 1, five assignees as 3 and 2.
 */
const headsOfPage = 3;

/**
 * One project at the server for tests: the truth about its tasks, and a repository that hears of them over a link that
 * loses what is on its way when it breaks, and by requests that take their time and answer in any order.
 */
export class SimulatedProject {
  readonly id = 'p';
  readonly missions = ['m1', 'm2', 'm3', 'm4'];
  /**
   * The last entry is the group of tasks without an assignee, which lanes ask for as 'none'.
   */
  readonly assignees = ['a1', 'a2', 'a3', 'a4', undefined];
  readonly reads = new SteadyReads();
  readonly news: ProjectNews;
  readonly projects: ProjectRepository;
  tasks: readonly ProjectTaskView[] = [];
  /** Which agents work on which computer; those of `away` are offline. */
  readonly hosts = [
    ['a1', 'a2'],
    ['a3', 'a4'],
  ];
  /**
   * Holds the very arrays of `hosts`, compared by identity, so an equal copy of a host would not
   * be found.
   */
  away = new Set<readonly string[]>();
  online = true;
  /** Who is signed in; the server writes every title for its reader. */
  member = 1;
  /**
   * Told but not yet delivered, oldest first; `disconnect` drops whatever is still in here.
   */
  events: (() => void)[] = [];
  requests: Request[] = [];
  /**
   * A counter, not wall time. It gives task ids, `createdAt`, `updatedAt` and `countsAt`, so a
   * later change has a higher number.
   */
  #clock = 1000;
  /**
   * Only ever grows, so that a cursor, which is an index into it, stays valid for as long as the
   * project lives.
   */
  readonly #cursors: ProjectTaskView[] = [];

  constructor() {
    // The cast hides that only the methods built in `#client` exist; code under test that needs
    // another one has to get it there first.
    const client = this.#client() as KelvoRestClient;
    const channels = { refreshBoundRow() {}, refreshRowsOfProject() {} };
    const storage = new MemoryKeyValueStorage();
    // Storage reads wait in `requests` like calls to the server, and see the value as it is when
    // they are served, not when they were asked.
    storage.read = (key) => this.#ask(() => storage.values.get(key));
    this.news = new ProjectNews({ client, channels, reads: this.reads });
    this.projects = new ProjectRepository({
      client,
      news: this.news,
      kept: testKeptEdits(),
      reads: this.reads,
      storage,
      memberId: () => 'me',
    });
  }

  // What happens at the server

  add(fields: Partial<ProjectTaskView>): ProjectTaskView {
    // Adding takes two ticks, one here and one in `change`. The first task of a fresh project is
    // `t1001`, created at 1001 and updated at 1002. Only `change` tells of it, so there is one
    // event.
    const at = ++this.#clock;
    const task = ProjectTaskView.of({ taskId: `t${at}`, projectId: this.id, createdAt: at });
    this.tasks = [...this.tasks, task];
    return this.change(task.taskId, fields);
  }

  /**
   * Expects the id of a task that exists. The result is the reader's view, while `tasks` keeps the
   * plain task.
   */
  change(taskId: string, fields: Partial<ProjectTaskView>): ProjectTaskView {
    const old = this.tasks.find((one) => one.taskId === taskId) as ProjectTaskView;
    const at = ++this.#clock;
    const status = fields.status ?? old.status;
    // The order of the spreads counts: `waitingInput` falls back to false unless `fields` sets it,
    // and the three stamps at the end override whatever `fields` says. `queueOrder` and `doneAt`
    // keep their first value while the status stays, and are lost when it is left.
    const task = {
      ...old,
      waitingInput: false,
      ...fields,
      updatedAt: at,
      queueOrder: status === 'queued' ? (old.queueOrder ?? at) : undefined,
      doneAt: status === 'done' ? (old.doneAt ?? at) : undefined,
    };
    // Builds a new array and leaves the old task untouched, so answers already read keep what they
    // saw.
    this.tasks = this.tasks.map((one) => (one === old ? task : one));
    // Comes after the swap, because the event counts the tasks in `this.tasks`.
    this.#tell(task, old);
    return this.#forReader(task);
  }

  toggleHost(host: readonly string[]): void {
    // `delete` tells whether the host was away, so one line flips it either way.
    if (!this.away.delete(host)) this.away.add(host);
    // The tasks themselves do not change, but their `pauseKind` for the reader does, so each
    // running task of that host gets an event with a tick of its own.
    for (const task of this.tasks) {
      if (task.status !== 'in_progress' || !host.includes(task.assigneeId ?? '')) continue;
      this.#clock += 1;
      this.#tell(task, task);
    }
  }

  /**
   * A computer counts as stalled only while it is away and one of its agents has a task in
   * progress. With a1 busy, a2 idle and their host away, the entry names a1 alone.
   */
  get stalledHosts(): readonly ProjectStalledHost[] {
    const isBusy = (id: string) =>
      this.tasks.some(({ status, assigneeId }) => status === 'in_progress' && assigneeId === id);
    return this.hosts
      .filter((host) => this.away.has(host) && host.some(isBusy))
      .map((host) => ProjectStalledHost.of({ agentIds: host.filter(isBusy) }));
  }

  remove(taskId: string): void {
    const task = this.tasks.find((one) => one.taskId === taskId) as ProjectTaskView;
    // Taken out before the event is made, so its counts are already without the task. Asking for
    // the row afterwards lists the id under `missing`.
    this.tasks = this.tasks.filter((one) => one !== task);
    this.#clock += 1;
    this.#tell(task, task);
  }

  // The way between the two

  disconnect(): void {
    // From here on changes leave no event. Requests can still be made, since `#ask` does not look
    // at this flag.
    this.online = false;
    this.reads.handleConnectionState('connecting');
    // Events on their way are lost for good. Requests that were served stay in the list, and a
    // test can still reply to them.
    this.events = [];
    // What the server has not answered by now it never will.
    for (const request of this.requests.filter(({ answer }) => !answer)) this.fail(request);
  }

  reconnect(): void {
    // Nothing missed is sent again; catching up is left to the news object, which hears of the
    // connection next.
    this.online = true;
    void this.news.handleConnectionState();
  }

  serve(request: Request): void {
    // Serving twice keeps the first reading.
    request.answer ??= request.serve();
  }

  reply(request: Request): void {
    // A request that has not been served stays in the list, and its promise stays open.
    if (!request.answer) return;
    this.requests.splice(this.requests.indexOf(request), 1);
    request.answer();
  }

  fail(request: Request): void {
    // Expects a request that is still in the list: for one that is gone, `indexOf` gives -1 and
    // `splice` would take out the last.
    this.requests.splice(this.requests.indexOf(request), 1);
    request.reject(new Error('no network'));
  }

  /** The next member signs in on the same device. */
  signOut(): void {
    this.news.clearOnLogout();
    // Answers served from now on are written for the new member, while those served earlier still
    // carry the old number when they arrive.
    this.member += 1;
  }

  // What it holds

  /** The tasks of a lane in their order, as the reader sees them. */
  laneOf(
    key: string,
    { assignee, missionId }: { assignee?: string; missionId?: string } = {},
  ): readonly ProjectTaskView[] {
    // An `assignee` left undefined does not filter; 'none' picks the tasks that have none. The
    // same goes for `missionId`.
    return this.tasks
      .filter((task) => assignee === undefined || (task.assigneeId ?? 'none') === assignee)
      .filter((task) => missionId === undefined || (task.missionId ?? 'none') === missionId)
      .filter(({ status, waitingInput }) => {
        const isOver = ['done', 'cancelled'].includes(status);
        // Asked before the status keys, so a waiting task is in this lane whatever its status.
        if (key === 'needsMe') return waitingInput;
        return key === 'open' ? !isOver : key === 'terminal' ? isOver : status === key;
      })
      .map((task) => this.#forReader(task))
      .sort((a, b) => compareRows(key, a, b));
  }

  countsOf(tasks: readonly ProjectTaskView[]) {
    const count = (key: string) => tasks.filter(({ status }) => status === key).length;
    // `waitingInput` cuts across the statuses: a running task that waits is counted under both.
    return {
      todo: count('todo'),
      queued: count('queued'),
      inProgress: count('in_progress'),
      done: count('done'),
      cancelled: count('cancelled'),
      waitingInput: tasks.filter(({ waitingInput }) => waitingInput).length,
    };
  }

  /**
   * Worked out at each reading and never stored. A title such as `1002 for 1` shows which state of
   * the task was read, and for which member.
   */
  #forReader(task: ProjectTaskView): ProjectTaskView {
    const { assigneeId, status } = task;
    const isAway = [...this.away].some((host) => host.includes(assigneeId ?? ''));
    const pauseKind = status === 'in_progress' && isAway ? 'offline' : undefined;
    return {
      ...task,
      title: `${task.updatedAt} for ${this.member}`,
      clock: { ...task.clock, pauseKind },
      // Where rows are read, the clock's fields stand among the others.
      ...{ pauseKind },
    };
  }

  #tell(task: ProjectTaskView, old: ProjectTaskView): void {
    if (!this.online) return;
    const { taskId } = task;
    // Built at the moment of the change, so an event delivered late still carries the counts and
    // `countsAt` of that moment. The former assignee is named too, since a task that moves leaves
    // one lane and enters another.
    const envelope = ClientProjectChangedEnvelope.fromJson({
      projectId: this.id,
      reason: 'task_changed',
      taskIds: [taskId],
      assignees: [task.assigneeId, old.assigneeId].filter(Boolean),
      missionIds: [task.missionId].filter(Boolean),
      taskCounts: this.countsOf(this.tasks),
      countsAt: this.#clock,
    });
    this.events.push(() => this.news.applyProjectChanged(envelope));
  }

  #client(): Partial<KelvoRestClient> {
    // A function, so that the member is read when the request is served.
    const refs = () => ({ people: { a1: { name: `a1 for ${this.member}` } }, missions: {} });
    const lanePage = (lane: string, whose: object, page: Page) =>
      ProjectLanePage.of({ ...this.#page(lane, whose, page), refs: refsOf(refs()) });
    // The second argument only supplies `groupCursor`; `getTaskLanes` passes its query for both.
    // Spreading `false` adds nothing, so only a board gets the member's own lane.
    const screen = (query: ProjectLaneQuery, page: { groupCursor?: string }) => ({
      ...refs(),
      stalledHosts: this.stalledHosts,
      ...(query.view === 'group' ? this.#groups(query, page) : { lanes: this.#lanes(query) }),
      ...(query.view === 'board' && this.#mine()),
    });
    return {
      fetchProjectsRunningView: () => this.#ask(() => ProjectRunningView.of({})),
      getProjectHome: () =>
        this.#ask(() => {
          const taskCounts = this.countsOf(this.tasks);
          return ProjectHome.fromJson({ project: { taskCounts }, countsAt: this.#clock });
        }),
      getTaskLanes: (_, query) => this.#ask(() => ProjectLaneScreen.fromJson(screen(query, query))),
      getMissionBoard: (_, { missionCursor = '0', expand = [] }) =>
        this.#ask(() => {
          // The cursor is an index as text. The first page holds m1 to m3 and gives '3'; the next
          // holds m4 and gives none.
          const start = Number(missionCursor);
          const ids = this.missions.slice(start, start + headsOfPage);
          const next = start + headsOfPage;
          return ProjectLaneScreen.fromJson({
            ...refs(),
            ...this.#mine(),
            stalledHosts: this.stalledHosts,
            missionLanes: ids.map((id) => this.#head(id, expand.includes(id))),
            missionCursor: next < this.missions.length ? String(next) : undefined,
            otherLanes: boardLanes.map((key) => this.#page(key, { missionId: 'none' }, {})),
          });
        }),
      getMissionLaneHeads: ({ missionIds }) =>
        this.#ask(() =>
          ProjectLaneScreen.fromJson({
            ...refs(),
            stalledHosts: this.stalledHosts,
            missionLanes: missionIds.map((id) => this.#head(id, false)),
          }),
        ),
      getTaskRows: (_, ids) =>
        this.#ask(() => {
          const rows = this.tasks.filter(({ taskId }) => ids.includes(taskId));
          // Each id asked for ends up either among the rows or here. The rows follow the order of
          // `tasks`, not that of `ids`.
          const missing = ids.filter((id) => !rows.some(({ taskId }) => taskId === id));
          return ProjectLaneRowsResult.fromJson({
            ...refs(),
            rows: rows.map((task) => this.#forReader(task)),
            missing,
          });
        }),
      pageProjectTasks: (_, { lane, assignee, ...page }) =>
        this.#ask(() => lanePage(lane, { assignee }, page)),
      pageOtherLane: (_, { lane, ...page }) =>
        this.#ask(() => lanePage(lane, { missionId: 'none' }, page)),
      pageMissionLane: ({ missionId, lane, ...page }) =>
        this.#ask(() => lanePage(lane, { missionId }, page)),
      fetchMissionLanes: ({ missionId }) =>
        this.#ask(() =>
          ProjectMissionLanes.fromJson({ ...refs(), lanes: this.#missionLanes(missionId) }),
        ),
      getProjectTask: (taskId) =>
        this.#ask(() => {
          const task = this.tasks.find((one) => one.taskId === taskId);
          if (!task) throw new Error('gone');
          return this.#forReader(task);
        }),
      updateProjectTask: (taskId, patch) =>
        this.#ask(() => {
          // The change happens when the request is served, so its event is queued before the reply
          // is given. An error thrown here rejects the promise at the reply.
          if (!this.tasks.some((one) => one.taskId === taskId)) throw new Error('gone');
          return this.change(taskId, patch as Partial<ProjectTaskView>);
        }),
    };
  }

  #mine() {
    const needsMe = this.#page('needsMe', {}, {});
    // Counts the whole lane, not the page: with six waiting tasks the page has four rows and the
    // count is 6.
    const count = this.laneOf('needsMe').length;
    return { needsMe, needsMeCount: count, waitingMe: count };
  }

  #lanes({ view, status }: ProjectLaneQuery) {
    // A status in the query wins over the view and leaves a single lane.
    const keys = status ? [status] : view === 'list' ? ['open', 'done', 'cancelled'] : boardLanes;
    return keys.map((key) => this.#page(key, {}, {}));
  }

  #groups({ status = 'open' }: ProjectLaneQuery, { groupCursor = '0' }: { groupCursor?: string }) {
    const start = Number(groupCursor);
    const next = start + headsOfPage;
    return {
      groups: this.assignees.slice(start, next).map((assigneeId) => {
        const assignee = assigneeId ?? 'none';
        // The counts cover all tasks of the assignee, while `open` holds only the lane of the
        // asked status.
        const own = this.tasks.filter((task) => task.assigneeId === assigneeId);
        const open = this.#page(status, { assignee }, {});
        return { assigneeId, counts: this.countsOf(own), open };
      }),
      nextGroupCursor: next < this.assignees.length ? String(next) : undefined,
    };
  }

  #head(missionId: string, expand: boolean) {
    const own = this.tasks.filter((task) => task.missionId === missionId);
    const active = own.filter(({ status }) => status === 'in_progress').slice(0, 5);
    return {
      missionId,
      counts: this.countsOf(own),
      active: active.map(({ taskId, updatedAt }) => ({ taskId, title: `${updatedAt}` })),
      ...(expand && { lanes: this.#missionLanes(missionId) }),
    };
  }

  #missionLanes(missionId: string): readonly ProjectLaneData[] {
    return boardLanes.map((key) => this.#page(key, { missionId }, {}));
  }

  /** A cursor stands for the last task before the next page, as it was then. */
  #page(key: string, whose: object, { cursor, limit = firstPage }: Page): ProjectLaneData {
    const end = cursor === undefined ? undefined : this.#cursors[Number(cursor)];
    // Compares places in the order instead of looking for the cursor's task, so paging goes on
    // even if that task has moved or been removed.
    const left = this.laneOf(key, whose).filter((task) => !end || compareRows(key, task, end) > 0);
    const rows = left.slice(0, limit);
    const last = rows.at(-1);
    // With exactly `limit` tasks left there is no further page. Six tasks give four rows and a
    // cursor, then two rows and none.
    if (left.length <= limit || !last) return { key, rows, nextCursor: undefined };
    // `push` returns the new length, so one less is the index of the task just added.
    return { key, rows, nextCursor: String(this.#cursors.push(last) - 1) };
  }

  #ask<T>(read: () => T): Promise<T> {
    return new Promise((resolve, reject) => {
      // Runs the read when the test serves, and keeps a thrown error for the reply just like a
      // result.
      const serve = () => {
        try {
          const seen = read();
          return () => resolve(seen);
        } catch (error) {
          return () => reject(error);
        }
      };
      this.requests.push({ serve, reject });
    });
  }
}

function refsOf(refs: object): ProjectLanePage['refs'] {
  return ProjectLanePage.fromJson(refs).refs;
}
