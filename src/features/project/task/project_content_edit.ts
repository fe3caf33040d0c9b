import type { RefObject } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import type { FormDraft } from '../../../data/form_drafts';
import { isOther } from '../../../data/kept_edits';
import type { ProjectTaskEditStale } from '../../../data/projects/project_repository';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskContentPatch } from '../../../protocol/project_task_edit';
import { titleTrouble } from '../new_task/task_title';

/** With the revision that the text is, or that its changes build upon. */
export type TaskText = Pick<ProjectTaskView, 'title' | 'content' | 'contentRev'>;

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
  readonly #draft: FormDraft<TaskText>;
  #base: Pick<ProjectTaskView, 'title' | 'content'>;
  /** What the changes build upon. */
  #revision: number;
  #sent: Pick<TaskText, 'title' | 'content'> | undefined;

  /** Goes on with the `draft` of last time. */
  constructor(task: TaskText, draft: FormDraft<TaskText>) {
    this.#draft = draft;
    this.#base = task;
    const written = { ...task, ...draft.value };
    // What was sent last time did arrive, though the answer was lost.
    const isSaved = isIn(task, written);
    ({
      title: this.title,
      content: this.body,
      contentRev: this.#revision,
    } = isSaved ? task : written);
    this.#compare();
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
    this.#sent = { title: this.title.trim(), content: this.body };
    return { ...this.#sent, contentRev: this.#revision };
  }

  /** The page shows the task like this. What was sent is nobody else's change, though its answer may be lost. */
  seen(task: TaskText): void {
    if (this.#sent && task.contentRev > this.#revision && isIn(task, this.#sent)) this.saved(task);
  }

  /** Whether all that is written is in the task now. What came during the save is left to be saved. */
  saved(task: TaskText): boolean {
    this.#base = task;
    this.#revision = task.contentRev;
    if (!this.started) this.stale.value = undefined;
    this.#compare();
    return isIn(task, { title: this.title, content: this.body });
  }

  /** The next save writes over what somebody else has saved meanwhile. */
  rejected(stale: ProjectTaskEditStale): void {
    this.stale.value = stale;
    if (stale.reason === 'edited' && stale.task) this.#revision = stale.task.contentRev;
  }

  /** The task waits again, as after it was sent back. */
  reopened({ updatedAt }: Pick<ProjectTaskView, 'updatedAt'>): void {
    const { task } = this.stale.value ?? {};
    // A page that was slow to notice the start may still show the task from before.
    if (this.started && updatedAt > (task?.updatedAt ?? 0)) this.stale.value = undefined;
  }

  #compare(): void {
    const { title, content } = this.#base;
    this.dirty.value = this.title !== title || this.body !== content;
    this.#draft.value = this.dirty.value
      ? { title: this.title, content: this.body, contentRev: this.#revision }
      : {};
  }
}

/** The task has all of that by now, apart from space around it. */
export function isIn(
  task: TaskText,
  { title, content }: Pick<TaskText, 'title' | 'content'>,
): boolean {
  return !isOther(title, task.title) && !isOther(content, task.content);
}

const troubleOf = (title: string) => titleTrouble(title, '标题不能为空');
