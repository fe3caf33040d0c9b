import { type CSSProperties, useEffect, useState } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { ContentSwap } from '../../../../motion/content_swap';
import { ExitHold } from '../../../../motion/exit_out';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import { askOf, coordinatorNameOf } from '../project_task_ask';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import type { TaskPartProps } from '../task_part';
import { useTaskPeople } from '../use_task_people';
import { projectTaskNotes } from './project_task_notes';
import { questionKeyOf, type TaskDraft, taskDrafts } from './task_draft';
import styles from './task_foot.module.css';
import {
  type FootBoxProps,
  NoteBox,
  NoteFullBar,
  ReadOnlyBar,
  WaitCoordinatorBar,
} from './task_foot_bars';
import * as TaskFootRule from './task_foot_rule';
import * as TaskNoteRule from './task_note_rule';
import { TaskReplyBox } from './task_reply_box';
import { TaskSummaryBox } from './task_summary_box';
import { useTaskActions } from './use_task_actions';

/** Stays at the lower edge of the page: answers, notes, the summary. */
export function ProjectTaskFoot({ controller }: TaskPartProps) {
  const task = useValue(controller.snapshot)?.task;
  const { govern } = useValue(controller.access);
  const myAgents = useProvider(DataProviders.myAgents);
  const draft = useProvider(taskDrafts).of(controller.taskId);
  useFollowedTask(controller, draft);
  // Here it outlives the boxes, which go with what they did.
  const actions = useTaskActions(controller);
  const { height, bottom, keyboard, tight } = useOverlayFrame();
  const covered = Math.max(bottom, keyboard);
  const free = height - covered;
  const { memberId } = controller;
  const isMyAgent = (id: string) => myAgents.has(id);
  const kind = task && TaskFootRule.kindOf(task, { memberId, govern, isMyAgent });
  return (
    <div
      ref={controller.foot}
      className={styles.foot}
      style={{ '--free': `${free}px` } as CSSProperties}
      data-tight={tight || undefined}
    >
      <ExitHold value={kind && { task, kind }} shape="drop">
        {(shown) => (
          <>
            <FootContent controller={controller} actions={actions} draft={draft} {...shown} />
            <div style={{ height: covered }} />
          </>
        )}
      </ExitHold>
    </div>
  );
}

function FootContent({
  task,
  kind,
  ...parts
}: Omit<FootBoxProps, 'name'> & {
  task: ProjectTaskView;
  kind: TaskFootRule.ProjectTaskFootKind;
}) {
  const { controller } = parts;
  const people = useTaskPeople(controller);
  const events = useValue(controller.snapshot)?.events ?? [];
  const notes = useValue(useProvider(projectTaskNotes).of(task.taskId).state);
  const question = questionKeyOf(task);
  const [takenOver, setTakenOver] = useState<string>();
  const isTakenOver = kind === 'waitCoordinator' && takenOver === question;
  if (takenOver !== undefined && !isTakenOver) setTakenOver(undefined);

  const ask = askOf(task, events, controller.memberId);
  const { assigneeId = '', assigneeType, waitingTargetId: targetId, inputOptions } = task;
  const name = people.nameOf(assigneeId, ask?.latestAsk?.actorName);
  const coordinatorName = ask && coordinatorNameOf(ask, people.nameOf);
  const canWriteNote = TaskNoteRule.canWrite(notes, task);
  const boxes = {
    reply: () => (
      <TaskReplyBox
        {...parts}
        name={name}
        question={question}
        options={inputOptions}
        canWriteNote={canWriteNote && assigneeType === 'agent'}
        takenOverFrom={isTakenOver ? coordinatorName || '协调者' : undefined}
        onGiveBack={() => setTakenOver(undefined)}
      />
    ),
    waitCoordinator: () => (
      <WaitCoordinatorBar name={coordinatorName} onTakeOver={() => setTakenOver(question)} />
    ),
    readOnly: () => (
      <ReadOnlyBar name={targetId && people.nameOf(targetId, ask?.latestAsk?.inputTargetName)} />
    ),
    summary: () => <TaskSummaryBox {...parts} />,
    note: () => <NoteBox {...parts} name={name} />,
    noteFull: () => <NoteFullBar />,
  };
  const shown = isTakenOver ? 'reply' : kind === 'note' && !canWriteNote ? 'noteFull' : kind;
  return (
    <ContentSwap swapKey={shown} className={styles.boxes}>
      {boxes[shown]()}
    </ContentSwap>
  );
}

/** What the member has begun to answer belongs to one question of the task. */
function useFollowedTask(controller: ProjectTaskDetailController, draft: TaskDraft): void {
  useEffect(() => {
    const follow = () => {
      if (controller.task) draft.follow(controller.task, controller.memberId);
    };
    follow();
    return controller.snapshot.listen(follow);
  }, [controller, draft]);
}
