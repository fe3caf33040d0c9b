/*
 * Words a project's day and the handing over of a task, from counts, durations and names that the
 * caller passes in. `rows` gives label and value pairs; `segments` flattens them for a single line
 * and slips in who answered for the member. The restart and load lines share one queue arithmetic:
 * a newcomer's place is the number queued plus one.
 */
import { duration } from '../../../data/people/background_work_text';
import type { ProjectTodayView } from '../../../protocol/project';
import * as ProjectFlowText from './project_flow_text';

/*
 * A project's day, the answers that coordinators gave in the member's place, and what it means to give a task to
 * somebody else, read as `ProjectTodayText.segments(today, nameOf)`.
 */

type NameOf = (memberId: string) => string | undefined;

/** What somebody has on hand. */
export interface AssigneeLoad {
  readonly inProgress: number;
  readonly queued: number;
}

function askedMe({ askedMeCount, askedMeMs }: ProjectTodayView): string {
  return askedMeCount === 0 ? '0 次' : `${askedMeCount} 次共 ${duration(askedMeMs)}`;
}

/**
 * One or two names are written out; from three on, the first stands for all, as in `A等 3 位`. An id
 * without a name counts as 同事, and so does an empty list.
 */
function answeredBy(ids: readonly string[], nameOf: NameOf): string {
  const names = ids.map((id) => nameOf(id) || '同事');
  if (names.length === 0) return '同事';
  return names.length < 3 ? names.join('、') : `${names[0]}等 ${names.length} 位`;
}

export function answeredHead(today: ProjectTodayView, nameOf: NameOf): string {
  const { coordinatorIds, coordAnsweredCount } = today;
  return `${answeredBy(coordinatorIds, nameOf)}替你答了 ${coordAnsweredCount} 个`;
}

/** For the bar that tells the day in one line. */
export function segments(today: ProjectTodayView, nameOf: NameOf): readonly string[] {
  // Relies on the order in `rows`: its first two entries are always present, so the answers come
  // third, before rework and the optional rows.
  const [done, asked, ...others] = rows(today).map(([label, value]) => `${label} ${value}`);
  const answered = today.coordAnsweredCount > 0 ? answeredHead(today, nameOf) : undefined;
  return [done, asked, answered, ...others].filter((text) => text !== undefined);
}

export function rows(
  today: ProjectTodayView,
): readonly (readonly [label: string, value: string])[] {
  const { doneCount, reworkCount, overLimitCount, offlineMs } = today;
  const all: [string, string][] = [
    ['做完', `${doneCount} 张`],
    ['等了你', askedMe(today)],
    ['返工', `${reworkCount} 张`],
  ];
  // Optional rows go after the three fixed ones, which keeps the positions that `segments` takes
  // apart.
  if (overLimitCount > 0) all.push(['超上限', `${overLimitCount} 张`]);
  if (offlineMs > 0) all.push(['电脑离线', duration(offlineMs)]);
  return all;
}

export const answerLine = (name: string, answer: string) => `${name}：${answer}`;

export function answerMeta(
  { at, taskTitle }: { at: number; taskTitle: string },
  askerName: string | undefined,
  now: number,
): string {
  const asker = askerName ? `${askerName} 问` : undefined;
  // A missing asker or an empty title drops out together with its separator.
  return [ProjectFlowText.clock(at, now), asker, taskTitle].filter(Boolean).join(' · ');
}

export const missionAnswersHead = (coordinatorName: string) =>
  coordinatorName ? `${coordinatorName}答了的提问` : '这场答了的提问';

export const restartAsk = (name: string) => `换给${name}重做？`;
export const restartOk = (name: string) => `换给${name}`;
export const restartDone = (name: string, isAgent: boolean) =>
  `已换给${name}，${isAgent ? '从头做' : '回到待办'}`;

/** What happens when a running task begins again with somebody else. */
export function restartLines({
  currentName,
  newName,
  isAgent,
  limit,
  load,
}: {
  currentName: string;
  newName: string;
  isAgent: boolean;
  /** The task's limit in words, if it has one. */
  limit?: string;
  load?: AssigneeLoad;
}): readonly string[] {
  const lines = [
    isAgent ? `还是这一张单，${newName}从头做` : `还是这一张单，回到待办挂在${newName}名下`,
    `${currentName}手上的执行立刻停掉，做到一半的不保留`,
    '依赖和下游不动',
  ];
  if (limit) lines.push(`上限 ${limit}重新计`);
  // Only an agent has a queue line, and only if it has something on hand; `queueLine` counts on
  // that.
  if (isAgent && load && load.inProgress + load.queued > 0) lines.push(queueLine(newName, load));
  return lines;
}

/** How soon somebody could begin with a task. */
export function loadLine({ inProgress, queued }: AssigneeLoad): string {
  if (inProgress + queued === 0) return '换过去马上开工';
  const running = inProgress > 0 ? `在做 ${inProgress}` : undefined;
  const waiting = queued > 0 ? `排队 ${queued}` : undefined;
  // With 1 in progress and 2 queued this reads `在做 1 · 排队 2 · 换过去排第 3 位`: running tasks are told
  // but do not count towards the place.
  return [running, waiting, `换过去排第 ${queued + 1} 位`].filter(Boolean).join(' · ');
}

function queueLine(name: string, { inProgress, queued }: AssigneeLoad): string {
  if (queued > 0) {
    return `${name}手上有 ${inProgress} 张在做、${queued} 张排队，这张排第 ${queued + 1} 位`;
  }
  // Nothing is queued here and the caller has ruled out an empty load, so anything but 1 means two
  // or more.
  return inProgress === 1
    ? `${name}手上有一张在做，这张排在它后面`
    : `${name}手上有 ${inProgress} 张在做，这张排在它们后面`;
}
