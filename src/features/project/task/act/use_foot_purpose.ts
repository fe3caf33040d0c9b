/*
 * Derives, on each render, what the foot offers from the task, the member's rights, their agents
 * and the notes already written. The only state of its own is the key of a question the member has
 * taken over, which turns 'waitCoordinator' into 'reply'. useFootWriting compares the returned
 * kind, question and answeredAt with their last values to notice a change.
 */
import { useState } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { isReplyOf } from '../../../../protocol/project_task_input';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { projectTaskNotes } from './project_task_notes';
import { questionKeyOf } from './task_draft';
import * as TaskFootRule from './task_foot_rule';
import * as TaskNoteRule from './task_note_rule';

export type FootPurpose = ReturnType<typeof useFootPurpose>;

/** What the foot of a task's page is for right now. */
export function useFootPurpose(
  controller: ProjectTaskDetailController,
  task: ProjectTaskView | undefined,
) {
  const { taskId, memberId } = controller;
  const { govern } = useValue(controller.access);
  const myAgents = useProvider(DataProviders.myAgents);
  const notes = useValue(useProvider(projectTaskNotes).of(taskId).state);
  const [takenOver, setTakenOver] = useState<string>();
  const isMyAgent = (id: string) => myAgents.has(id);
  const kind = task && TaskFootRule.kindOf(task, { memberId, govern, isMyAgent });
  const question = questionKeyOf(task);
  // A takeover holds for one question only: taken over for question A, it lapses when B replaces
  // it. The next line then forgets the key, so a later return to A doesn't revive it.
  const isTakenOver = kind === 'waitCoordinator' && takenOver === question;
  if (takenOver !== undefined && !isTakenOver) setTakenOver(undefined);
  const isAgents = task?.status === 'in_progress' && task.assigneeType === 'agent';
  const takesNotes = isAgents && TaskNoteRule.canWrite(notes, task);
  // Unless the reply is the member's own, answeredAt is 0 and can't exceed an earlier time, so
  // useFootWriting doesn't take someone else's answer for theirs.
  const lastReply = task?.lastInputReply;
  return {
    kind: isTakenOver ? 'reply' : kind === 'note' && !takesNotes ? 'noteFull' : kind,
    question,
    takesNotes,
    /** When the member last answered a question of the task. */
    answeredAt: isReplyOf(lastReply, memberId) ? lastReply.repliedAt : 0,
    isTakenOver,
    takeOver: () => setTakenOver(question),
    giveBack: () => setTakenOver(undefined),
  } as const;
}
