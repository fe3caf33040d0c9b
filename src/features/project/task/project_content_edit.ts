import type { RefObject } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import type { ProjectTaskEditStale } from '../../../data/projects/project_repository';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskContentPatch } from '../../../protocol/project_task_edit';
import { titleTrouble } from '../new_task/task_title';

/**
 * What the member changes in a task's title and text, from "编辑" to "保存" or "取消". To save, the page sends what
 * `checked` gives; it tells `rejected` when the server has a newer text.
 */
export class ProjectContentEdit {
  title: string;
  body: string;
  readonly dirty = new ValueNotifier(false);
  readonly titleError = new ValueNotifier<string | undefined>(undefined);
  /** Why the server refused the last save, if it was too late. */
  readonly stale = new ValueNotifier<ProjectTaskEditStale | undefined>(undefined);
  readonly titleField: RefObject<HTMLInputElement | null> = { current: null };
  /** The row with the buttons: once it has scrolled away, the page pins another one. */
  readonly head: RefObject<HTMLDivElement | null> = { current: null };
  #base: Pick<ProjectTaskView, 'title' | 'content'>;
  /** What the changes build upon. */
  #revision: number;

  constructor(task: Pick<ProjectTaskView, 'title' | 'content' | 'contentRev'>) {
    this.#base = task;
    this.#revision = task.contentRev;
    this.title = task.title;
    this.body = task.content;
  }

  /** Whether the task has begun, or even ended: then nothing can be saved any more. */
  get started(): boolean {
    return this.stale.value?.reason === 'started';
  }

  get canSave(): boolean {
    return this.dirty.value && !this.started;
  }

  enterTitle(title: string): void {
    this.title = title;
    if (troubleOf(title) === undefined) this.titleError.value = undefined;
    this.#compare();
  }

  enterBody(body: string): void {
    this.body = body;
    this.#compare();
  }

  /** What to send; undefined when the title won't do, which the member is shown. */
  checked(): ProjectTaskContentPatch | undefined {
    this.titleError.value = troubleOf(this.title);
    if (this.titleError.value !== undefined) {
      this.titleField.current?.focus();
      return undefined;
    }
    return { title: this.title.trim(), content: this.body, contentRev: this.#revision };
  }

  /** Whether all that is written is in the task now. What came during the save is left to be saved. */
  saved(task: Pick<ProjectTaskView, 'title' | 'content' | 'contentRev'>): boolean {
    this.#base = task;
    this.#revision = task.contentRev;
    this.stale.value = undefined;
    this.#compare();
    return this.title.trim() === task.title && this.body === task.content;
  }

  /** The next save writes over what somebody else has saved meanwhile. */
  rejected(stale: ProjectTaskEditStale): void {
    this.stale.value = stale;
    if (stale.reason === 'edited' && stale.task) this.#revision = stale.task.contentRev;
  }

  #compare(): void {
    const { title, content } = this.#base;
    this.dirty.value = this.title !== title || this.body !== content;
  }
}

const troubleOf = (title: string) => titleTrouble(title, '标题不能为空');
