import { apiMessage } from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { ProjectLanePage } from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskDraft } from '../../../protocol/project_task_edit';
import type { ProjectPerson } from '../people/project_people';
import { OpenTasks } from './open_tasks';
import { titleTrouble } from './task_title';

interface NewTaskSetup {
  readonly projectId: string;
  readonly repository: Pick<
    ProjectRepository,
    'createProjectTask' | 'pageOpenTasks' | 'cachedHome'
  >;
  /** Called once the server has made the task, though the member may have gone elsewhere by then. */
  readonly onCreated: (task: ProjectTaskView) => void;
}

/** What the member enters for a new task, and how it reaches the server. */
export class NewTaskForm {
  title = '';
  content = '';
  readonly assignee = new ValueNotifier<ProjectPerson | undefined>(undefined);
  /** May run beside other tasks of its assignee. */
  readonly parallel = new ValueNotifier(false);
  readonly limitMinutes = new ValueNotifier<number | undefined>(undefined);
  /** The tasks that wait for this one go on only when somebody has looked at it. */
  readonly holdAfterDone = new ValueNotifier(false);
  /** Those that must be done first are picked among them. */
  readonly openTasks: OpenTasks;
  readonly titleError = new ValueNotifier<string | undefined>(undefined);
  readonly serverError = new ValueNotifier<string | undefined>(undefined);
  readonly busy = new ValueNotifier(false);
  readonly #setup: NewTaskSetup;

  constructor(setup: NewTaskSetup) {
    this.#setup = setup;
    const { projectId, repository } = setup;
    this.openTasks = new OpenTasks((cursor) => repository.pageOpenTasks(projectId, cursor));
    for (const choice of [this.assignee, this.parallel, this.limitMinutes, this.openTasks.picked]) {
      choice.listen(() => this.#forgetServerError());
    }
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
    this.#forgetServerError();
  }

  enterContent(content: string): void {
    this.content = content;
    this.#forgetServerError();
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
