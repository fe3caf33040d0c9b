import { ChangeNotifier } from '../../core/notifier';
import type { ProjectTaskStepView } from '../../protocol/project_task';

const mostTasks = 64;

/** The latest step that each task's agent reported, for the tasks heard of last. */
export class ProjectTaskStepBook extends ChangeNotifier {
  /** The one heard of last is the last. */
  readonly #steps = new Map<string, ProjectTaskStepView>();

  stepOf(taskId: string): ProjectTaskStepView | undefined {
    return this.#steps.get(taskId);
  }

  apply(step: ProjectTaskStepView): void {
    const { taskId, at } = step;
    if (!taskId || at <= (this.#steps.get(taskId)?.at ?? Number.NEGATIVE_INFINITY)) return;
    this.#steps.delete(taskId);
    this.#steps.set(taskId, step);
    const [oldest] = this.#steps.keys();
    if (this.#steps.size > mostTasks && oldest !== undefined) this.#steps.delete(oldest);
    this.notify();
  }

  clear(): void {
    if (this.#steps.size === 0) return;
    this.#steps.clear();
    this.notify();
  }
}
