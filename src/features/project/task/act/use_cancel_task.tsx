/*
 * Builds the function that asks the member and then cancels the task through the runner. Where
 * showsLimit holds, it first looks up the downstream tasks; if there are more than the task's own
 * open descendants, a sheet asks what becomes of them, otherwise a plain confirmation follows.
 * Both questions run inside whileOpen, which watches the snapshot and discards an answer once the
 * task has ended. The result is true only when the runner reports that the write succeeded.
 */
import { type ValueListenable, ValueNotifier } from '../../../../core/notifier';
import { useProvider } from '../../../../core/use_provider';
import * as DataProviders from '../../../../data/data_providers';
import { useTapPlace } from '../../../../motion/use_tap_place';
import type { ProjectTaskDownstreamView } from '../../../../protocol/project_task';
import type { ProjectTaskPatch } from '../../../../protocol/project_task_edit';
import { useOverlays } from '../../../../widgets/overlays/kelvo_overlays';
import { useProjectActionSheet } from '../../menus/project_action_sheet';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { showsLimit } from '../task_limit_row';
import * as CancelText from './cancel_text';
import { DownstreamList } from './downstream_list';
import { isOpen } from './task_act_rule';
import type { TaskRunner } from './task_runner';

/** Cancels the task; when others wait for it, the member says what becomes of those. */
export function useCancelTask(
  controller: ProjectTaskDetailController,
  runner: TaskRunner,
): (control: Element) => Promise<boolean> {
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const ask = useProjectActionSheet();
  const noteTap = useTapPlace();
  const { repository, taskId } = controller;
  // Without a downstream choice the field is undefined in the patch. The runner answers false if a
  // cancellation is already begun.
  const cancel = (done: string, downstream?: ProjectTaskPatch['downstream']) =>
    runner.run(
      'cancel',
      () => repository.updateProjectTask(taskId, { action: 'cancel', downstream }),
      { done },
    );
  /** Undefined when the server does not know of such tasks, or does not tell. */
  const downstreamOf = () =>
    runner.during('cancel', (signal) =>
      client.getTaskDownstream(taskId, signal).catch(() => undefined),
    );

  /** The question goes when the task ends meanwhile. */
  const whileOpen = async <T,>(ask: (atStake: ValueListenable<boolean>) => Promise<T>) => {
    // Shared with the open question, which gets it as a listenable. A snapshot whose task is gone
    // or no longer open turns it false.
    const atStake = new ValueNotifier(true);
    const stop = controller.snapshot.listen((state) => {
      atStake.value = state?.task !== undefined && isOpen(state.task.status);
    });
    const answer = await ask(atStake);
    stop();
    // The value after the answer decides, not the one when the question opened: a confirmed
    // cancellation is dropped, with a toast, if the task ended meanwhile.
    if (atStake.value) return answer;
    runner.tell('任务已经结束，不用取消了');
    return undefined;
  };

  const askAbout = async (
    place: DOMRectReadOnly,
    downstream: ProjectTaskDownstreamView,
    children: number,
  ) => {
    const { total, people } = downstream;
    repository.people.rememberUnknown(people);
    const choice = await whileOpen((atStake) =>
      ask(
        { getBoundingClientRect: () => place as DOMRect },
        {
          title: '取消这张单，下游怎么办？',
          extra: <DownstreamList controller={controller} {...{ downstream, children }} />,
          actions: [
            {
              value: 'cancel' as const,
              label: CancelText.all(total),
              danger: true,
              testId: 'task-cancel-all',
            },
            {
              value: 'proceed' as const,
              label: CancelText.only(total, children),
              testId: 'task-cancel-only',
            },
          ],
          cancelLabel: '不取消',
          atStake,
        },
      ),
    );
    // A dismissed sheet and a task that ended both arrive as no choice. The runner may also have
    // been disposed while the sheet was open, and then nothing is written.
    if (!choice || runner.isOver) return false;
    // The choice is sent as the downstream value: 'cancel' takes the others along, 'proceed' ends
    // only this task.
    return cancel(choice === 'cancel' ? CancelText.allDone(total) : '已取消任务', choice);
  };

  return async (control) => {
    const { task, home } = controller;
    if (!task || !isOpen(task.status) || controller.isBegun('cancel')) return false;
    // While the question is prepared, a sign of that takes the control's place.
    const place = control.getBoundingClientRect();
    const children = task.openDescendants ?? 0;
    if (showsLimit(task, home.value?.counts)) {
      const isInSight = noteTap();
      // The lookup occupies the 'cancel' act only until it settles. It has to be released before
      // the question, or the later run under the same act would be refused as already begun.
      const downstream = await downstreamOf();
      // The member may have gone on to something else.
      if (controller.isBegun('reassign') || !isInSight()) return false;
      // Descendants are covered by the plain confirmation. With 2 children, a total of 2 goes on
      // to that, while a total of 3 means another task waits and opens the sheet. A failed lookup
      // gives undefined and also ends in the plain confirmation.
      if (downstream && downstream.total > children) return askAbout(place, downstream, children);
    }
    const isSure = await whileOpen((atStake) =>
      overlays.confirmDanger(
        {
          title: CancelText.title(task.title),
          message: CancelText.body(children),
          confirmLabel: '取消任务',
          cancelText: '再想想',
        },
        atStake,
      ),
    );
    if (!isSure || runner.isOver) return false;
    return cancel('已取消任务');
  };
}
