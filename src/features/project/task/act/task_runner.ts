import type { ProjectTaskAct } from '../../../../data/projects/project_failure';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import type { KelvoToast } from '../../../../widgets/overlays/kelvo_toast';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { failTextOf, type ProjectTaskFailText } from '../project_task_fail_text';

interface TaskRunnerSetup {
  readonly controller: Pick<
    ProjectTaskDetailController,
    'busy' | 'following' | 'isBegun' | 'snapshot' | 'foot' | 'refresh'
  >;
  readonly toast: Pick<KelvoToast, 'show'>;
  readonly windowHeight: () => number;
}

interface Telling {
  /** Said when it is done. */
  readonly done: string;
  readonly fail?: (error: unknown) => ProjectTaskFailText;
  /** Whether it still makes sense once others have ended. */
  readonly isMeant?: () => boolean;
  /** The foot changes with it, so the toast keeps away from it. */
  readonly changesFoot?: boolean;
}

/** So long may the news of what was done take; then the task is loaded. */
const newsTime = 2000;
const gap = 12;

/**
 * Carries out what the member does to a task: one thing after the other. Each ends once the page shows it and a toast
 * has told of it. It belongs to a view; after that has gone it tells nothing more.
 */
export class TaskRunner {
  readonly #setup: TaskRunnerSetup;
  readonly #ending = new AbortController();

  constructor(setup: TaskRunnerSetup) {
    this.#setup = setup;
  }

  get isOver(): boolean {
    return this.#ending.signal.aborted;
  }

  /** Answers whether the server took it; false also when the same is going on already. */
  async run(
    act: ProjectTaskAct,
    write: () => Promise<ProjectTaskView>,
    {
      done,
      fail = (error) => failTextOf(error, act),
      isMeant = () => true,
      changesFoot = false,
    }: Telling,
  ): Promise<boolean> {
    const isDone = await this.during(act, async () => {
      if (!isMeant()) return false;
      try {
        await this.settle(await write());
      } catch (error) {
        const { text, refresh } = fail(error);
        this.tell(text, { failed: true });
        if (refresh) void this.#setup.controller.refresh();
        return false;
      }
      this.tell(done, { changesFoot });
      return true;
    });
    return isDone ?? false;
  }

  /**
   * Shows the act as going on, also while it waits for others; undefined when it was already. The signal ends with the
   * view.
   */
  async during<T>(
    act: ProjectTaskAct,
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<T | undefined> {
    const { controller } = this.#setup;
    if (controller.isBegun(act)) return undefined;
    if (controller.busy.value) await this.#turnOf(act);
    else controller.busy.value = act;
    try {
      return await work(this.#ending.signal);
    } finally {
      const [next, ...others] = controller.following.value;
      controller.busy.value = next;
      controller.following.value = others;
    }
  }

  /** Ends when the page shows the task as it was written, or a newer state; at once where it has gone. */
  async settle({ updatedAt }: Pick<ProjectTaskView, 'updatedAt'>): Promise<void> {
    const { controller } = this.#setup;
    const { snapshot } = controller;
    const shows = () => {
      const state = snapshot.value;
      return state !== undefined && (!state.task || state.task.updatedAt >= updatedAt);
    };
    if (this.isOver || shows()) return;
    await new Promise<void>((resolve) => {
      const end = () => {
        clearTimeout(timer);
        stop();
        resolve();
      };
      const stop = snapshot.listen(() => shows() && end());
      const timer = setTimeout(() => {
        void controller.refresh();
        end();
      }, newsTime);
    });
  }

  tell(text: string, { failed = false, changesFoot = false } = {}): void {
    if (this.isOver) return;
    const bottom = changesFoot ? undefined : this.#aboveFoot();
    this.#setup.toast.show(failed ? 'alert' : 'ok', text, { failed, bottom });
  }

  dispose(): void {
    this.#ending.abort();
  }

  #turnOf(act: ProjectTaskAct): Promise<void> {
    const { busy, following } = this.#setup.controller;
    following.value = [...following.value, act];
    return new Promise((resolve) => {
      const stop = busy.listen((running) => {
        if (running !== act) return;
        stop();
        resolve();
      });
    });
  }

  #aboveFoot(): number | undefined {
    const { controller, windowHeight } = this.#setup;
    const foot = controller.foot.current?.getBoundingClientRect();
    return foot?.height ? windowHeight() - foot.top + gap : undefined;
  }
}
