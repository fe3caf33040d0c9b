import { Emitter, ValueNotifier } from '../../core/notifier';
import { PullGate } from '../../core/pull_gate';
import type { ProjectRunningView } from '../../protocol/project';
import type {
  ClientProjectChangedEnvelope,
  ClientProjectTaskNoteEnvelope,
  ClientProjectTaskStepEnvelope,
} from '../../protocol/server_envelopes';
import type { OwnReads } from '../link/steady_reads';

/** What one piece of news names. */
export interface NamedChange {
  readonly taskIds: readonly string[];
  /** Whose tasks they are. */
  readonly assignees: readonly string[];
  readonly missionIds: readonly string[];
}

/** What changed within a moment. */
export interface ProjectChangeBatch {
  readonly projectIds: ReadonlySet<string>;
  /** Each change of a project; undefined where more may have changed than was named. */
  readonly changes: ReadonlyMap<string, readonly (NamedChange | undefined)[]>;
  /** "task_changed", "mission_changed", "member_changed", "channel_bound" or "project_updated". */
  readonly reasons: ReadonlySet<string>;
  /** It happened while the app was away: everything has been asked for again already. */
  readonly isPast: boolean;
}

interface ProjectNewsSetup {
  readonly client: { fetchProjectsRunningView(): Promise<ProjectRunningView> };
  /** The conversations of projects, which tell their project's name. */
  readonly channels: {
    refreshBoundRow(channelId: string): void;
    refreshRowsOfProject(projectId: string): void;
  };
  readonly reads: OwnReads;
}

const batchDelay = 300;

/**
 * The part of the project data that is there from the start: what the projects tab shows, and the server's news for
 * the `ProjectRepository`, which is loaded with the first project.
 */
export class ProjectNews {
  readonly running = new ValueNotifier(false);
  /** How many questions wait for the member's answer. */
  readonly waitingMe = new ValueNotifier(0);
  /** Each piece of news at once, while the app is in front. */
  readonly pushes = new Emitter<ClientProjectChangedEnvelope>();
  /** A project changed while the app was away. */
  readonly missed = new Emitter<string>();
  /** What has changed, some 300 ms after the last change. */
  readonly changes = new Emitter<ProjectChangeBatch>();
  /** The link is back: anything may have changed. */
  readonly resyncs = new Emitter();
  readonly logouts = new Emitter();
  readonly taskNotes = new Emitter<ClientProjectTaskNoteEnvelope>();
  readonly taskSteps = new Emitter<ClientProjectTaskStepEnvelope>();
  readonly #setup: ProjectNewsSetup;
  readonly #runningPull = new PullGate(() => this.#pullRunning());
  readonly #pending = new Changes();
  readonly #missed = new Changes();
  readonly #boundChannels = new Set<string>();
  readonly #renamedProjects = new Set<string>();
  #generation = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(setup: ProjectNewsSetup) {
    this.#setup = setup;
  }

  /** Reads what the projects tab shows again. */
  refreshRunning(): Promise<void> {
    return this.#setup.reads.readFor(this, () => this.#runningPull.request());
  }

  applyProjectChanged(envelope: ClientProjectChangedEnvelope): void {
    const { projectId, reason } = envelope;
    this.#noteRows(envelope);
    this.pushes.emit(envelope);
    // It concerns the member alone, and nobody but the one page that shows it.
    if (reason !== 'local_env_changed') this.enqueue(projectId, reason, namedBy(envelope));
  }

  /** In the background everything waits for the member's return. */
  deferProjectChanged(envelope: ClientProjectChangedEnvelope): void {
    const { projectId, reason } = envelope;
    if (reason === 'local_env_changed') return;
    this.#noteRows(envelope);
    this.#missed.add(projectId, reason);
    this.missed.emit(projectId);
  }

  /** The app goes to the background: what was about to be told waits too. */
  deferMergeWindow(): void {
    if (this.#timer === undefined) return;
    this.#stopTimer();
    const { projectIds, reasons } = this.#pending.take();
    for (const reason of reasons) for (const id of projectIds) this.#missed.add(id, reason);
    for (const id of projectIds) this.missed.emit(id);
  }

  /** Also for what the member does: whatever else it touches is read again. */
  enqueue(projectId: string, reason: string, named?: NamedChange): void {
    this.#pending.add(projectId, reason, named);
    this.#stopTimer();
    this.#timer = setTimeout(() => this.#flush(), batchDelay);
  }

  /** The conversation belongs to another project now, or to none. */
  noteBoundChannel(channelId: string): void {
    this.#boundChannels.add(channelId);
  }

  noteRenamed(projectId: string): void {
    this.#renamedProjects.add(projectId);
  }

  async handleConnectionState(): Promise<void> {
    const running = this.refreshRunning();
    this.#refreshRows();
    this.resyncs.emit();
    if (!this.#missed.isEmpty) this.changes.emit({ ...this.#missed.take(), isPast: true });
    await running;
  }

  applyTaskNote(envelope: ClientProjectTaskNoteEnvelope): void {
    if (envelope.taskId && envelope.noteId) this.taskNotes.emit(envelope);
  }

  applyTaskStep(envelope: ClientProjectTaskStepEnvelope): void {
    this.taskSteps.emit(envelope);
  }

  clearOnLogout(): void {
    this.#generation += 1;
    this.#stopTimer();
    this.#runningPull.forget();
    this.#setup.reads.stopTrying(this);
    this.#pending.take();
    this.#missed.take();
    this.#boundChannels.clear();
    this.#renamedProjects.clear();
    this.running.value = false;
    this.waitingMe.value = 0;
    this.logouts.emit();
  }

  #flush(): void {
    this.#timer = undefined;
    const batch = this.#pending.take();
    this.#refreshRows();
    // Who joins or leaves a project gets or loses what runs and waits there.
    const isTouched = batch.reasons.has('task_changed') || batch.reasons.has('member_changed');
    if (isTouched) void this.refreshRunning();
    this.changes.emit({ ...batch, isPast: false });
  }

  #noteRows({ reason, channelId, projectId }: ClientProjectChangedEnvelope): void {
    if (reason === 'channel_bound' && channelId) this.noteBoundChannel(channelId);
    if (reason === 'project_updated' && projectId) this.noteRenamed(projectId);
  }

  #refreshRows(): void {
    const { channels } = this.#setup;
    for (const id of this.#boundChannels) channels.refreshBoundRow(id);
    for (const id of this.#renamedProjects) channels.refreshRowsOfProject(id);
    this.#boundChannels.clear();
    this.#renamedProjects.clear();
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  async #pullRunning(): Promise<void> {
    const generation = this.#generation;
    const view = await this.#setup.client.fetchProjectsRunningView().catch((error: unknown) => {
      if (generation === this.#generation) throw error;
    });
    if (!view || generation !== this.#generation) return;
    this.running.value = view.running;
    this.waitingMe.value = view.waitingMe;
  }
}

function namedBy(news: ClientProjectChangedEnvelope): NamedChange | undefined {
  const { reason, bulk, taskIds = [], assignees = [], missionIds = [] } = news;
  const isNamed =
    (reason === 'task_changed' && !bulk && taskIds.length > 0) ||
    (reason === 'mission_changed' && missionIds.length > 0);
  return isNamed ? { taskIds, assignees, missionIds } : undefined;
}

class Changes {
  #changes = new Map<string, (NamedChange | undefined)[]>();
  #reasons = new Set<string>();

  get isEmpty(): boolean {
    return this.#changes.size === 0;
  }

  add(projectId: string, reason: string, named?: NamedChange): void {
    const changes = this.#changes.get(projectId) ?? [];
    changes.push(named);
    this.#changes.set(projectId, changes);
    this.#reasons.add(reason);
  }

  take(): Omit<ProjectChangeBatch, 'isPast'> {
    const changes = this.#changes;
    const taken = { projectIds: new Set(changes.keys()), changes, reasons: this.#reasons };
    this.#changes = new Map();
    this.#reasons = new Set();
    return taken;
  }
}
