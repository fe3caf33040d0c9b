/*
 * Derives from the lane state what a lane says and who runs in it, for missions and for the tasks
 * outside any. Nothing is stored or changed here. Both kinds of runners go through runnerOf: those
 * of a mission start from the active entries in its head, the others from the loaded rows of a
 * lane.
 */
import type {
  ProjectLaneState,
  ProjectMissionLane,
} from '../../../../data/projects/lanes/lane_state';
import { waitingCoordinator } from '../../../../protocol/project_task';
import type { ProjectTaskCounts } from '../../../../protocol/project_task_counts';
import type { ProjectMissionSayFacts, ProjectSaySegment } from '../../rules/project_mission_say';
import { knownNameOf, type LaneEnv } from './lane_env';
import { type ProjectRunnerLine, runnerOf } from './runner_line';

/** What the line under a mission's name is made from. */
export function sayFactsOf(
  { head, lanes }: ProjectMissionLane,
  { state, names, myId }: LaneEnv,
): ProjectMissionSayFacts {
  const { personOf } = names;
  const { missionId, coordinatorAgentId, counts, active, eta, held } = head;
  // A task that waits for its coordinator does not count as asking this member, even though it is
  // among the rows of needsMe.
  const asksMe = (state.needsMe?.rows ?? []).some(
    (task) => task.missionId === missionId && task.waitingInput && !waitingCoordinator(task),
  );
  // The last match in the order of lanes and rows, not the latest in time. Only loaded rows are
  // searched, so the count may say that someone is asked while no name can be told.
  const asked = lanes
    .flatMap(({ rows }) => rows)
    .findLast((task) => task.waitingInput && task.waitingTargetId && task.waitingTargetId !== myId);
  // Holds the id of who is asked, or something falsy. If the mission asks this member as well,
  // that goes first and nobody else is named.
  const asksOther = !asksMe && counts.waitingInput > 0 && asked?.waitingTargetId;
  return {
    head,
    eta,
    myId,
    coordinatorName: coordinatorAgentId && personOf(coordinatorAgentId).name,
    releaserName: knownNameOf(names, held[0]?.releaserId),
    asksMe,
    askedName: asksOther ? personOf(asksOther).name : undefined,
    hostNamed: state.stalledHosts.some(
      ({ deviceName, agentIds }) =>
        deviceName && active.some(({ assigneeId }) => assigneeId && agentIds.includes(assigneeId)),
    ),
  };
}

/** Since when a mission waits, if its line tells that. */
export function waitingSince({ head: { wrapup, held } }: ProjectMissionLane): number | undefined {
  // A wrap-up takes precedence: its own time is used and holds are not looked at. Otherwise the
  // first held task counts, and without one the result is undefined.
  return wrapup ? wrapup.pendingSince : held[0]?.since;
}

/**
 * Goes by the head, so a runner is listed even when its task is not loaded; runnerOf then gets no
 * task.
 */
export function runnersOf(
  { head, lanes }: ProjectMissionLane,
  { state, names: { personOf }, myId }: LaneEnv,
): readonly ProjectRunnerLine[] {
  const rows = [...lanes.flatMap((lane) => lane.rows), ...(state.needsMe?.rows ?? [])];
  // Later entries replace earlier ones with the same id, so for a task in both places the row from
  // needsMe wins.
  const tasks = new Map(rows.map((task) => [task.taskId, task]));
  const { coordinatorAgentId } = head;
  return head.active.map((active) =>
    runnerOf(active, {
      task: tasks.get(active.taskId),
      myId,
      coordinatorName: coordinatorAgentId && personOf(coordinatorAgentId).name,
      stalledHosts: state.stalledHosts,
      personOf,
    }),
  );
}

export function otherRunnersOf(
  running: ProjectLaneState['lanes'][number] | undefined,
  { state, names: { personOf }, myId, hidden }: LaneEnv,
): readonly ProjectRunnerLine[] {
  const { stalledHosts } = state;
  return (running?.rows ?? [])
    .filter(({ taskId }) => !hidden.has(taskId))
    .map((task) => {
      // The task serves both as the active entry and as the loaded task. There is no coordinator
      // outside a mission, so the note kind and the name stay blank.
      const active = { ...task, coordinatorNoteKind: undefined };
      return runnerOf(active, { task, myId, coordinatorName: '', stalledHosts, personOf });
    });
}

/** How the tasks outside any mission are getting on; whoever works on one is named besides. */
export function otherSay(counts: ProjectTaskCounts): readonly ProjectSaySegment[] {
  const { todo, queued, done, cancelled } = counts;
  return Object.entries({ 待办: todo, 排队: queued, 已完成: done, 已取消: cancelled })
    .filter(([, count]) => count > 0)
    .map(([word, count]) => ({ text: `${word} ${count}`, tone: 'plain' as const }));
}
