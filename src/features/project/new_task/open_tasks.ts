import { ValueNotifier } from '../../../core/notifier';
import type { ProjectLanePage } from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';

type TaskPage = Pick<ProjectLanePage, 'rows' | 'nextCursor'>;

/** The tasks that a new one can wait for, page by page, and those that it will. */
export class OpenTasks {
  readonly shown = new ValueNotifier<readonly ProjectTaskView[]>([]);
  /** Their ids, in the order in which they were picked. */
  readonly picked = new ValueNotifier<readonly string[]>([]);
  readonly hasMore = new ValueNotifier(false);
  readonly loadingMore = new ValueNotifier(false);
  readonly #fetch: (cursor: string) => Promise<TaskPage>;
  #nextCursor: string | undefined;

  /** `picked`: those of last time. */
  constructor(
    fetch: (cursor: string) => Promise<TaskPage>,
    picked: readonly ProjectTaskView[] = [],
  ) {
    this.#fetch = fetch;
    this.shown.value = picked;
    this.picked.value = picked.map(({ taskId }) => taskId);
  }

  get pickedTasks(): readonly ProjectTaskView[] {
    return this.shown.value.filter(({ taskId }) => this.picked.value.includes(taskId));
  }

  /** Begins with the first page; what was picked before stays. */
  begin(page: TaskPage): void {
    const picked = this.pickedTasks;
    this.shown.value = [];
    this.#append(page.rows);
    this.#append(picked);
    this.#continueAt(page.nextCursor);
  }

  toggle(taskId: string): void {
    const { value: picked } = this.picked;
    this.picked.value = picked.includes(taskId)
      ? picked.filter((id) => id !== taskId)
      : [...picked, taskId];
  }

  /** Loads the next page; false only when that failed. */
  async more(): Promise<boolean> {
    const cursor = this.#nextCursor;
    if (cursor === undefined || this.loadingMore.value) return true;
    this.loadingMore.value = true;
    try {
      const page = await this.#fetch(cursor);
      // The list may have begun anew meanwhile.
      if (cursor !== this.#nextCursor) return true;
      this.#append(page.rows);
      this.#continueAt(page.nextCursor);
      return true;
    } catch {
      return false;
    } finally {
      this.loadingMore.value = false;
    }
  }

  #append(tasks: readonly ProjectTaskView[]): void {
    const shown = new Set(this.shown.value.map(({ taskId }) => taskId));
    const added = tasks.filter(({ taskId }) => !shown.has(taskId));
    this.shown.value = [...this.shown.value, ...added];
  }

  #continueAt(cursor: string | undefined): void {
    this.#nextCursor = cursor;
    this.hasMore.value = cursor !== undefined;
  }
}
