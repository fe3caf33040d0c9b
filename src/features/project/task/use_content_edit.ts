import { useEffect, useRef, useState } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useIsShown } from '../../../core/use_is_shown';
import { useValue } from '../../../core/use_value';
import { usePage, usePopGuard } from '../../../motion/pages/page_context';
import { useProjectActionSheet } from '../menus/project_action_sheet';
import type { TaskActions } from './act/use_task_actions';
import { ProjectContentEdit } from './project_content_edit';
import type { ProjectTaskDetailController } from './project_task_detail_controller';
import { canEdit } from './task_section_data';

export interface ContentEditing {
  /** While the member changes the task's text. */
  readonly edit: ProjectContentEdit | undefined;
  readonly begin: () => void;
  readonly save: () => Promise<void>;
  readonly cancel: (button: Element) => Promise<void>;
}

const clean = new ValueNotifier(false);

/** The task's text, while the member changes it. Nobody leaves the page with changes that are not saved unasked. */
export function useContentEdit(
  controller: ProjectTaskDetailController,
  actions: Pick<TaskActions, 'saveContent'>,
  back: () => Element | null,
): ContentEditing {
  const page = usePage();
  const isShown = useIsShown();
  const askAnything = useProjectActionSheet();
  const [edit, setEdit] = useState<ProjectContentEdit>();
  const current = useRef(edit);
  const show = (next: ProjectContentEdit | undefined) => {
    current.current = next;
    setEdit(next);
  };

  const mayDiscard = async (anchor: Element) => {
    const answer = await askAnything(anchor, {
      title: '任务书改了还没保存',
      actions: [
        { value: 'discard', label: '放弃修改', danger: true, testId: 'task-content-discard' },
      ],
      cancelLabel: '继续编辑',
      atStake: current.current?.dirty,
    });
    return answer === 'discard' && isShown();
  };
  const leave = async () => {
    const button = back();
    if (!button || !(await mayDiscard(button))) return;
    show(undefined);
    page?.pop();
  };
  const state = useValue(controller.snapshot);
  const isGone = state !== undefined && state.task === undefined;
  useEffect(() => {
    // Too late for good, as after a start.
    const message = '任务已不在，写好的内容可以复制出来';
    if (isGone) edit?.rejected({ reason: 'started', message, task: undefined });
  }, [edit, isGone]);
  usePopGuard(!useValue(edit?.dirty ?? clean), () => void leave());

  return {
    edit,
    begin: () => {
      const { task } = controller;
      if (!edit && task && canEdit(task)) show(new ProjectContentEdit(task));
    },
    save: async () => {
      const patch = !controller.busy.value && edit?.canSave ? edit.checked() : undefined;
      if (!patch || !edit) return;
      const result = await actions.saveContent(patch);
      if (!isShown() || current.current !== edit) return;
      // What was typed stays, so that it can at least be copied.
      if (result.kind === 'stale') edit.rejected(result.stale);
      else if (result.kind === 'saved' && (!controller.task || edit.saved(controller.task)))
        show(undefined);
    },
    cancel: async (button) => {
      if (controller.busy.value || !edit) return;
      if (edit.canSave && !(await mayDiscard(button))) return;
      show(undefined);
    },
  };
}
