import { apiMessage } from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import type { FormDraft } from '../../../data/form_drafts';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { ProjectLanePage } from '../../../protocol/project_lane';
import { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskDraft } from '../../../protocol/project_task_edit';
import type { ProjectPerson } from '../people/project_people';
import { OpenTasks } from './open_tasks';
import { titleTrouble } from './task_title';

/** What the member has entered. */
export interface NewTaskEntries {
  readonly title: string;
  readonly content: string;
  readonly assignee: ProjectPerson;
  readonly parallel: boolean;
  readonly limitMinutes: number;
  readonly holdAfterDone: boolean;
  /** What a row shows of each task that must be done first. */
  readonly after: readonly Pick<ProjectTaskView, 'taskId' | 'title' | 'status' | 'assigneeId'>[];
}

interface NewTaskSetup {
  readonly projectId: string;
  /** Where it waits for the next page. */
  readonly entries: FormDraft<NewTaskEntries>;
  readonly repository: Pick<
    ProjectRepository,
    'createProjectTask' | 'pageOpenTasks' | 'cachedHome'
  >;
  /** Called once the server has made the task, though the member may have gone elsewhere by then. */
  readonly onCreated: (task: ProjectTaskView) => void;
}

/** What the member enters for a new task, and how it reaches the server. */
export class NewTaskForm {
  title: string;
  content: string;
  readonly assignee: ValueNotifier<ProjectPerson | undefined>;
  /** May run beside other tasks of its assignee. */
  readonly parallel: ValueNotifier<boolean>;
  readonly limitMinutes: ValueNotifier<number | undefined>;
  /** The tasks that wait for this one go on only when somebody has looked at it. */
  readonly holdAfterDone: ValueNotifier<boolean>;
  /** Those that must be done first are picked among them. */
  readonly openTasks: OpenTasks;
  readonly titleError = new ValueNotifier<string | undefined>(undefined);
  readonly serverError = new ValueNotifier<string | undefined>(undefined);
  readonly busy = new ValueNotifier(false);
  readonly #setup: NewTaskSetup;

  constructor(setup: NewTaskSetup) {
    this.#setup = setup;
    const { projectId, repository, entries } = setup;
    const { title = '', content = '', after = [], ...choices } = entries.value;
    this.title = title;
    this.content = content;
    this.assignee = new ValueNotifier(choices.assignee);
    this.parallel = new ValueNotifier(choices.parallel ?? false);
    this.limitMinutes = new ValueNotifier(choices.limitMinutes);
    this.holdAfterDone = new ValueNotifier(choices.holdAfterDone ?? false);
    this.openTasks = new OpenTasks(
      (cursor) => repository.pageOpenTasks(projectId, cursor),
      after.map((task) => ProjectTaskView.of(task)),
    );
    for (const choice of [this.assignee, this.parallel, this.limitMinutes, this.openTasks.picked]) {
      choice.listen(() => this.#changed());
    }
    this.holdAfterDone.listen(() => this.#keep());
  }

  /** The server knows time limits. */
  get offersLimit(): boolean {
    return this.#home?.counts.waitFieldsSent ?? false;
  }

  /** The server can hold a task once it is done. */
  get offersHold(): boolean {
    return this.#home?.hasToday ?? false;
  }

  /** The sheet opens, perhaps not for the first time. */
  begin(openTasks: Pick<ProjectLanePage, 'rows' | 'nextCursor'>): void {
    this.openTasks.begin(openTasks);
    this.titleError.value = undefined;
    this.#forgetServerError();
  }

  enterTitle(title: string): void {
    this.title = title;
    this.titleError.value = undefined;
    this.#changed();
  }

  enterContent(content: string): void {
    this.content = content;
    this.#changed();
  }

  /** The new task, or else one of the errors says what was wrong. */
  async submit(): Promise<ProjectTaskView | undefined> {
    if (this.busy.value) return undefined;
    this.titleError.value = titleTrouble(this.title, '请填写任务标题');
    if (this.titleError.value !== undefined) return undefined;
    this.#forgetServerError();
    this.busy.value = true;
    const { projectId, repository, onCreated } = this.#setup;
    try {
      const task = await repository.createProjectTask(projectId, this.#draft);
      onCreated(task);
      return task;
    } catch (error) {
      this.serverError.value = failText(error);
      return undefined;
    } finally {
      this.busy.value = false;
    }
  }

  get #draft(): ProjectTaskDraft {
    const picked = this.openTasks.picked.value;
    return {
      title: this.title.trim(),
      content: this.content.trim(),
      assigneeId: this.assignee.value?.id,
      blockedBy: picked.length > 0 ? picked : undefined,
      parallel: this.parallel.value || undefined,
      limitMinutes: this.offersLimit ? this.limitMinutes.value : undefined,
      holdAfterDone: this.offersHold && this.holdAfterDone.value,
    };
  }

  get #home() {
    return this.#setup.repository.cachedHome(this.#setup.projectId);
  }

  #changed(): void {
    this.#forgetServerError();
    this.#keep();
  }

  #keep(): void {
    const after = this.openTasks.pickedTasks.map(({ taskId, title, status, assigneeId }) => ({
      taskId,
      title,
      status,
      assigneeId,
    }));
    this.#setup.entries.value = {
      title: this.title || undefined,
      content: this.content || undefined,
      assignee: this.assignee.value,
      parallel: this.parallel.value || undefined,
      limitMinutes: this.limitMinutes.value,
      holdAfterDone: this.holdAfterDone.value || undefined,
      after: after.length > 0 ? after : undefined,
    };
  }

  #forgetServerError(): void {
    this.serverError.value = undefined;
  }
}

function failText(error: unknown): string {
  if (error instanceof KelvoApiError) {
    const { status, code } = error;
    if (status === 400 && code === 'PROJECT_INVALID') {
      return '没能创建任务：负责人或依赖任务已变化，请重新选择后重试';
    }
    if (status === 403 && code === 'PROJECT_FORBIDDEN') {
      return '没能创建任务：你已看不到这个项目。可以刷新页面，或请项目创建人把你加回项目';
    }
  }
  return apiMessage(error) ?? '没能创建任务，请检查网络后重试';
}
