import { stripMarkdown } from '../../../../core/strip_markdown';
import { formatDateTime } from '../../../../core/time_stamp_util';
import * as LaneLimits from '../../../../data/projects/lanes/lane_limits';
import type { MissionDetail } from '../../../../protocol/mission';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import * as ProjectSwarmRule from '../../../../widgets/cards/project_swarm_rule';
import type { ProjectPerson } from '../../people/project_people';
import * as ProjectFlowText from '../../rules/project_flow_text';
import * as ProjectMissionLogic from '../project_mission_logic';
import type { MissionFacts } from './mission_facts';

/** `asksMe`: the member is to answer. `asks`: somebody else is. */
export type MissionTaskMark = 'asksMe' | 'asks' | 'running' | 'queued' | 'done';

/** A task in the list of its mission; plain data, compared by what it says. */
export interface MissionTaskRow {
  readonly taskId: string;
  readonly title: string;
  /** How far it stands in. */
  readonly depth: number;
  readonly cancelled: boolean;
  /** Nobody yet, if undefined. */
  readonly assignee: ProjectPerson | undefined;
  readonly mark: MissionTaskMark | undefined;
  readonly status: string;
  /** How many things the task does at once, see `ProjectSwarmRule`. */
  readonly concurrent: number;
  /** The titles of the tasks that had to be done before. */
  readonly blockers: string;
  /** How it ended. */
  readonly outcome: string | undefined;
  readonly queueReason: string | undefined;
}

export function taskRowsOf(facts: MissionFacts): readonly MissionTaskRow[] {
  const { tasks, refs } = facts.detail;
  const titles = new Map(tasks.map(({ taskId, title }) => [taskId, title]));
  const titleOf = (taskId: string) => titles.get(taskId) ?? (refs.get(taskId)?.title || taskId);
  return ProjectMissionLogic.treeRows(tasks).map(({ task, depth }) => {
    const { taskId, title, status, assigneeId, assigneeType, queuePos = 0 } = task;
    const ask = status === 'in_progress' ? askOf(task, facts) : undefined;
    return {
      taskId,
      title,
      depth,
      cancelled: status === 'cancelled',
      assignee: assigneeId ? facts.names.personOf(assigneeId, assigneeType === 'agent') : undefined,
      mark: ask ? (ask.mine ? 'asksMe' : 'asks') : marks.get(status),
      status: ask?.text ?? ProjectMissionLogic.treeStatus(task, status === 'queued' ? queuePos : 0),
      concurrent: ProjectSwarmRule.concurrentOf(task),
      blockers: task.blockedBy.map(titleOf).join('、'),
      outcome: outcomeOf(task),
      queueReason: ProjectSwarmRule.queueReasonOf(task),
    };
  });
}

const marks: ReadonlyMap<string, MissionTaskMark> = new Map([
  ['in_progress', 'running'],
  ['queued', 'queued'],
  ['done', 'done'],
]);

/** Of all tasks, also those that are not loaded. */
export function taskCountOf({ counts, tasks }: MissionDetail): number {
  return counts ? ProjectMissionLogic.stats(counts).total : tasks.length;
}

export function moreTasksText(detail: MissionDetail): string {
  const more = LaneLimits.moreOf('open', taskCountOf(detail), detail.tasks.length);
  return `展开更多 ${more} 个`;
}

/** Whose answer a running task waits for. */
function askOf(
  task: ProjectTaskView,
  { detail, memberId, names }: MissionFacts,
): { readonly text: string; readonly mine: boolean } | undefined {
  const word = ProjectFlowText.inputWordOfTask(task, memberId);
  if (!word) return undefined;
  const name =
    word === 'askOther'
      ? names.knownNameOf(task.waitingTargetId)
      : names.personOf(detail.mission.coordinatorAgentId, true).name;
  const mine = word !== 'askOther' && word !== 'askCoordinator';
  return { text: ProjectFlowText.inputWord(word, name), mine };
}

function outcomeOf({
  status,
  summary,
  summaryPreview = summary,
  updatedAt,
}: ProjectTaskView): string | undefined {
  if (status === 'cancelled') return `${formatDateTime(updatedAt)} 取消`;
  return (status === 'done' && summaryPreview && stripMarkdown(summaryPreview)) || undefined;
}
