import * as FailText from '../../../../core/fail_text';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import {
  editStaleOf,
  type ProjectTaskEditStale,
} from '../../../../data/projects/project_repository';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectTaskContentPatch } from '../../../../protocol/project_task_edit';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { failTextOf } from '../project_task_fail_text';
import { isOpen } from './task_act_rule';
import type { TaskRunner } from './task_runner';

/** `skipped`: something else was going on. */
export type ContentSaved =
  | { readonly kind: 'failed' | 'skipped' }
  /** With the task as it was then. */
  | { readonly kind: 'saved'; readonly task: ProjectTaskView }
  | { readonly kind: 'stale'; readonly stale: ProjectTaskEditStale };

/** Saves what the member made of the task's text, unless somebody was faster. */
export async function saveContent(
  controller: ProjectTaskDetailController,
  runner: TaskRunner,
  patch: ProjectTaskContentPatch,
): Promise<ContentSaved> {
  const save = async (): Promise<ContentSaved> => {
    let task: ProjectTaskView;
    try {
      task = await controller.repository.updateProjectTask(controller.taskId, patch);
      await runner.settle(task);
    } catch (error) {
      return refused(controller, runner, error);
    }
    runner.tell('已保存任务书');
    return { kind: 'saved', task };
  };
  return (await runner.during('content', save)) ?? { kind: 'skipped' };
}

async function refused(
  controller: ProjectTaskDetailController,
  runner: TaskRunner,
  error: unknown,
): Promise<ContentSaved> {
  const stale = editStaleOf(error);
  if (stale) {
    void controller.refresh();
    return { kind: 'stale', stale };
  }
  const own =
    error instanceof KelvoApiError && error.status === 400 ? FailText.wordsOf(error) : undefined;
  runner.tell(own ?? failTextOf(error, 'content').text, { failed: true });
  if (!own) return { kind: 'failed' };
  await controller.refresh();
  const { task } = controller;
  if (!task || isOpen(task.status)) return { kind: 'failed' };
  // Done or cancelled meanwhile: too late for good, as after a start.
  return { kind: 'stale', stale: { reason: 'started', message: own, task } };
}
