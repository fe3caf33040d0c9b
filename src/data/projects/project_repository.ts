import { KelvoApiError } from '../../core/kelvo_api_error';
import type { Unsubscribe } from '../../core/notifier';
import { asMap, asText } from '../../core/wire_json';
import type { ProjectChannelView } from '../../protocol/channel';
import type { MissionNudgeResult, MissionView, MissionWrapupInfo } from '../../protocol/mission';
import type { ProjectLocalEnvView } from '../../protocol/my_settings';
import {
  type ProjectMemberView,
  ProjectMissionCounts,
  type ProjectView,
  withCounts,
} from '../../protocol/project';
import { type ProjectTaskReleaseResult, ProjectTaskView } from '../../protocol/project_task';
import { moved, ProjectTaskCounts } from '../../protocol/project_task_counts';
import type {
  ProjectTaskContentPatch,
  ProjectTaskDraft,
  ProjectTaskPatch,
} from '../../protocol/project_task_edit';
import type { ClientProjectChangedEnvelope } from '../../protocol/server_envelopes';
import type { KeptCalls } from '../made_once';
import { answeredTask } from './answered_task';
import { newProjects, newTasks, type ProjectDraft } from './made_in_projects';
import { projectChanges } from './project_changes';
import type { NamedChange, ProjectChangeBatch, ProjectNews } from './project_news';
import { ProjectReads, type ReadsSetup } from './project_reads';
import { TaskNeighbours } from './task_neighbours';

interface RepositorySetup extends ReadsSetup {
  readonly news: ProjectNews;
  readonly kept: KeptCalls;
}

/**
 * Everything about projects: what views watch, see `ProjectReads`, kept up to date with the server's news; and what the
 * member does. Nothing changes here before the server has answered; a refusal reaches the caller as it came.
 */
export class ProjectRepository extends ProjectReads {
  readonly #news: ProjectNews;
  readonly #subscriptions: readonly Unsubscribe[];
  /** Projects whose first screen is read again with the next batch of changes. */
  readonly #homesToReload = new Set<string>();
  /** Projects whose counts here may be older than the last news: the next need not differ from them to tell of a change. */
  readonly #unheard = new Set<string>();
  readonly #neighbours = new TaskNeighbours();
  readonly #changes = projectChanges(this.client, this.memberId);
  readonly #newTasks: ReturnType<typeof newTasks>;
  readonly #newProjects: ReturnType<typeof newProjects>;

  constructor({ news, kept, ...setup }: RepositorySetup) {
    super(setup);
    this.#news = news;
    const making = {
      client: this.client,
      kept,
      memberId: this.memberId,
      homeOf: (projectId: string) => this.cachedHome(projectId),
      projects: () => this.projects,
    };
    this.#newTasks = newTasks(making);
    this.#newProjects = newProjects(making);
    this.#subscriptions = [
      news.pushes.listen((envelope) => this.#onPush(envelope)),
      news.missed.listen((projectId) => this.laneStores.get(projectId)?.markStale()),
      news.changes.listen((batch) => this.#onChanges(batch)),
      news.resyncs.listen(() => this.#onResync()),
      news.logouts.listen(() => this.#onLogout()),
      news.taskSteps.listen((step) => this.steps.apply(step)),
    ];
  }

  async createProject(project: ProjectDraft): Promise<ProjectView> {
    const created = await this.#newProjects.make(project);
    this.#news.enqueue(created.projectId, 'project_updated');
    return created;
  }

  async updateProject(
    projectId: string,
    changes: { name?: string; background?: string },
  ): Promise<ProjectView> {
    const updated = await this.#changes.updateProject(projectId, changes);
    this.cards.get(projectId)?.put(updated);
    if (changes.name !== undefined) this.#news.noteRenamed(projectId);
    this.#changed(projectId, 'project_updated');
    return updated;
  }

  async putMyProjectLocalEnv(projectId: string, prompt: string): Promise<ProjectLocalEnvView> {
    const saved = await this.#changes.putMyProjectLocalEnv(projectId, prompt);
    const feed = this.localEnvs.get(projectId);
    const { updatedAt = 0 } = feed?.value ?? {};
    // Another device may have saved a newer one before this answer came.
    if (updatedAt <= (saved.updatedAt ?? 0)) feed?.put(saved);
    return saved;
  }

  async addProjectMember(projectId: string, memberId: string): Promise<ProjectMemberView> {
    const member = await this.#changes.addMember(projectId, memberId);
    this.memberLists.get(projectId)?.upsert(member);
    this.#changed(projectId, 'member_changed');
    return member;
  }

  async removeProjectMember(projectId: string, memberId: string): Promise<boolean> {
    const removed = await this.#changes.removeMember(projectId, memberId);
    this.memberLists.get(projectId)?.remove(memberId);
    this.#changed(projectId, 'member_changed');
    return removed;
  }

  async putProjectMemberDuty(
    projectId: string,
    memberId: string,
    duty: string,
  ): Promise<ProjectMemberView> {
    const member = await this.#changes.putDuty(projectId, memberId, duty);
    const list = this.memberLists.get(projectId);
    const listed = list?.items.find((one) => one.memberId === memberId);
    if (listed) list?.upsert(member.name ? member : { ...listed, duty: member.duty });
    this.#news.enqueue(projectId, 'member_changed');
    return member;
  }

  async bindProjectChannel(projectId: string, channelId: string): Promise<ProjectChannelView> {
    const bound = await this.#changes.bindChannel(projectId, channelId);
    this.channelLists.get(projectId)?.upsert(bound);
    this.#news.noteBoundChannel(channelId);
    this.#changed(projectId, 'channel_bound');
    return bound;
  }

  async unbindProjectChannel(projectId: string, channelId: string): Promise<boolean> {
    const unbound = await this.#changes.unbindChannel(projectId, channelId);
    this.channelLists.get(projectId)?.remove(channelId);
    this.#news.noteBoundChannel(channelId);
    this.#changed(projectId, 'channel_bound');
    return unbound;
  }

  async createProjectTask(projectId: string, draft: ProjectTaskDraft): Promise<ProjectTaskView> {
    const task = await this.#newTasks.make({ projectId, draft });
    return this.#written(task, { created: true });
  }

  async updateProjectTask(
    taskId: string,
    patch: ProjectTaskPatch | ProjectTaskContentPatch,
  ): Promise<ProjectTaskView> {
    const task = this.#written(await this.#changes.updateTask(taskId, patch));
    this.#showText(task);
    return task;
  }

  async completeProjectTask(taskId: string, summary: string): Promise<ProjectTaskView> {
    return this.#written(await this.#changes.completeTask(taskId, summary));
  }

  async releaseHeldTask(taskId: string): Promise<ProjectTaskReleaseResult> {
    const result = await this.#changes.releaseHeldTask(taskId);
    this.#written(result.task);
    return result;
  }

  async stopWaiting(taskId: string): Promise<ProjectTaskView> {
    return this.#written(await this.#changes.stopWaiting(taskId));
  }

  async releaseResources(taskId: string): Promise<ProjectTaskView> {
    return this.#written(await this.#changes.releaseResources(taskId));
  }

  async replyTaskInput(taskId: string, text: string): Promise<ProjectTaskView> {
    return this.#written(await this.client.replyTaskInputView(taskId, text), { answered: true });
  }

  /** Answers with one of the options, words of one's own, or both. */
  async replyTaskInputWith(
    taskId: string,
    answer: { optionIndex?: number; text?: string },
  ): Promise<ProjectTaskView> {
    return this.#written(await this.client.replyTaskInputWith(taskId, answer), { answered: true });
  }

  /** The task as it is now, if the member's answer to it has arrived, and not another one from their other device. */
  answeredTask(
    { taskId, waitingSince: since = 0, inputOptions }: ProjectTaskView,
    { optionIndex = -1, text }: { optionIndex?: number; text?: string },
  ): Promise<ProjectTaskView | undefined> {
    const memberId = this.memberId() ?? '';
    const option = inputOptions?.options[optionIndex];
    return answeredTask(this.client, { taskId, since, memberId, option, text });
  }

  async cancelMission(missionId: string): Promise<MissionView> {
    const mission = await this.#changes.cancelMission(missionId);
    const { projectId } = mission;
    this.laneStores.get(projectId)?.applyTaskPush({ bulk: true });
    this.#changed(projectId, 'mission_changed');
    this.#news.enqueue(projectId, 'task_changed');
    return mission;
  }

  async setMissionSwarm(missionId: string, swarm: boolean): Promise<MissionView> {
    const mission = await this.#changes.setMissionSwarm(missionId, swarm);
    this.#news.enqueue(mission.projectId, 'mission_changed');
    return mission;
  }

  async nudgeMissionWrapup(
    missionId: string,
    known: MissionWrapupInfo,
  ): Promise<MissionNudgeResult> {
    const result = await this.#changes.nudgeMissionWrapup(missionId, known);
    this.#news.enqueue(result.mission.projectId, 'mission_changed');
    return result;
  }

  dispose(): void {
    for (const stop of this.#subscriptions) stop();
    this.clearReads();
  }

  /** The first screen shows more of it than the server's answer says. */
  #changed(projectId: string, reason: string): void {
    this.#homesToReload.add(projectId);
    this.#news.enqueue(projectId, reason);
  }

  /** Shows what the member did to a task before the server's own news of it. */
  #written(task: ProjectTaskView, { answered = false, created = false } = {}): ProjectTaskView {
    const { projectId, status } = task;
    const before = this.laneStores.get(projectId)?.applyWritten(task, { answered, created });
    if (created || (before !== undefined && before !== status)) {
      const from = created ? undefined : before;
      this.homes.get(projectId)?.patch((home) => {
        // The server's own counts may have been faster than its answer.
        if (home.countsAt >= task.updatedAt) return home;
        return withCounts(home, { counts: moved(home.counts, from, status) });
      });
    }
    this.#news.enqueue(projectId, 'task_changed', {
      taskIds: [task.taskId],
      assignees: task.assigneeId ? [task.assigneeId] : [],
      missionIds: task.missionId ? [task.missionId] : [],
    });
    return task;
  }

  /** A page that shows the task has its new text before it has read the rest again. */
  #showText({ projectId, taskId, title, content, contentRev, contentEditedAt }: ProjectTaskView) {
    const feed = this.tasks.get(`${projectId}|${taskId}`);
    const { value } = feed ?? {};
    if (!value?.task || value.task.contentRev >= contentRev) return;
    const text = { title, content, contentRev, contentEditedAt };
    feed?.put({ ...value, task: { ...value.task, ...text } });
  }

  #onPush(envelope: ClientProjectChangedEnvelope): void {
    const { projectId, reason, bulk, taskIds, assignees, missionIds, today, countsAt } = envelope;
    if (reason === 'local_env_changed') {
      void this.localEnvs.get(projectId)?.reloadIfWatched();
      return;
    }
    const { countsMoved, waitingChanged } = this.#applyCounts(envelope);
    const lanes = this.laneStores.get(projectId);
    const push = { bulk, taskIds, assignees, missionIds, countsMoved, at: countsAt };
    const bringsMine = reason === 'task_changed' && lanes?.applyTaskPush(push);
    if (reason === 'mission_changed') lanes?.applyMissionPush(missionIds);
    if (waitingChanged && !bringsMine) this.#homesToReload.add(projectId);
    if (today) this.days.refreshSoon(projectId);
  }

  /** Puts the counts of a push into the project's first screen. */
  #applyCounts({ projectId, countsAt, taskCounts, missionCounts }: ClientProjectChangedEnvelope): {
    countsMoved: boolean;
    /** Something waits for an answer, or no longer; whether for the member only the server knows. */
    waitingChanged: boolean;
  } {
    if (countsAt === undefined) {
      this.#homesToReload.add(projectId);
      return { countsMoved: true, waitingChanged: false };
    }
    const feed = this.homes.get(projectId);
    const home = feed?.value;
    if (!home) {
      if (feed) {
        // Its first answer may be older.
        this.#homesToReload.add(projectId);
        this.#unheard.add(projectId);
      }
      return { countsMoved: true, waitingChanged: false };
    }
    if (home.countsAt > countsAt) return { countsMoved: true, waitingChanged: false };
    const counts = taskCounts && ProjectTaskCounts.fromJson(taskCounts);
    const tellsWaiting = taskCounts !== undefined && Object.hasOwn(taskCounts, 'waitingInput');
    const countsMoved =
      !counts ||
      this.#unheard.delete(projectId) ||
      // The home has been read since: what moved is in it already, but perhaps not on the board.
      home.countsAt === countsAt ||
      counts.alert !== home.counts.alert ||
      (tellsWaiting && counts.waitingInput !== home.counts.waitingInput);
    feed.patch((value) =>
      withCounts(value, {
        counts,
        countsAt,
        missionCounts: missionCounts && ProjectMissionCounts.fromJson(missionCounts),
      }),
    );
    return { countsMoved, waitingChanged: tellsWaiting && countsMoved };
  }

  #onChanges({ changes, reasons, isPast }: ProjectChangeBatch): void {
    if (isPast) return;
    this.projects?.refreshIfActive();
    for (const [projectId, ofProject] of changes) {
      this.#refreshTasks(projectId, ofProject);
      this.#refreshProject(projectId, reasons);
    }
    for (const projectId of this.#homesToReload) {
      this.days.forgetNews(projectId);
      void this.reloadHome(projectId);
    }
    this.#homesToReload.clear();
  }

  /** Of the tasks that somebody looks at, those that the changes may touch. */
  #refreshTasks(projectId: string, changes: readonly (NamedChange | undefined)[]): void {
    const isTouched = this.#neighbours.touchedBy(changes);
    this.tasks.reloadWatched(
      (key, { settled }) =>
        key.startsWith(`${projectId}|`) && (!settled?.task || isTouched(settled.task)),
    );
  }

  #refreshProject(projectId: string, reasons: ReadonlySet<string>): void {
    const isInProject = (key: string) => key.startsWith(`${projectId}|`);
    this.missions.reloadWatched(isInProject);
    if (reasons.has('project_updated')) void this.cards.get(projectId)?.reloadIfWatched();
    if (reasons.has('member_changed')) this.memberLists.get(projectId)?.refreshIfActive();
    if (reasons.has('channel_bound')) this.channelLists.get(projectId)?.refreshIfActive();
    if (reasons.has('mission_changed') || reasons.has('task_changed')) {
      for (const [key, list] of this.missionLists) if (isInProject(key)) list.refreshIfActive();
    }
  }

  #onResync(): void {
    for (const kind of [this.homes, this.cards, this.localEnvs, this.tasks, this.missions]) {
      kind.reloadWatched();
    }
    this.projects?.refreshIfActive();
    for (const lists of [this.memberLists, this.channelLists, this.missionLists]) {
      for (const list of lists.values()) list.refreshIfActive();
    }
    for (const [projectId, lanes] of this.laneStores) {
      lanes.resync();
      this.#unheard.add(projectId);
    }
    this.#homesToReload.clear();
  }

  #onLogout(): void {
    this.#newTasks.clear();
    this.#newProjects.clear();
    this.#homesToReload.clear();
    this.#unheard.clear();
    this.#neighbours.clear();
    this.clearReads();
  }
}

/** A content edit came too late: the task has moved on. */
export interface ProjectTaskEditStale {
  /** Somebody else edited it, or its assignee has begun. */
  readonly reason: 'edited' | 'started';
  readonly message: string;
  /** As the server has it now. */
  readonly task: ProjectTaskView | undefined;
}

export function editStaleOf(error: unknown): ProjectTaskEditStale | undefined {
  if (!(error instanceof KelvoApiError)) return undefined;
  if (error.status !== 409 || error.code !== 'PROJECT_TASK_EDIT_STALE') return undefined;
  const task = asMap(error.details?.task);
  return {
    reason: asText(error.details?.reason) === 'edited' ? 'edited' : 'started',
    message: error.error,
    task: task && ProjectTaskView.fromJson(task),
  };
}
