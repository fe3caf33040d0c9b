import type { RefObject } from 'react';
import { Answers } from '../../../core/answers';
import { Emitter, type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import { nowMs } from '../../../core/time_stamp_util';
import type { ProjectTaskAct } from '../../../data/projects/project_failure';
import type { ProjectTaskState } from '../../../data/projects/project_reads';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { ProjectHome } from '../../../protocol/project';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectAccess } from '../detail/project_detail_controller';
import type { ProjectPeople, ProjectPerson } from '../people/project_people';

/** After these the member wants to see how the task stands now. */
const movingActs: readonly ProjectTaskAct[] = [
  'complete',
  'cancel',
  'reopen',
  'releaseResources',
  'content',
];
/** So long after it ended may what the member did still show. */
const actEchoes = 3000;

interface ProjectTaskDetailSetup {
  readonly projectId: string;
  readonly taskId: string;
  /** The signed-in member. */
  readonly memberId: string;
  readonly repository: ProjectRepository;
  readonly people: Pick<ProjectPeople, 'person'>;
  /** They tell when names may have changed. */
  readonly peopleSources: readonly Listenable[];
}

/** One open task: what all parts of its page show and share. */
export class ProjectTaskDetailController {
  readonly projectId: string;
  readonly taskId: string;
  readonly memberId: string;
  readonly repository: ProjectRepository;
  /** Undefined until it is loaded; without a task when that is gone, or hidden from the member. */
  readonly snapshot = new ValueNotifier<ProjectTaskState | undefined>(undefined);
  readonly home = new ValueNotifier<ProjectHome | undefined>(undefined);
  readonly access = new ValueNotifier<ProjectAccess>({ govern: false, member: false }, sameValue);
  /** Nothing is there to show, and the last attempt to load the task failed. */
  readonly failed = new ValueNotifier(false);
  /** What the member does to the task right now: one thing at a time. `useSpinning` shows it. */
  readonly busy = new ValueNotifier<ProjectTaskAct | undefined>(undefined);
  /** What the member has begun meanwhile; it follows in this order. */
  readonly following = new ValueNotifier<readonly ProjectTaskAct[]>([]);
  readonly loadingMore = new ValueNotifier(false);
  /** Older events could not be loaded; see `retryEvents`. */
  readonly moreFailed = new ValueNotifier(false);
  /** Who is behind an id; another function once one of its answers has changed. Views: `useTaskPeople`. */
  readonly personOf: Answers<ProjectPerson>;
  /** The task's question on the page, to scroll it into view. */
  readonly question: RefObject<HTMLDivElement | null> = { current: null };
  /** What stays at the lower edge of the page, for toasts to stand above. */
  readonly foot: RefObject<HTMLDivElement | null> = { current: null };
  /** What the member did has brought the task into another state. */
  readonly moved = new Emitter();
  readonly #peopleFound = new Emitter();
  #lastAct: ProjectTaskAct | undefined;
  #actEndedAt = 0;
  #disposed = false;

  constructor(setup: ProjectTaskDetailSetup) {
    const { projectId, taskId, memberId, repository, people, peopleSources } = setup;
    this.projectId = projectId;
    this.taskId = taskId;
    this.memberId = memberId;
    this.repository = repository;
    this.personOf = new Answers((id) => people.person(id), [...peopleSources, this.#peopleFound]);
    this.busy.listen((act, ended) => {
      this.#lastAct = act ?? ended;
      this.#actEndedAt = nowMs();
    });
  }

  get task(): ProjectTaskView | undefined {
    return this.snapshot.value?.task;
  }

  /** It runs, or waits for its turn: a second tap is not for another one. */
  isBegun(act: ProjectTaskAct): boolean {
    return this.busy.value === act || this.following.value.includes(act);
  }

  /** Follows the task until the returned function is called. */
  start(): Unsubscribe {
    const stops = [
      this.repository.watchTask(this.projectId, this.taskId, {
        onValue: (snapshot) => this.#onSnapshot(snapshot),
        onError: () => {
          this.failed.value = this.snapshot.value === undefined;
        },
      }),
      this.repository.watchHome(this.projectId, { onValue: (home) => this.#onHome(home) }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  /** Loads the next page of older events, if there is one. */
  async moreEvents(): Promise<void> {
    const isReady = !this.#disposed && !this.loadingMore.value && !this.moreFailed.value;
    if (!isReady || this.snapshot.value?.nextCursor === undefined) return;
    this.loadingMore.value = true;
    const isLoaded = await this.repository.moreTaskEvents(this.projectId, this.taskId);
    if (this.#disposed) return;
    this.loadingMore.value = false;
    this.moreFailed.value = !isLoaded;
  }

  async retryEvents(): Promise<void> {
    this.moreFailed.value = false;
    await this.moreEvents();
  }

  /** Loads the task again; a failure shows in `failed`, or leaves what is shown as it is. */
  async refresh(): Promise<void> {
    this.failed.value = false;
    await this.repository.reloadTask(this.projectId, this.taskId);
  }

  dispose(): void {
    this.#disposed = true;
    this.personOf.dispose();
  }

  #onSnapshot(snapshot: ProjectTaskState): void {
    const before = this.task?.status;
    this.failed.value = false;
    this.snapshot.value = snapshot;
    const { task } = snapshot;
    if (!task) return;
    void this.#lookUp(task);
    if (before !== undefined && before !== task.status) this.#tellIfMoved();
  }

  #tellIfMoved(): void {
    const isOwn = this.busy.value !== undefined || nowMs() - this.#actEndedAt < actEchoes;
    if (!isOwn || !this.#lastAct || !movingActs.includes(this.#lastAct)) return;
    this.#lastAct = undefined;
    this.moved.emit();
  }

  #onHome(home: ProjectHome): void {
    this.home.value = home;
    const { govern, member } = home.me;
    this.access.value = { govern, member };
  }

  async #lookUp(task: ProjectTaskView): Promise<void> {
    const { creatorId, assigneeId, waitingTargetId, lastInputReply, inputRoute } = task;
    const named = [
      creatorId,
      assigneeId,
      waitingTargetId,
      lastInputReply?.responderId,
      inputRoute?.humanTargetId,
    ];
    const ids = named.filter((id) => id !== undefined);
    await this.repository.people.lookup(this.projectId, ids);
    if (!this.#disposed) this.#peopleFound.emit();
  }
}
