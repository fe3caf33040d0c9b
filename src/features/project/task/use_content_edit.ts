import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import { type FormDraft, FormDrafts } from '../../../data/form_drafts';
import { keptEdits } from '../../../data/kept_edits';
import { usePage, usePopGuard } from '../../../motion/pages/page_context';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { replaceQuestion } from '../../../widgets/forms/use_form_draft';
import { useSaveFailure } from '../../../widgets/forms/use_save_failure';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useProjectActionSheet } from '../menus/project_action_sheet';
import type { TaskActions } from './act/use_task_actions';
import { isIn, noText, ProjectContentEdit, type TaskText } from './project_content_edit';
import type { ProjectTaskDetailController } from './project_task_detail_controller';
import { canEdit } from './task_section_data';

export interface ContentEditing {
  /** While the member changes the task's text. */
  readonly edit: ProjectContentEdit | undefined;
  /** Absent when there is nothing to change, nor anything left that was written last time. */
  readonly begin: (() => void) | undefined;
  readonly save: () => Promise<void>;
  readonly cancel: (button: Element) => Promise<void>;
}

const clean = new ValueNotifier(false);
const nothingWritten: FormDraft<TaskText> = new ValueNotifier({});

/**
 * The task's text, while the member changes it. The way back asks before it drops what is not saved; however else the
 * page goes, that waits for the next one. A save goes on without the page.
 */
export function useContentEdit(
  controller: ProjectTaskDetailController,
  actions: Pick<TaskActions, 'saveContent'>,
  back: () => Element | null,
): ContentEditing {
  const page = usePage();
  const isShown = useIsShown();
  const askAnything = useProjectActionSheet();
  const overlays = useOverlays();
  const tellFailure = useSaveFailure('没能保存任务书');
  const [edit, setEdit] = useState<ProjectContentEdit>();
  const current = useRef(edit);
  const show = (next: ProjectContentEdit | undefined) => {
    current.current = next;
    setEdit(next);
  };

  const { taskId, snapshot } = controller;
  const kept = useProvider(keptEdits);
  const [drafts] = useState(() => new FormDrafts<TaskText>(kept, 'taskContent'));
  const [draft, setDraft] = useState(nothingWritten);
  useEffect(() => void drafts.of(taskId).then(setDraft), [drafts, taskId]);
  const state = useValue(snapshot);
  const task = state?.task;
  const isLeft = useRead(
    draft,
    ({ value }) => 'title' in value && !isIn(task ?? noText, { ...noText, ...value }),
  );
  const begin = async () => {
    const goesOn = await drafts.of(taskId);
    if (current.current || !isShown()) return;
    // Where the task is gone, what the member began with is all that is known of it.
    const last = task ?? { ...noText, ...goesOn.known?.[0] };
    const next = new ProjectContentEdit(last, goesOn);
    if (task && !canEdit(task)) {
      const message = '任务内容不能再改了，写好的可以复制出来';
      next.rejected({ reason: 'started', message, task });
    } else if (task && next.news.length > 0) {
      next.rejected({ reason: 'edited', message: '内容已有更新，这是你上次写的', task });
    }
    show(next);
  };
  const end = () => {
    draft.value = {};
    show(undefined);
  };
  const follow = useEffectEvent((task: ProjectTaskView, { value }: FormDraft<TaskText>) => {
    if (canEdit(task)) edit?.reopened(task);
    edit?.seen(task);
    const written = { ...noText, ...value };
    if (!('title' in value) || !isIn(task, written)) return;
    // It was saved, though the answer may be lost. What differs only by a space is still being written.
    if (!edit || task.contentRev > written.contentRev) end();
  });
  useEffect(() => {
    if (task) follow(task, draft);
  }, [task, draft]);
  const isGone = state !== undefined && task === undefined;
  const copyOut = useEffectEvent(() => void begin());
  useEffect(() => {
    // Too late for good, as after a start.
    const message = '任务已不在，写好的内容可以复制出来';
    if (isGone) edit?.rejected({ reason: 'started', message, task: undefined });
    if (isGone && isLeft) copyOut();
  }, [edit, isGone, isLeft]);

  /** After the page has gone: the next one may have gone on with the text. */
  const forgetSaved = async (task: TaskText) => {
    const left = await new FormDrafts<TaskText>(kept, 'taskContent').of(taskId);
    if (isIn(task, { ...noText, ...left.value })) left.value = {};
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
    // What is on its way to the server can't be given up any more, and the answer may never come.
    const isSaving = () => controller.isBegun('content');
    if (!isSaving() || !edit?.isSent) {
      const button = back();
      if (!button || !(await mayDiscard(button))) return;
      // The server may have answered before the member did.
      if (isSaving()) edit?.dropUnsent();
      else end();
    }
    page?.pop();
  };
  usePopGuard(!useValue(edit?.dirty ?? clean), () => void leave());

  return {
    edit,
    begin: isLeft || (task && canEdit(task)) ? () => void begin() : undefined,
    save: async () => {
      if (controller.busy.value || !edit?.canSave) return;
      const { news } = edit;
      if (news.length > 0 && !(await overlays.confirmDanger(replaceQuestion(news)))) return;
      const patch = isShown() && current.current === edit ? edit.checked() : undefined;
      if (!patch) return;
      const result = await actions.saveContent(patch);
      if (!isShown()) {
        if (result.kind === 'saved') return forgetSaved(result.task);
        // The newer text can be this one: it had arrived before, and the answer was lost.
        const newer = result.kind === 'stale' ? result.stale.task : undefined;
        return newer && isIn(newer, { ...newer, ...patch }) ? forgetSaved(newer) : tellFailure();
      }
      if (current.current !== edit) return;
      if (result.kind === 'stale') {
        // What was typed stays, so that it can at least be copied.
        edit.rejected(result.stale);
        // It had arrived before, and the answer was lost.
        if (!edit.dirty.value) end();
      }
      // Not with what the page shows: on a weak line that is the text from before.
      else if (result.kind === 'saved' && edit.saved(result.task)) end();
    },
    cancel: async (button) => {
      if (controller.busy.value || !edit) return;
      if (edit.canSave && !(await mayDiscard(button))) return;
      end();
    },
  };
}
