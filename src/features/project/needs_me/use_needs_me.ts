import { useLayoutEffect } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectCardAsk } from '../cards/project_card_ask';
import { useWorkClock } from '../clock/use_work_clock';
import type { ProjectDetailController } from '../detail/project_detail_controller';
import type { ProjectPerson } from '../people/project_people';
import { taskDrafts } from '../task/act/task_draft';
import { cardAskOf } from './project_card_asks';
import { ProjectNeedsMe } from './project_needs_me';

/** They outlive the pane: what the member has begun to answer is still there after a look at another tab. */
const known = new WeakMap<ProjectDetailController, ProjectNeedsMe>();

/** The questions of a project to the member. `content`: the tasks on screen. */
export function useNeedsMe(
  controller: ProjectDetailController,
  content: ValueListenable<ProjectLaneState | undefined>,
): ProjectNeedsMe {
  const clock = useWorkClock();
  const client = useProvider(DataProviders.restClient);
  const drafts = useProvider(taskDrafts);
  const reads = useProvider(DataProviders.steadyReads);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const { lanes, repository } = controller;
  const needsMe =
    known.get(controller) ??
    new ProjectNeedsMe({
      lanes,
      content,
      io: {
        reply: (taskId, answer) => repository.replyTaskInputWith(taskId, answer),
        hasArrived: async (task, answer) =>
          (await repository.answeredTask(task, answer)) !== undefined,
        input: (taskId, signal) => client.getTaskInput(taskId, signal),
        answerOf: (taskId) => {
          const draft = drafts.of(taskId);
          const { answer, notesTaken } = draft;
          return { draft: answer, notesTaken, follow: (task) => draft.follow(task, memberId) };
        },
        reads,
      },
      now: () => clock.nowMs(),
    });
  known.set(controller, needsMe);
  // Before the first frame: what is known shows at once.
  useLayoutEffect(() => needsMe.start(), [needsMe]);
  return needsMe;
}

/** What the cards of tasks tell of questions; a new function when some of it has changed. */
export function useCardAsks(
  { access, slot }: ProjectDetailController,
  needsMe: ProjectNeedsMe,
  personOf: (memberId: string) => ProjectPerson,
): (task: ProjectTaskView) => ProjectCardAsk | undefined {
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const myAgents = useProvider(DataProviders.myAgents);
  const { govern } = useValue(access);
  return (task) =>
    cardAskOf(task, {
      myId: memberId,
      govern,
      isMyAgent: (id) => myAgents.has(id),
      nameOf: (id) => personOf(id).name,
      onTakeOver: (taskId) => {
        needsMe.takeOver(taskId);
        // There the question stands now.
        if (slot.stuck.value) void slot.scrollToContentTop();
      },
    });
}
