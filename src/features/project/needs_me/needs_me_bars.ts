import { duration } from '../../../data/people/background_work_text';
import { everyLane, type ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { MissionWrapupInfo } from '../../../protocol/mission';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskClock } from '../../../protocol/project_task_clock';

/*
 * What keeps a project from getting on and may need the member, as bars above its tasks; read as
 * `NeedsMeBars.hostsOf(state)`.
 */

/** A computer that went offline while agents worked on it. */
export interface ProjectBarHost {
  readonly kind: 'host';
  readonly key: string;
  readonly since: number;
  readonly deviceName: string | undefined;
  /** Whose tasks have stopped. */
  readonly assigneeIds: readonly string[];
  readonly count: number;
}

/** A task that does not get going. */
export interface ProjectBarStuck {
  readonly kind: 'stuck';
  readonly key: string;
  readonly task: ProjectTaskView;
  readonly since: number;
}

/** So many of them that one bar stands for all. */
export interface ProjectBarManyStuck {
  readonly kind: 'many';
  readonly key: string;
  readonly count: number;
  readonly assigneeIds: readonly (string | undefined)[];
  readonly since: number;
}

/** A mission that waits for its coordinator's last word. */
export interface ProjectBarWrap {
  readonly kind: 'wrap';
  readonly key: string;
  readonly missionId: string;
  readonly name: string;
  readonly coordinatorId: string;
  readonly wrapup: MissionWrapupInfo;
}

export type ProjectBar = ProjectBarHost | ProjectBarStuck | ProjectBarManyStuck | ProjectBarWrap;

/** The most urgent first. */
export function barsOf(
  state: ProjectLaneState | undefined,
  needsMe: readonly ProjectTaskView[],
): readonly ProjectBar[] {
  return [...(state ? hostsOf(state) : []), ...stuckOf(needsMe), ...(state ? wrapsOf(state) : [])];
}

function hostsOf(state: ProjectLaneState): readonly ProjectBarHost[] {
  if (state.stalledHosts.length === 0) return [];
  const running = [...runningIn(state).values()];
  return state.stalledHosts.map(({ ref, since, agentIds, deviceName }) => {
    const stopped = running.flatMap(({ assigneeId, clock }) => {
      const isStopped = clock.hostOffline !== undefined || clock.pauseKind === 'offline';
      return assigneeId && isStopped && agentIds.includes(assigneeId) ? assigneeId : [];
    });
    return {
      kind: 'host',
      key: `host:${agentIds.length > 0 ? `${since}:${agentIds[0]}` : ref}`,
      since,
      deviceName,
      assigneeIds: [...new Set(stopped)],
      count: stopped.length,
    };
  });
}

interface RunningTask {
  readonly taskId: string;
  readonly assigneeId?: string;
  readonly clock: ProjectTaskClock;
}

/** Each task once; rows know more than the heads of missions. */
function runningIn(state: ProjectLaneState): ReadonlyMap<string, RunningTask> {
  const tasks: readonly RunningTask[] = [
    ...state.missionLanes.flatMap(({ head }) => head.active),
    ...everyLane(state)
      .flatMap(({ rows }) => rows)
      .filter(({ status }) => status === 'in_progress'),
  ];
  return new Map(tasks.map((task) => [task.taskId, task]));
}

function stuckOf(needsMe: readonly ProjectTaskView[]) {
  const stuck = needsMe
    .filter(({ status, waitingInput }) => status === 'in_progress' && !waitingInput)
    .map((task) => ({
      kind: 'stuck' as const,
      key: `stuck:${task.taskId}`,
      task,
      since: task.execAlert?.ts ?? task.updatedAt,
    }))
    .sort((a, b) => a.since - b.since);
  const [oldest] = stuck;
  if (!oldest || stuck.length < 3) return stuck;
  const assigneeIds = [...new Set(stuck.map(({ task }) => task.assigneeId))];
  const { since } = oldest;
  return [{ kind: 'many' as const, key: 'stuck-many', count: stuck.length, assigneeIds, since }];
}

function wrapsOf(state: ProjectLaneState): readonly ProjectBarWrap[] {
  return state.missionLanes.flatMap(({ head }) => {
    const { missionId, name, coordinatorAgentId: coordinatorId, wrapup } = head;
    if (!wrapup) return [];
    return [
      { kind: 'wrap' as const, key: `wrap:${missionId}`, missionId, name, coordinatorId, wrapup },
    ];
  });
}

/** The bars with those that are leaving, each after the last that is no less urgent. */
export function withLeaving(
  bars: readonly ProjectBar[],
  leaving: readonly ProjectBar[],
): readonly ProjectBar[] {
  const all = [...bars];
  for (const bar of leaving) {
    all.splice(all.findLastIndex((one) => rankOf(one) <= rankOf(bar)) + 1, 0, bar);
  }
  return all;
}

function rankOf({ kind }: ProjectBar): number {
  return kind === 'host' ? 0 : kind === 'wrap' ? 2 : 1;
}

/** What the wrap-up looks like after a nudge, until the board has caught up with it. */
export function newerWrapup(
  known: MissionWrapupInfo,
  nudged: MissionWrapupInfo | undefined,
): MissionWrapupInfo {
  if (!nudged || nudged.pendingSince !== known.pendingSince) return known;
  const lastOf = ({ nudges }: MissionWrapupInfo) => nudges.at(-1)?.at ?? 0;
  return lastOf(nudged) > lastOf(known) ? nudged : known;
}

export function hostLine(deviceName: string | undefined, offlineMs: number): string {
  return `${deviceName ? `${deviceName} 离线` : '所在电脑离线'} · ${duration(offlineMs)}`;
}

export function hostNote(names: readonly string[], count: number): string {
  if (count < 1 || names.length === 0) return '上面没有在做的单';
  return `${names.join('、')}手上 ${count} 张停着，电脑回来接着做`;
}

export const stuckTail = (ms: number) => ` · ${duration(ms)}`;
export const stuckManyLine = (names: readonly string[], ms: number) =>
  `${names.join('、')} · 最久 ${duration(ms)}`;
