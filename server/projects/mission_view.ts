/*
 * Computes what is shown of a mission from its tasks at the moment of asking, so none of these
 * figures is stored. The view adds up worked time and compares it with the time since the mission
 * began, the wrap-up tells how long a finished mission has waited for its summary, and the
 * estimate looks ahead at open tasks. Nothing here changes the mission or its tasks.
 */
import type { World } from '../world/world';
import type { Mission, Task } from './records';
import { countsOf, isOpen, isPendingWrapup, tasksOfMission, workedMs } from './task_rules';
import { usageFor } from './task_view';

const TYPICAL_TASK_MS = 25 * 60_000;

export function missionView(world: World, mission: Mission) {
  const tasks = tasksOfMission(world, mission.missionId);
  const now = Date.now();
  const worked = tasks.reduce((total, task) => total + workedMs(task, now), 0);
  // An ended mission stops at completedAt, so its wall time no longer grows between two views.
  const wallMs = (mission.completedAt ?? now) - mission.createdAt;
  const isWorkedOn = tasks.some((task) => task.workingSince !== undefined);
  const artifacts = tasks.flatMap((task) => task.artifacts);
  // Tasks worked on side by side can add up to more than the wall time, so the ledger caps them.
  // With 60 minutes on the wall, 90 worked give 60 working and 0 handoff; 40 worked give 40 and
  // 20.
  return {
    ...mission,
    initiatorType: 'user',
    taskCounts: countsOf(tasks),
    stats: {
      wallMs,
      taskWorkMs: worked,
      peakPerAssignee: 1,
      taskCount: tasks.length,
      usage: usageFor(worked),
      usageTaskCount: tasks.filter((task) => task.startedAt !== undefined).length,
    },
    wrapup: wrapupOf(world, mission),
    timeLedger: {
      rows: { working: Math.min(worked, wallMs), handoff: Math.max(0, wallMs - worked) },
      totalMs: wallMs,
      at: now,
      live: mission.status === 'active' ? (isWorkedOn ? 'working' : 'handoff') : undefined,
    },
    reworkRounds: tasks.filter((task) => task.reworkOf).length,
    reworkTasks: tasks
      .filter((task) => task.reworkOf)
      .map(({ taskId, title, status, assigneeId, reworkOf }) => ({
        taskId,
        title,
        status,
        assigneeId,
        reworkOf,
        round: 1,
      })),
    artifacts:
      artifacts.length > 0
        ? { source: 'tasks', items: artifacts, total: artifacts.length }
        : undefined,
  };
}

export function wrapupOf(world: World, mission: Mission) {
  if (!isPendingWrapup(world, mission)) return undefined;
  const lastEnd = Math.max(
    ...tasksOfMission(world, mission.missionId).map((task) => task.updatedAt),
  );
  // A nudge without byId came from the service, not from a person.
  const autoNudges = mission.nudges.filter((nudge) => !nudge.byId).length;
  return { pendingSince: lastEnd, autoNudges, nudges: mission.nudges };
}

/** When a mission is likely to end, from how long tasks usually take. */
export function etaOf(world: World, mission: Mission) {
  const open = tasksOfMission(world, mission.missionId).filter(isOpen);
  if (mission.status !== 'active' || open.length === 0) return undefined;
  // Tasks without an assignee count together as one, so the divisor is at least 1. Six open tasks
  // among two assignees give 3 × 25 = 75 minutes, and 150 at the latest.
  const assignees = new Set(open.map((task) => task.assigneeId)).size;
  const likelyMs = Math.round((open.length / assignees) * TYPICAL_TASK_MS);
  // Looks through all tasks again, because a held one is already done and so missing from the open
  // ones.
  const held = tasksOfMission(world, mission.missionId).filter(
    (task: Task) => task.heldSince !== undefined,
  );
  const now = Date.now();
  return {
    likelyAt: now + likelyMs,
    latestAt: now + likelyMs * 2,
    remaining: { likelyMs, latestMs: likelyMs * 2 },
    blocked:
      held.length > 0
        ? [{ reason: 'waitingRelease', taskIds: held.map((task) => task.taskId) }]
        : [],
    computedAt: now,
  };
}
