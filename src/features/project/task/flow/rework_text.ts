import type { ProjectTaskRework, ProjectTaskReworkOf } from '../../../../protocol/project_rework';

const mark = '返修：';

export function roundLabel({ title, round }: ProjectTaskRework): string {
  return `第 ${round} 轮：${title.startsWith(mark) ? title.slice(mark.length) : title}`;
}

/** How often a task was done over, or which time this one is. */
export function reworkNote(reworkOf: ProjectTaskReworkOf | undefined, rounds: number): string {
  if (!reworkOf) return `${rounds} 轮`;
  const { round, viaTitle } = reworkOf;
  return viaTitle ? `第 ${round} 轮 · 经「${viaTitle}」查出` : `第 ${round} 轮`;
}
