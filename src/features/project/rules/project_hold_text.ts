/*
 * Builds the Chinese phrases for a held task, from the warning that it will stop to the report of
 * its release. The waiting phrases share one core wording, so a changed word there reaches
 * banners, rows and notes alike. Release texts first look at `auto`, because then nobody released
 * anything and neither name nor time is told. Nothing is stored or read from a clock: spans and
 * `now` come from the caller, in milliseconds.
 */
import { duration } from '../../../data/people/background_work_text';
import type { ProjectTaskHoldRelease } from '../../../protocol/project_task_hold';
import * as ProjectFlowText from './project_flow_text';

/*
 * How it is told that a done task holds the next ones back until somebody releases it, read as
 * `ProjectHoldText.waitWord(name)`. A name that is not known is left out.
 */

const noRelease = '下游都取消了，不用放行';

/**
 * The default covers undefined, so callers pass an unknown name straight through and get `等放行`.
 */
export const waitWord = (name = '') => `等${name}放行`;
export const missionNote = (name?: string) => `${waitWord(name)}，放行后再估`;
export const markLine = (name?: string) => `做完先停，${name ?? ''}看过再放行`;
export const heldLine = (name: string | undefined, ms: number) =>
  `${waitWord(name)} · ${duration(ms)}`;
export const headHeldLine = (name: string | undefined, ms: number) =>
  `${waitWord(name)} · ${ProjectFlowText.waited(ms)}`;
export const headHeldMore = (count: number) => `另 ${count} 张`;
export const rowHeld = (name?: string) => `做完先停 · ${waitWord(name)}`;
export const bannerTitle = (name?: string) => `做完先停，${waitWord(name)}`;
export const depLine = (text: string, name?: string) => `${text} · ${waitWord(name)}`;
export const consequence = (name?: string) => `做完后下游先不开工，${waitWord(name)}`;
export const stopped = (ms: number) => `已停 ${duration(ms)}`;

export function releasedLine(release: ProjectTaskHoldRelease, name: string, now: number): string {
  if (release.auto) return noRelease;
  // A note of blanks only trims to an empty string and is dropped along with its colon.
  const note = release.note?.trim();
  const line = `${name} ${ProjectFlowText.clock(release.at, now)} ${releaseWord(release)}`;
  return note ? `${line}：${note}` : line;
}

function releasedBy(release: ProjectTaskHoldRelease, name: string): string {
  return release.auto ? noRelease : `${name}${releaseWord(release)}`;
}

export function releasedNote(release: ProjectTaskHoldRelease, name: string): string {
  if (release.auto) return noRelease;
  return `${releasedBy(release, name)} · 停了 ${duration(release.heldMs)}`;
}

/** What can begin now; by number unless all of it is known by title. */
export function releasedToast(
  taskIds: readonly string[],
  titleOf: (taskId: string) => string | undefined,
): string {
  if (taskIds.length === 0) return '已放行';
  // Unknown titles vanish through the empty array, so the lengths match only if every id has one.
  // With two ids and one title, the text says `2 张单`.
  const titles = taskIds.flatMap((id) => titleOf(id) ?? []);
  return titles.length === taskIds.length
    ? `已放行，${titles.join('、')} 可以开工`
    : `已放行，${taskIds.length} 张单可以开工`;
}

/**
 * Rework tasks change the verb phrase: with two of them it reads `补了 2 张返修单后放行`.
 */
function releaseWord({ reworkTaskIds }: ProjectTaskHoldRelease): string {
  return reworkTaskIds.length === 0 ? '放行' : `补了 ${reworkTaskIds.length} 张返修单后放行`;
}
