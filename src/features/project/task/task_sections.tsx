import { useRef } from 'react';
import { useProvider } from '../../../core/use_provider';
import { usePageStack } from '../../../motion/pages/page_context';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { useReports } from '../../../widgets/overlays/use_reports';
import { projectOpener } from '../project_opener';
import * as TaskActRule from './act/task_act_rule';
import { TaskNotesSection } from './act/task_notes_section';
import type { TaskActions } from './act/use_task_actions';
import { TaskBanners } from './banners/task_banners';
import { ProjectTaskActivity } from './flow/task_activity';
import { TaskArtifactSection } from './flow/task_artifact_section';
import { ProjectTaskFlow } from './flow/task_flow';
import { TaskReworkSection } from './flow/task_rework_section';
import { TaskTimeSection } from './flow/task_time_section';
import { TaskDangerSection } from './sections/task_end_sections';
import { TaskInfoSection } from './sections/task_info_section';
import { TaskDepsSection } from './sections/task_link_sections';
import { TaskSummarySection } from './sections/task_summary_section';
import { TaskUsageSection } from './sections/task_usage_section';
import { PinnedEditHead, TaskContentPlace } from './task_content_place';
import { ActsPlace, HoldPlace, IdentityPlace, StripPlace } from './task_head_places';
import type { TaskPartProps, TaskPlaceProps } from './task_part';
import { TaskPlace } from './task_place';
import { OverLinePlace, ResourcePlace, SettingsPlace, WaitPlace } from './task_run_places';
import { depsOf, type TaskDep, tellsSpentFirst } from './task_section_data';
import type { ContentEditing } from './use_content_edit';
import { useOlderEvents } from './use_older_events';
import { useSpinning } from './use_spinning';
import { useTaskPeople } from './use_task_people';
import { useTopAfterAct } from './use_top_after_act';

/*
 * Parts of their own stand in `act/` and `flow/`; each gets `controller` (see `TaskPartProps`) and lays out its own
 * section: 16px at both sides, 24px below (`KelvoGroupSection`, `TaskGroup`). People: `useTaskPeople(controller)`; moving
 * times: `useElapsed()`; what the member does: `useTaskActions(controller)`, its sign: `useSpinning(controller, act)`.
 */

/** A task from top to bottom. */
export function TaskSections({
  controller,
  task,
  actions,
  editing,
}: TaskPartProps & { task: ProjectTaskView; actions: TaskActions; editing: ContentEditing }) {
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  const onOpen = (taskId: string) => opener.task(stack, controller.projectId, taskId);
  const content = useRef<HTMLDivElement>(null);
  useTopAfterAct(controller, content);
  const end = useOlderEvents(controller);
  const place = { controller, task, actions, onOpen };
  const { taskId, status, summary } = task;
  const spentFirst = tellsSpentFirst(task);
  return (
    <div ref={content}>
      <PinnedEditHead controller={controller} editing={editing} />
      <IdentityPlace {...place} />
      <TaskBanners controller={controller} />
      <HoldPlace {...place} />
      <ActsPlace {...place} />
      <StripPlace {...place} />
      <OverLinePlace {...place} />
      <WaitPlace {...place} />
      <ResourcePlace {...place} />
      <SettingsPlace {...place} />
      <TaskReworkSection controller={controller} />
      <TaskPlace shows={status === 'done' && summary ? summary : undefined}>
        {(shown) => <TaskSummarySection taskId={taskId} summary={shown} />}
      </TaskPlace>
      <TaskArtifactSection controller={controller} />
      {spentFirst && <Spent {...place} />}
      <TaskContentPlace controller={controller} editing={editing} task={task} />
      <TaskNotesSection controller={controller} />
      <ProjectTaskFlow controller={controller} />
      {!spentFirst && <Spent {...place} />}
      <DepsPlace {...place} />
      <ProjectTaskActivity controller={controller} />
      <InfoPlace {...place} />
      <DangerPlace {...place} />
      <div ref={end} />
    </div>
  );
}

function Spent({ controller, task }: TaskPlaceProps) {
  return (
    <>
      <TaskTimeSection controller={controller} />
      <TaskPlace shows={task.usage} arrival="fade" steady>
        {(shown) => <TaskUsageSection usage={shown} />}
      </TaskPlace>
    </>
  );
}

function DepsPlace({ controller, task, onOpen }: TaskPlaceProps) {
  const people = useTaskPeople(controller);
  const reports = useReports();
  const open = ({ taskId, canOpen }: TaskDep) => {
    if (canOpen) onOpen(taskId);
    else reports.failed('上游任务不存在或已不可见');
  };
  return (
    <TaskPlace shows={depsOf(task, people)}>
      {(shown) => <TaskDepsSection items={shown} onOpen={open} />}
    </TaskPlace>
  );
}

function InfoPlace({ task: { taskId, status, startedAt, doneAt, updatedAt } }: TaskPlaceProps) {
  const cancelledAt = status === 'cancelled' ? updatedAt : undefined;
  return (
    <TaskPlace shows={{ taskId, startedAt, doneAt, cancelledAt }}>
      {(shown) => <TaskInfoSection {...shown} />}
    </TaskPlace>
  );
}

function DangerPlace({ controller, task, actions }: TaskPlaceProps) {
  const { nameOf } = useTaskPeople(controller);
  const isCancelling = useSpinning(controller, 'cancel');
  const { assigneeId, assigneeType, status } = task;
  const worksNow = assigneeType === 'agent' && status === 'in_progress';
  const shows = TaskActRule.cancelShown(task)
    ? { assigneeName: worksNow && assigneeId ? nameOf(assigneeId) : undefined }
    : undefined;
  return (
    <TaskPlace shows={shows}>
      {(shown) => (
        <TaskDangerSection
          {...shown}
          cancelling={isCancelling}
          onCancel={(row) => void actions.cancel(row)}
        />
      )}
    </TaskPlace>
  );
}
