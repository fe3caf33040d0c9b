/*
 * Follows one take-over through ProjectNeedsMe, from the question at the coordinator to the moment
 * when the claim lapses. The lanes and the io are stubs; the test drives the rest by setting the
 * content on screen and reading taskIds and the queue's items after each step.
 */
import { expect, test } from 'vitest';
import { ChangeNotifier, Emitter, ValueNotifier } from '../../../core/notifier';
import { SteadyReads } from '../../../data/link/steady_reads';
import {
  laneRows,
  newLaneState,
  type ProjectLaneState,
} from '../../../data/projects/lanes/lane_state';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectTaskInputView } from '../../../protocol/project_task_input';
import { sampleTask } from '../cards/sample_tasks';
import { ProjectAnswerDraft } from './answer_draft';
import { ProjectNeedsMe } from './project_needs_me';

const asking = (taskId: string, task: Parameters<typeof sampleTask>[0] = {}) =>
  sampleTask({ taskId, status: 'in_progress', waitingInput: true, ...task });
const toCoordinator = { inputStage: 'coordinator', waitingTargetId: 'agent_che' };

test('a question to the coordinator stands among those to the member once they take it over', () => {
  // The status goes into the query, where #sync looks to tell a filtered view from the whole
  // board.
  const boardOf = (rows: readonly ProjectTaskView[], status?: string): ProjectLaneState => ({
    ...newLaneState({ view: 'board', status }),
    lanes: [laneRows({ key: 'in_progress', rows })],
  });
  const rows = [asking('mine'), asking('theirs', toCoordinator)];
  // Both questions stay in these rows throughout, so the changes below come from the take-over and
  // the board alone.
  const needsMeRows = { rows: laneRows({ key: 'needsMe', rows }), pagedIds: new Set<string>() };
  const lanes = Object.assign(new ChangeNotifier(), { needsMe: needsMeRows });
  const content = new ValueNotifier<ProjectLaneState | undefined>(boardOf(rows));
  const needsMe = new ProjectNeedsMe({
    lanes: lanes as unknown as ConstructorParameters<typeof ProjectNeedsMe>[0]['lanes'],
    content,
    io: {
      reply: async () => {},
      hasArrived: async () => false,
      input: async () => ProjectTaskInputView.of({}),
      answerOf: () => ({
        draft: new ProjectAnswerDraft(),
        notesTaken: new Emitter<string>(),
        follow() {},
      }),
      reads: new SteadyReads(),
    },
    now: Date.now,
  });
  // Start syncs once by itself, so the ids are there before anything notifies.
  const stop = needsMe.start();
  // The row of the other task is there too, but #asksOf skips it while the coordinator has the
  // question.
  expect([...needsMe.taskIds.value]).toEqual(['mine']);

  needsMe.takeOver('theirs');
  expect([...needsMe.taskIds.value]).toEqual(['mine', 'theirs']);
  const [taken] = needsMe.queue.items.value.filter(({ ask }) => ask.takeOver);
  expect(taken).toMatchObject({ isOpen: true, ask: { coordinatorId: 'agent_che' } });

  // The done tasks alone tell nothing of it.
  content.value = boardOf([], 'done');
  // A filtered view doesn't replace needsMe.board, so the task is still found in the board seen
  // before.
  expect(needsMe.taskIds.value.has('theirs')).toBe(true);
  // The coordinator was faster; later the task asks again.
  content.value = boardOf([sampleTask({ taskId: 'theirs', status: 'in_progress' })]);
  // The claim was deleted when the board showed the task without a question, so the same rows
  // don't bring it back: the member would have to take over again.
  content.value = boardOf(rows);
  expect([...needsMe.taskIds.value]).toEqual(['mine']);
  stop();
});
