import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskEventView } from '../../../protocol/project_task_event';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import type { ProjectPerson } from '../people/project_people';
import * as ProjectFlowText from '../rules/project_flow_text';
import * as ProjectHoldText from '../rules/project_hold_text';
import * as ProjectResourceRule from '../rules/project_resource_rule';
import * as ProjectWaitRule from '../rules/project_wait_rule';
import * as TaskActRule from './act/task_act_rule';
import { askOf, askTitle } from './project_task_ask';
import * as TaskStatusLook from './task_status_look';
import type { TaskPeople } from './use_task_people';

/*
 * What the sections of a task's page show; undefined for those that are not there.
 */

export interface TaskFacts {
  readonly task: ProjectTaskView;
  readonly events: readonly ProjectTaskEventView[];
  /** The signed-in member. */
  readonly memberId: string;
  readonly people: TaskPeople;
}

export interface TaskStrip {
  readonly status: string;
  readonly isAgent: boolean;
  readonly assignee: ProjectPerson | undefined;
  readonly reassignKind: TaskActRule.ProjectReassignKind | undefined;
  readonly concurrent: number;
  readonly queuePos: number | undefined;
  readonly queueReason: string | undefined;
  /** The task has stopped to ask something; `mine`: the member. */
  readonly ask: { readonly title: string; readonly mine: boolean } | undefined;
  readonly cancelledAt: number | undefined;
  /** Whose release it waits for. */
  readonly holdNote: string | undefined;
  readonly spent: { readonly totalMs: number; readonly humanWaitMs: number } | undefined;
}

export function stripOf({ task, events, memberId, people }: TaskFacts): TaskStrip {
  const { status, assigneeId, hold, totalMs, humanWaitMs = 0 } = task;
  const ask = askOf(task, events, memberId);
  const isMine = !ask || ['askYou', 'forwarded', 'missed'].includes(ask.word);
  const { releaseWait } = hold;
  return {
    status,
    isAgent: task.assigneeType === 'agent',
    assignee: assigneeId ? people.personOf(assigneeId) : undefined,
    reassignKind: TaskActRule.reassignKindOf(task),
    concurrent: ProjectSwarmRule.concurrentOf(task),
    queuePos: status === 'queued' ? task.queuePos : undefined,
    queueReason: ProjectSwarmRule.queueReasonOf(task),
    ask:
      status === 'in_progress' && task.waitingInput
        ? { title: ask ? askTitle(ask, task, people.nameOf) : '等你回答', mine: isMine }
        : undefined,
    cancelledAt: status === 'cancelled' ? task.updatedAt : undefined,
    holdNote:
      status === 'todo' && releaseWait
        ? ProjectHoldText.waitWord(people.knownNameOf(releaseWait.releaserId))
        : undefined,
    spent: status === 'done' && totalMs !== undefined ? { totalMs, humanWaitMs } : undefined,
  };
}

interface TaskLink {
  readonly taskId: string;
  readonly title: string;
  readonly status: string;
}

export interface TaskWaits {
  readonly items: readonly TaskLink[];
  readonly canStop: boolean;
}

export function waitsOf(task: ProjectTaskView): TaskWaits | undefined {
  const items = ProjectWaitRule.waitingOf(task);
  return items.length > 0 ? { items, canStop: TaskActRule.stopWaitingShown(task) } : undefined;
}

export interface TaskResource {
  readonly name: string;
  /** Who has what the task waits for; nothing while that is being handed out. */
  readonly holder?: Pick<TaskLink, 'taskId' | 'title'>;
}

export interface TaskResources {
  /** Else the task waits for them. */
  readonly held: boolean;
  readonly items: readonly TaskResource[];
  readonly since: number | undefined;
  readonly canAct: boolean;
}

export function resourcesOf(task: ProjectTaskView): TaskResources | undefined {
  const waiting = ProjectResourceRule.waitingOf(task);
  if (waiting.length > 0) {
    return {
      held: false,
      items: waiting.map(({ name, heldBy: holder }) => ({ name, holder })),
      since: task.waitingResourcesSince,
      canAct: TaskActRule.stopWaitingShown(task),
    };
  }
  const held = ProjectResourceRule.heldOf(task);
  if (held.length === 0) return undefined;
  return {
    held: true,
    items: held.map((name) => ({ name })),
    since: task.heldResourcesSince,
    canAct: TaskActRule.releaseShown(task),
  };
}

export interface TaskDep extends TaskLink {
  /** Nothing is known of its state. */
  readonly isBare: boolean;
  /** The server has shown that the member may see it, or has not said. */
  readonly canOpen: boolean;
  readonly value: string | undefined;
}

/** The tasks that had to be done before. */
export function depsOf(task: ProjectTaskView, people: TaskPeople): readonly TaskDep[] | undefined {
  const { blockedBy, deps, depsMore, hold } = task;
  if (blockedBy.length === 0) return undefined;
  const known = new Map(deps?.map((dep) => [dep.taskId, dep]));
  const releaseWait = task.status === 'todo' ? hold.releaseWait : undefined;
  return blockedBy.map((taskId) => {
    const dep = known.get(taskId);
    const { title = taskId, status = 'todo' } = dep ?? {};
    const label = TaskStatusLook.text(status);
    const waits = releaseWait?.taskId === taskId;
    const releaser = waits ? people.knownNameOf(releaseWait.releaserId) : undefined;
    const isBare = deps === undefined;
    return {
      taskId,
      title,
      status,
      isBare,
      canOpen: isBare || dep !== undefined || depsMore > 0,
      value: isBare ? undefined : waits ? ProjectHoldText.depLine(label, releaser) : label,
    };
  });
}

/** Who can release the task once it is done: `name` is undefined when that cannot be told. */
export function releaserNameOf({ task, memberId, people }: TaskFacts): string | undefined {
  const { hold, missionId, creatorId, coordinatorId } = task;
  if (hold.held?.releaserId) return people.knownNameOf(hold.held.releaserId);
  if (missionId !== undefined) return people.knownNameOf(coordinatorId);
  return creatorId === memberId ? '你' : people.knownNameOf(creatorId);
}

/** Beside the task's text. */
export function editedLineOf(
  { contentRev, contentEditedAt }: ProjectTaskView,
  now: number,
): string | undefined {
  if (contentRev < 1 || contentEditedAt === undefined) return undefined;
  return ProjectFlowText.contentEdited(contentRev, contentEditedAt, now);
}

export function canEdit({ canEditContent, status }: ProjectTaskView): boolean {
  return canEditContent && (status === 'todo' || status === 'queued');
}

/** A task that is over and has something to show for it tells that before how it got there. */
export function tellsSpentFirst({ status, timeLedger, artifacts }: ProjectTaskView): boolean {
  return status === 'done' && (timeLedger !== undefined || artifacts !== undefined);
}
