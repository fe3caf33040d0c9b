/*
 * Gathers what a member can do to one task into an object of async functions for the page. They
 * share one `TaskRunner`, which is also handed to the cancel, reassign and menu hooks, so that
 * running, telling and ending are handled in one place. The usual path reads the controller's
 * current task, gives false if the action doesn't fit it, asks where needed, and then hands a
 * request and its texts to `runner.run`. Notes and the release of held work take paths of their
 * own: the first goes through the notes of the task, the second settles its result by itself.
 */
import { apiMessage } from '../../../../core/fail_text';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { soonOrNever } from '../../../../data/answer_once';
import * as MotionTokens from '../../../../motion/motion_tokens';
import { isDoneWith, type ProjectTaskReleaseResult } from '../../../../protocol/project_task';
import type { ProjectTaskContentPatch } from '../../../../protocol/project_task_edit';
import * as ProjectSwarmRule from '../../../../widgets/cards/project_swarm_rule';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../../../widgets/overlays/overlay_context';
import * as ProjectResourceRule from '../../rules/project_resource_rule';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { failTextOf, replyFailText } from '../project_task_fail_text';
import { projectTaskNotes } from './project_task_notes';
import { type ContentSaved, saveContent } from './save_content';
import * as TaskActRule from './task_act_rule';
import * as TaskAnswerText from './task_answer_text';
import { questionKeyOf } from './task_draft';
import { TaskRunner } from './task_runner';
import { useCancelTask } from './use_cancel_task';
import { useReassignTask } from './use_reassign_task';
import { useTaskMenus } from './use_task_menus';

/**
 * What the member can do to the task on a page. Each asks and tells by itself, and is carried out once the one before
 * has ended; the answer is whether the server took it. An element is the control that was tapped, to ask beside it.
 */
export interface TaskActions {
  /** `asker`: the name of who goes on with the answer. */
  reply(answer: TaskAnswerText.TaskAnswer, asker: string): Promise<boolean>;
  /** For the reader of that name; at once, whatever runs. `waiting`: for an answer, which this is not. */
  addNote(text: string, reader: { name: string; waiting: boolean }): Promise<boolean>;
  complete(summary: string): Promise<boolean>;
  cancel(control: Element): Promise<boolean>;
  reassign(control: Element): Promise<boolean>;
  /** A cancelled task begins again, a done one is sent back. */
  reopen(): Promise<boolean>;
  parallel(value: Element): Promise<boolean>;
  limit(value: Element): Promise<boolean>;
  hold(holdAfterDone: boolean): Promise<boolean>;
  stopWaiting(): Promise<boolean>;
  releaseResources(): Promise<boolean>;
  /** For `ProjectHoldReleaseButton`, which tells itself how it went. */
  releaseHeld(): Promise<ProjectTaskReleaseResult>;
  saveContent(patch: ProjectTaskContentPatch): Promise<ContentSaved>;
}

export function useTaskActions(controller: ProjectTaskDetailController): TaskActions {
  const { toast, metrics } = useOverlayHost();
  // A function rather than a number, so that the runner gets the height of the moment it asks and
  // not the one from when it was made.
  const windowHeight = () => metrics.value.height;
  const runner = useOwned(() => new TaskRunner({ controller, toast, windowHeight }));
  const overlays = useOverlays();
  const { repository, taskId, personOf } = controller;
  const notes = useProvider(projectTaskNotes).of(taskId);
  const cancel = useCancelTask(controller, runner);
  const reassign = useReassignTask(controller, runner);
  const { limit, parallel } = useTaskMenus(controller, runner);
  return {
    cancel,
    reassign,
    limit,
    parallel,

    reply: async (answer, asker) => {
      const { task } = controller;
      if (!task) return false;
      // Remembered before anything is sent, because by the time the reply has its turn the task
      // may have stopped for another question.
      const question = questionKeyOf(task);
      const sent = TaskAnswerText.toSend(answer, task);
      // `toSend` gives nothing for a blank answer, so that is told here and no request is made.
      if (!sent) {
        runner.tell('不能发送空白回答', { failed: true });
        return false;
      }
      const write = async () => {
        try {
          return await repository.replyTaskInputWith(taskId, sent);
        } catch (error) {
          // A failed request doesn't prove that the answer didn't arrive, so the repository is
          // asked for the task as answered with it. If that yields nothing, the first error is
          // thrown on, which keeps the fail text about the reply itself and not about this lookup.
          const answered = await soonOrNever(repository.answeredTask(task, sent));
          if (!answered) throw error;
          return answered;
        }
      };
      return runner.run('reply', write, {
        done: TaskAnswerText.doneText(sent, task, asker),
        fail: (error) => replyFailText(error, sent.text ?? ''),
        // Compares the question on the task now with the one the member saw. An answer written for
        // an earlier question gives false here instead of passing as meant for the new one.
        isMeant: () => questionKeyOf(controller.task) === question,
        changesFoot: true,
      });
    },

    addNote: async (text, { name, waiting }) => {
      // Goes past the runner, so a note doesn't queue behind a reply or a completion. How it went
      // comes back as a result with `isSent` and `error`.
      const { isSent, error } = await notes.send(text);
      const refusal = apiMessage(error);
      if (isSent && waiting) {
        // Told just when the reader waits for an answer, to make clear that the note wasn't one;
        // other notes that went out get no message.
        const text = TaskAnswerText.noteWhileWaiting(name);
        // The foot goes back to the answer first, and is higher with that.
        setTimeout(() => runner.tell(text), MotionTokens.base);
      }
      // Otherwise the note itself shows that it did not go out.
      if (refusal) {
        runner.tell(`没发出去：${refusal}`, { failed: true });
        // A refusal suggests that the page shows an outdated task. The refresh isn't awaited, so
        // the caller has its answer without waiting for it.
        void controller.refresh();
      }
      return isSent;
    },

    complete: async (summary) => {
      if (!controller.task) return false;
      // The trimmed text is both what is sent and what `isDoneWith` looks for after a failure.
      // Using the raw summary in one of the two places would make a summary with a trailing space
      // look like a different one.
      const text = summary.trim();
      if (!text) {
        runner.tell('交付总结必填——它会作为上下文传给下游任务', { failed: true });
        return false;
      }
      const write = async () => {
        try {
          return await repository.completeProjectTask(taskId, text);
        } catch (error) {
          // The news of it may have come though its answer got lost.
          const { task } = controller;
          // Reads the task anew, since it may have been updated while the request was under way.
          // Unless it is done with this very summary, the error stands; otherwise the task is
          // returned as if the request had answered.
          if (!task || !isDoneWith(task, text)) throw error;
          return task;
        }
      };
      return runner.run('complete', write, {
        done: '已完成任务',
        changesFoot: true,
      });
    },

    reopen: async () => {
      const status = controller.task?.status;
      if (status !== 'done' && status !== 'cancelled') return false;
      // Both states send the same 'reopen' request and differ just in wording: a done task gives
      // true and is told as sent back, a cancelled one gives false and is told as enabled again.
      // It is fixed before the request, as the status changes with it.
      const rework = status === 'done';
      const write = () => repository.updateProjectTask(taskId, { action: 'reopen' });
      return runner.run('reopen', write, {
        done: rework ? '已打回重做' : '已重新启用',
        fail: (error) => failTextOf(error, 'reopen', { rework }),
      });
    },

    hold: async (holdAfterDone) => {
      const { task } = controller;
      if (!task || !ProjectSwarmRule.parallelEditable(task.status)) return false;
      // Setting what is already set sends nothing and gives false, so false here doesn't mean that
      // something failed.
      if (task.hold.holdAfterDone === holdAfterDone) return false;
      return runner.run('hold', () => repository.updateProjectTask(taskId, { holdAfterDone }), {
        done: holdAfterDone ? '已打开做完先停' : '已关闭做完先停',
      });
    },

    stopWaiting: async () => {
      const { task } = controller;
      if (!task || !TaskActRule.stopWaitingShown(task)) return false;
      return runner.run('stopWaiting', () => repository.stopWaiting(taskId), {
        done: '已叫它继续',
      });
    },

    releaseResources: async () => {
      const { task } = controller;
      if (!task || !TaskActRule.releaseShown(task)) return false;
      // Asked before the dialog opens, so that a second tap during a running release doesn't bring
      // up the question again.
      if (controller.isBegun('releaseResources')) return false;
      const { assigneeId } = task;
      const isSure = await overlays.confirmCaution({
        title: ProjectResourceRule.releaseTitle(ProjectResourceRule.heldOf(task)),
        message: ProjectResourceRule.releaseBody(
          assigneeId ? personOf.value(assigneeId).name : '未指派',
        ),
        confirmLabel: '释放资源',
      });
      // Checked after the wait: the member may have declined, or the runner may have ended while
      // the dialog was open.
      if (!isSure || runner.isOver) return false;
      return runner.run('releaseResources', () => repository.releaseResources(taskId), {
        done: '已释放资源',
      });
    },

    releaseHeld: async () => {
      // Isn't wrapped in `runner.run`, because the button tells the outcome itself. An error goes
      // straight to the caller and skips the settling; on success the task from the result is
      // settled before the caller gets the result.
      const result = await repository.releaseHeldTask(taskId);
      await runner.settle(result.task);
      return result;
    },

    saveContent: (patch) => saveContent(controller, runner, patch),
  };
}
