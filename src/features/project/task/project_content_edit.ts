import type { RefObject } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { type FormDraft, newsBelow } from '../../../data/form_drafts';
import { isOther } from '../../../data/kept_edits';
import type { ProjectTaskEditStale } from '../../../data/projects/project_repository';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskContentPatch } from '../../../protocol/project_task_edit';
import { titleTrouble } from '../new_task/task_title';

/** With the revision that the text is, or that its changes build upon. */
export type TaskText = Pick<ProjectTaskView, 'title' | 'content' | 'contentRev'>;
type Written = Omit<TaskText, 'contentRev'>;

export const noText: TaskText = { title: '', content: '', contentRev: 0 };

/**
 * What the member changes in a task's title and text, from "编辑" to "保存" or "取消". To save, the page sends what
 * `checked` gives; it tells `rejected` when the server has a newer text.
 */
export class ProjectContentEdit {
  /** What stands in the fields. */
  readonly written: ValueNotifier<Written>;
  readonly dirty = new ValueNotifier(false);
  readonly titleError = new ValueNotifier<string | undefined>(undefined);
  /** Why the server refused the last save, if it was too late. */
  readonly stale = new ValueNotifier<ProjectTaskEditStale | undefined>(undefined);
  readonly titleField: RefObject<HTMLInputElement | null> = { current: null };
  /** The row with the buttons: once it has scrolled away, the page pins another one. */
  readonly head: RefObject<HTMLDivElement | null> = { current: null };
  readonly #draft: FormDraft<TaskText>;
  /** What the next save replaces. */
  #saved: TaskText;
  /** What the member knows of that: what was saved when they began, or what they agreed to replace. */
  #known: Written;
  #sent: Written | undefined;

  /** Goes on with the `draft` of last time. */
  constructor(task: TaskText, draft: FormDraft<TaskText>) {
    this.#draft = draft;
    const { value } = draft;
    const [known, sent] = 'title' in value ? (draft.known ?? []) : [task];
    this.#known = textOf({ ...noText, ...known });
    this.#sent = sent && textOf({ ...noText, ...sent });
    this.written = new ValueNotifier(textOf({ ...task, ...value }));
    this.#saved = task;
    this.#follow(task);
  }

  /** Whether the task has begun, or even ended: then nothing can be saved any more. */
  get started(): boolean {
    return this.stale.value?.reason === 'started';
  }

  get canSave(): boolean {
    return this.dirty.value && !this.started;
  }

  /** What others have saved where the member has written, too: the next save replaces it. */
  get news(): readonly unknown[] {
    return newsBelow(this.#draft, this.#saved).map((part) => this.#saved[part]);
  }

  enterTitle(title: string): void {
    this.written.value = { ...this.written.value, title };
    if (troubleOf(title) === undefined) this.titleError.value = undefined;
    this.#compare();
  }

  enterBody(content: string): void {
    this.written.value = { ...this.written.value, content };
    this.#compare();
  }

  /** What to send; undefined when the title won't do, which the member is shown. They agree to replace the `news`. */
  checked(): ProjectTaskContentPatch | undefined {
    const { title, content } = this.written.value;
    this.titleError.value = troubleOf(title);
    if (this.titleError.value !== undefined) {
      this.titleField.current?.focus();
      return undefined;
    }
    this.#known = textOf(this.#saved);
    this.#sent = { title: title.trim(), content };
    this.#compare();
    return { ...this.#sent, contentRev: this.#saved.contentRev };
  }

  /** Whether the last save has all that is written. */
  get isSent(): boolean {
    return this.#sent !== undefined && isIn(this.#sent, this.written.value);
  }

  /** Drops what was written since then. */
  dropUnsent(): void {
    if (this.#sent) this.written.value = this.#sent;
    this.#compare();
  }

  /** The page shows the task like this. What was sent is nobody else's change, though its answer may be lost. */
  seen(task: TaskText): void {
    const isNewer = task.contentRev > this.#saved.contentRev;
    if (this.#sent && isNewer && isIn(task, this.#sent)) this.saved(task);
  }

  /** Whether all that is written is in the task now. What came during the save is left to be saved. */
  saved(task: TaskText): boolean {
    this.#saved = task;
    this.#known = textOf(task);
    if (!this.started) this.stale.value = undefined;
    this.#compare();
    return isIn(task, this.written.value);
  }

  /** The next save builds upon what somebody else has saved meanwhile. */
  rejected(stale: ProjectTaskEditStale): void {
    this.stale.value = stale;
    if (stale.reason === 'edited' && stale.task) this.#follow(stale.task);
  }

  /** The task waits again, as after it was sent back. */
  reopened({ updatedAt }: Pick<ProjectTaskView, 'updatedAt'>): void {
    const { task } = this.stale.value ?? {};
    // A page that was slow to notice the start may still show the task from before.
    if (this.started && updatedAt > (task?.updatedAt ?? 0)) this.stale.value = undefined;
  }

  /** What the member has not touched becomes what is saved. */
  #follow(task: TaskText): void {
    const [written, known] = [{ ...this.written.value }, { ...this.#known }];
    for (const part of ['title', 'content'] as const) {
      const isOwn = isOther(written[part], known[part]) && isOther(written[part], task[part]);
      if (isOwn) continue;
      written[part] = task[part];
      known[part] = task[part];
    }
    this.written.value = written;
    this.#known = known;
    this.#saved = task;
    this.#compare();
  }

  #compare(): void {
    const { title, content } = this.written.value;
    const { title: savedTitle, content: savedContent, contentRev } = this.#saved;
    this.dirty.value = title !== savedTitle || content !== savedContent;
    this.#draft.known = this.#sent ? [this.#known, this.#sent] : [this.#known];
    this.#draft.value = this.dirty.value ? { title, content, contentRev } : {};
  }
}

/** The task has all of that by now, apart from space around it. */
export function isIn(task: Written, { title, content }: Written): boolean {
  return !isOther(title, task.title) && !isOther(content, task.content);
}

const textOf = ({ title, content }: Written): Written => ({ title, content });
const troubleOf = (title: string) => titleTrouble(title, '标题不能为空');
