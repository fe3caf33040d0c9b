import { KelvoApiError } from '../../core/kelvo_api_error';
import type { Unsubscribe } from '../../core/notifier';
import type { KeyValueStorage } from '../../platform/key_value_storage';
import type { ProjectChannelView } from '../../protocol/channel';
import { appended, type MissionDetail, type MissionView } from '../../protocol/mission';
import type { ProjectLocalEnvView } from '../../protocol/my_settings';
import {
  type ProjectHome,
  type ProjectMemberView,
  type ProjectView,
  withCounts,
} from '../../protocol/project';
import type { ProjectLanePage } from '../../protocol/project_lane';
import {
  eventsOf,
  type ProjectTaskSnapshot,
  withMoreEvents,
} from '../../protocol/project_task_event';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import type { OwnReads } from '../link/steady_reads';
import { ProjectPagedList } from '../project_paged_list';
import { FeedShelf } from './feed_shelf';
import { ProjectLaneFolds } from './lanes/lane_folds';
import * as LaneLimits from './lanes/lane_limits';
import { ProjectLaneStore } from './lanes/lane_store';
import { dayStart, ProjectDays } from './project_days';
import { ProjectProfiles } from './project_profiles';
import { ProjectTaskStepBook } from './project_task_step_book';
import type { FeedWatcher, SharedFeed } from './shared_feed';
import { signInAnswers } from './sign_in_answers';

/** A task with its activity; without a task when it is gone. */
export type ProjectTaskState = Omit<ProjectTaskSnapshot, 'task'> & {
  readonly task: ProjectTaskSnapshot['task'] | undefined;
};

export interface ReadsSetup {
  readonly client: KelvoRestClient;
  readonly reads: OwnReads;
  readonly storage: KeyValueStorage;
  /** Who is signed in. */
  readonly memberId: () => string | undefined;
}

const clamp = (count: number, least: number, most: number) =>
  Math.min(most, Math.max(least, count));
const keyOf = (projectId: string, id: string) => `${projectId}|${id}`;
const idsOf = (key: string) => key.split('|') as [projectId: string, id: string];

/**
 * The project data that somebody looks at: one copy of each record, list and board, however many views show it. What
 * a view watches is fetched at once, and again whenever it may have changed.
 */
export class ProjectReads {
  readonly people: ProjectProfiles;
  readonly steps = new ProjectTaskStepBook();
  protected readonly client: KelvoRestClient;
  protected readonly days: ProjectDays;
  protected readonly memberId: () => string | undefined;
  readonly #reads: OwnReads;
  readonly #storage: KeyValueStorage;
  /** Another one for each member. */
  #signIn = {};
  readonly #shelf = new FeedShelf(() => this.#reads);
  protected readonly homes = this.#shelf.kind<ProjectHome>({
    rank: 2,
    fetch: (projectId) => this.#fetchHome(projectId),
    onLeft: (projectId) => this.days.leaveMidnight(projectId),
    onClosed: (projectId) => this.#closeProject(projectId),
  });
  protected readonly cards = this.#shelf.kind<ProjectView>({
    fetch: (projectId) => this.client.getProjectCard(projectId),
  });
  protected readonly localEnvs = this.#shelf.kind<ProjectLocalEnvView>({
    fetch: (projectId) => this.client.getMyProjectLocalEnv(projectId),
  });
  protected readonly tasks = this.#shelf.kind<ProjectTaskState>({
    fetch: (key) => this.#fetchTask(...idsOf(key)),
  });
  protected readonly missions = this.#shelf.kind<MissionDetail>({
    fetch: (key) => this.#fetchMission(...idsOf(key)),
  });
  protected projects: ProjectPagedList<ProjectView> | undefined;
  protected readonly memberLists = new Map<string, ProjectPagedList<ProjectMemberView>>();
  protected readonly channelLists = new Map<string, ProjectPagedList<ProjectChannelView>>();
  protected readonly missionLists = new Map<string, ProjectPagedList<MissionView>>();
  protected readonly laneStores = new Map<string, ProjectLaneStore>();

  constructor({ client, reads, storage, memberId }: ReadsSetup) {
    this.client = signInAnswers(client, () => this.#signIn);
    this.#reads = reads;
    this.#storage = storage;
    this.memberId = memberId;
    this.people = new ProjectProfiles(this.client);
    this.days = new ProjectDays(this.client, (projectId) => this.homes.get(projectId));
  }

  /** The first screen of a project. */
  watchHome(projectId: string, watcher: FeedWatcher<ProjectHome>): Unsubscribe {
    return this.homes.of(projectId).watch(watcher);
  }

  cachedHome(projectId: string): ProjectHome | undefined {
    return this.homes.get(projectId)?.value;
  }

  async reloadHome(projectId: string): Promise<void> {
    await this.homes.get(projectId)?.reloadIfWatched();
  }

  watchCard(projectId: string, watcher: FeedWatcher<ProjectView>): Unsubscribe {
    return this.cards.of(projectId).watch(watcher);
  }

  async fetchCard(projectId: string): Promise<ProjectView> {
    const card = await this.client.getProjectCard(projectId);
    this.cards.get(projectId)?.put(card);
    return card;
  }

  /** What the member tells agents about the own computer. */
  watchLocalEnv(projectId: string, watcher: FeedWatcher<ProjectLocalEnvView>): Unsubscribe {
    return this.localEnvs.of(projectId).watch(watcher);
  }

  watchTask(
    projectId: string,
    taskId: string,
    watcher: FeedWatcher<ProjectTaskState>,
  ): Unsubscribe {
    return this.tasks.of(keyOf(projectId, taskId)).watch(watcher);
  }

  async reloadTask(projectId: string, taskId: string): Promise<void> {
    void this.reloadHome(projectId);
    await this.tasks.get(keyOf(projectId, taskId))?.reloadIfWatched();
  }

  /** Loads older events; false only when that failed. */
  async moreTaskEvents(projectId: string, taskId: string): Promise<boolean> {
    const feed = this.tasks.get(keyOf(projectId, taskId));
    const cursor = feed?.value?.nextCursor;
    return addPage(feed, cursor, async () => {
      const page = await this.client.pageTaskEventsV130(taskId, { cursor });
      return (state) =>
        state.nextCursor === cursor && state.events && state.task
          ? withMoreEvents({ ...state, task: state.task }, page)
          : state;
    });
  }

  /** A mission with some of its tasks. */
  watchMission(
    projectId: string,
    missionId: string,
    watcher: FeedWatcher<MissionDetail>,
  ): Unsubscribe {
    return this.missions.of(keyOf(projectId, missionId)).watch(watcher);
  }

  async reloadMission(projectId: string, missionId: string): Promise<void> {
    await this.missions.get(keyOf(projectId, missionId))?.reloadIfWatched();
  }

  /** Loads more tasks of a mission; false only when that failed. */
  async moreMissionTasks(projectId: string, missionId: string): Promise<boolean> {
    const feed = this.missions.get(keyOf(projectId, missionId));
    const cursor = feed?.value?.tasksNextCursor;
    return addPage(feed, cursor, async () => {
      const limit = LaneLimits.pageOf('open');
      const page = await this.client.getMissionPage(missionId, { cursor, limit });
      this.people.rememberUnknown(page.people);
      return (detail) => (detail.tasksNextCursor === cursor ? appended(detail, page) : detail);
    });
  }

  get projectList(): ProjectPagedList<ProjectView> {
    this.projects ??= new ProjectPagedList({
      reads: this.#reads,
      fetch: (page) => this.client.pageProjects(page),
      idOf: ({ projectId }) => projectId,
    });
    return this.projects;
  }

  membersOf(projectId: string): ProjectPagedList<ProjectMemberView> {
    return made(this.memberLists, projectId, () => {
      const { people } = this;
      return new ProjectPagedList({
        reads: this.#reads,
        fetch: (page) => this.client.pageProjectMembers(projectId, page),
        idOf: ({ memberId }) => memberId,
        onPage: (members) => people.rememberMembers(members),
      });
    });
  }

  /** The conversations that belong to a project. */
  channelsOf(projectId: string): ProjectPagedList<ProjectChannelView> {
    return made(
      this.channelLists,
      projectId,
      () =>
        new ProjectPagedList({
          reads: this.#reads,
          fetch: (page) => this.client.pageProjectChannels(projectId, page),
          idOf: ({ channelId }) => channelId,
        }),
    );
  }

  missionsOf(projectId: string, closed: boolean): ProjectPagedList<MissionView> {
    return made(
      this.missionLists,
      keyOf(projectId, closed ? 'closed' : 'active'),
      () =>
        new ProjectPagedList({
          reads: this.#reads,
          fetch: (page) => this.client.pageMissions(projectId, { ...page, closed }),
          idOf: ({ missionId }) => missionId,
        }),
    );
  }

  /** The task board. */
  lanesOf(projectId: string): ProjectLaneStore {
    return made(
      this.laneStores,
      projectId,
      () =>
        new ProjectLaneStore({
          projectId,
          client: this.client,
          onMine: (needsMe, waitingMe) =>
            this.homes
              .get(projectId)
              ?.patch((home) => ({ ...home, me: { ...home.me, needsMe, waitingMe } })),
          rememberPeople: (people) => this.people.rememberPeople(people),
          reads: this.#reads,
          folds: new ProjectLaneFolds(this.#storage, {
            memberId: this.memberId() ?? '',
            projectId,
          }),
        }),
    );
  }

  /** Tasks of a project that have not ended, to choose from. */
  async pageOpenTasks(projectId: string, cursor?: string): Promise<ProjectLanePage> {
    const page = await this.client.pageProjectTasks(projectId, { lane: 'open', cursor });
    this.people.rememberPeople(page.refs.people);
    return page;
  }

  refreshToday(projectId: string): Promise<void> {
    return this.days.refresh(projectId);
  }

  /** Empties everything for the next member. */
  protected clearReads(): void {
    this.#signIn = {};
    this.days.clear();
    this.people.clear();
    this.steps.clear();
    for (const kind of [this.homes, this.cards, this.localEnvs, this.tasks, this.missions]) {
      kind.closeAll();
    }
    this.projects?.close();
    this.projects = undefined;
    for (const lists of this.#lists) {
      for (const list of lists.values()) list.close();
      lists.clear();
    }
    for (const lanes of this.laneStores.values()) lanes.close();
    this.laneStores.clear();
  }

  get #lists(): readonly Map<string, ProjectPagedList<unknown>>[] {
    return [this.memberLists, this.channelLists, this.missionLists] as never;
  }

  /** Nobody looks at the project any more, and it has been forgotten. */
  #closeProject(projectId: string): void {
    this.laneStores.get(projectId)?.close();
    this.laneStores.delete(projectId);
    for (const lists of this.#lists) {
      for (const [key, list] of lists) {
        if (idsOf(key)[0] !== projectId || list.hasListeners) continue;
        list.close();
        lists.delete(key);
      }
    }
  }

  async #fetchHome(projectId: string): Promise<ProjectHome> {
    const home = await this.client.getProjectHome(projectId, dayStart());
    const feed = this.homes.get(projectId);
    if (home.today && feed?.isWatched) this.days.watchMidnight(projectId);
    // News may have brought newer counts meanwhile.
    const known = feed?.value;
    return known && known.countsAt > home.countsAt ? withCounts(home, known) : home;
  }

  async #fetchTask(projectId: string, taskId: string): Promise<ProjectTaskState> {
    const known = this.tasks.get(keyOf(projectId, taskId))?.value;
    const count = known?.events?.length ?? 0;
    const limit = count > 0 ? clamp(count, 50, 200) : undefined;
    const [task, events] = await Promise.all([
      this.client.getProjectTask(taskId, { detail: true }).catch((error: unknown) => {
        if (error instanceof KelvoApiError && error.status === 404) return undefined;
        throw error;
      }),
      this.client.pageTaskEventsV130(taskId, { limit }).catch(() => undefined),
    ]);
    if (task) this.people.rememberUnknown(task.people);
    if (task?.currentStep) this.steps.apply(task.currentStep);
    // An older page may have come meanwhile.
    const loaded = this.tasks.get(keyOf(projectId, taskId))?.value;
    return { task, ...eventsOf(events, loaded) };
  }

  async #fetchMission(projectId: string, missionId: string): Promise<MissionDetail> {
    const known = this.missions.get(keyOf(projectId, missionId))?.value?.tasks.length ?? 0;
    const [detail, missions] = await Promise.all([
      this.#fetchMissionTasks(missionId, known),
      this.client.missionsByIds(projectId, [missionId]).catch(() => []),
    ]);
    const counts = missions.find((mission) => mission.missionId === missionId)?.taskCounts;
    return { ...detail, counts, people: new Map() };
  }

  /** The mission with at least so many tasks, if it has them. */
  async #fetchMissionTasks(missionId: string, least: number): Promise<MissionDetail> {
    let limit = clamp(least, 100, 200);
    let detail = await this.client.getMissionPage(missionId, { limit });
    this.people.rememberUnknown(detail.people);
    while (detail.tasksNextCursor !== undefined && detail.tasks.length < least) {
      limit = clamp(least - detail.tasks.length, 100, 200);
      const cursor = detail.tasksNextCursor;
      const page = await this.client.getMissionPage(missionId, { cursor, limit });
      this.people.rememberUnknown(page.people);
      detail = appended(detail, page);
    }
    return detail;
  }
}

function made<T>(all: Map<string, T>, key: string, make: () => T): T {
  const known = all.get(key);
  if (known) return known;
  const one = make();
  all.set(key, one);
  return one;
}

/** Adds a page to a record, unless that was read anew meanwhile; false only when the page failed. */
async function addPage<T extends object>(
  feed: SharedFeed<T> | undefined,
  cursor: string | undefined,
  load: () => Promise<(value: T) => T>,
): Promise<boolean> {
  if (!feed || cursor === undefined) return true;
  const { generation } = feed;
  try {
    const add = await load();
    if (feed.generation === generation) feed.patch(add);
    return true;
  } catch {
    return false;
  }
}
