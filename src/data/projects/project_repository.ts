import { Emitter, ValueNotifier } from '../../core/notifier';
import type { ProjectRunningView } from '../../protocol/project';
import type {
  ClientProjectChangedEnvelope,
  ClientProjectTaskNoteEnvelope,
  ClientProjectTaskStepEnvelope,
} from '../../protocol/server_envelopes';

interface ProjectClient {
  fetchProjectsRunningView(): Promise<ProjectRunningView>;
}

/** What the projects tab shows of the member's projects, and the live news of their tasks. */
export class ProjectRepository {
  readonly running = new ValueNotifier(false);
  /** How many questions wait for the member's answer. */
  readonly waitingMe = new ValueNotifier(0);
  readonly taskNotes = new Emitter<ClientProjectTaskNoteEnvelope>();
  readonly taskSteps = new Emitter<ClientProjectTaskStepEnvelope>();
  readonly #client: ProjectClient;
  #generation = 0;
  #pull: Promise<void> | undefined;
  #pullAgain = false;

  constructor(client: ProjectClient) {
    this.#client = client;
  }

  /** Reads both signals again; calls during a read share one more. */
  refreshRunning(): Promise<void> {
    this.#pullAgain = true;
    this.#pull ??= this.#pullWhileAsked().finally(() => {
      this.#pull = undefined;
    });
    return this.#pull;
  }

  async handleConnectionState(): Promise<void> {
    await this.refreshRunning();
  }

  applyProjectChanged({ reason }: ClientProjectChangedEnvelope): void {
    if (reason === 'task_changed') void this.refreshRunning();
  }

  /** In the background: the resync on return reads everything again. */
  deferProjectChanged(): void {}

  deferMergeWindow(): void {}

  applyTaskNote(envelope: ClientProjectTaskNoteEnvelope): void {
    this.taskNotes.emit(envelope);
  }

  applyTaskStep(envelope: ClientProjectTaskStepEnvelope): void {
    this.taskSteps.emit(envelope);
  }

  clearOnLogout(): void {
    this.#generation += 1;
    this.#pullAgain = false;
    this.running.value = false;
    this.waitingMe.value = 0;
  }

  async #pullWhileAsked(): Promise<void> {
    while (this.#pullAgain) {
      this.#pullAgain = false;
      const generation = this.#generation;
      try {
        const view = await this.#client.fetchProjectsRunningView();
        if (generation !== this.#generation) continue;
        this.running.value = view.running;
        this.waitingMe.value = view.waitingMe;
      } catch {
        // The signals stay as they were until the next change or reconnect.
      }
    }
  }
}
