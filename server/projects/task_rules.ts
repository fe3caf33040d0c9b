import type { WorkSession } from '../world/presence';
import type { World } from '../world/world';
import type { Mission, Project, Task, TaskStatus } from './records';

export const tasksOf = (world: World, projectId: string): Task[] =>
  [...world.tasks.values()].filter((task) => task.projectId === projectId);

export const tasksOfMission = (world: World, missionId: string): Task[] =>
  [...world.tasks.values()].filter((task) => task.missionId === missionId);

export const missionsOf = (world: World, projectId: string): Mission[] =>
  [...world.missions.values()].filter((mission) => mission.projectId === projectId);

export const missionOf = (world: World, task: Task): Mission | undefined =>
  world.missions.get(task.missionId ?? '');

/** Who lets the tasks after a held one begin. */
export const releaserOf = (world: World, task: Task): string =>
  missionOf(world, task)?.coordinatorAgentId ?? task.creatorId;

/** The coordinator has the question, and not a person yet. */
export const isWithCoordinator = ({ question }: Task): boolean =>
  question !== undefined && question.targetId === question.coordinatorId;

export const isOpen = (task: Task) => ['todo', 'queued', 'in_progress'].includes(task.status);

/** When its time stopped running. */
export const endedAt = (task: Task): number | undefined =>
  isOpen(task) ? undefined : (task.doneAt ?? task.updatedAt);

/** What a task still waits for: unfinished tasks, and finished ones that are held back. */
export const blockersOf = (world: World, task: Task): Task[] =>
  task.blockedBy
    .flatMap((id) => world.tasks.get(id) ?? [])
    .filter((blocker) => isOpen(blocker) || blocker.heldSince !== undefined);

export const workedMs = (task: Task, now: number) =>
  task.workedMs + (task.workingSince === undefined ? 0 : now - task.workingSince);

export function limitLevel(task: Task, now: number): 0 | 1 | 2 {
  if (!task.limitMinutes || !isOpen(task)) return 0;
  const share = workedMs(task, now) / (task.limitMinutes * 60_000);
  return share > 1.5 ? 2 : share > 1 ? 1 : 0;
}

export const needs = (memberId: string, task: Task) =>
  task.status === 'in_progress' &&
  (task.question?.targetId === memberId || task.execAlert !== undefined);

export function countsOf(tasks: readonly Task[]) {
  const now = Date.now();
  const withStatus = (status: TaskStatus) => tasks.filter((task) => task.status === status).length;
  return {
    todo: withStatus('todo'),
    queued: withStatus('queued'),
    inProgress: withStatus('in_progress'),
    done: withStatus('done'),
    cancelled: withStatus('cancelled'),
    alert: tasks.filter((task) => task.status === 'in_progress' && task.execAlert).length,
    waitingInput: tasks.filter((task) => task.question && !isWithCoordinator(task)).length,
    overLimit: tasks.filter((task) => limitLevel(task, now) > 0).length,
    waitingCoordinator: tasks.filter(isWithCoordinator).length,
    held: tasks.filter((task) => task.heldSince !== undefined).length,
  };
}

/** A mission whose tasks are all over waits to be wrapped up by its coordinator. */
export function isPendingWrapup(world: World, mission: Mission): boolean {
  const tasks = tasksOfMission(world, mission.missionId);
  return mission.status === 'active' && tasks.length > 0 && !tasks.some(isOpen);
}

export function missionCountsOf(world: World, projectId: string) {
  const missions = missionsOf(world, projectId);
  const withStatus = (status: Mission['status']) =>
    missions.filter((mission) => mission.status === status).length;
  return {
    active: withStatus('active'),
    completed: withStatus('completed'),
    cancelled: withStatus('cancelled'),
    pendingWrapup: missions.filter((mission) => isPendingWrapup(world, mission)).length,
  };
}

/** An agent's work on a task, in the form of a session of its own. */
export function taskSession(task: Task): WorkSession | undefined {
  const { projectId, taskId, assigneeId, status, workingSince, currentStep, updatedAt } = task;
  if (status !== 'in_progress' || !assigneeId) return undefined;
  return {
    agentId: assigneeId,
    channelId: `project:${projectId}:${taskId}`,
    projectId,
    state: workingSince === undefined ? 'standby' : 'executing',
    currentAction: currentStep?.text,
    lastActiveTs: currentStep?.at ?? updatedAt,
    // The running one is not over.
    turnCount: workingSince === undefined ? 1 : 0,
  };
}

export const governs = (project: Project, memberId: string) =>
  project.members.get(memberId)?.role === 'owner';
