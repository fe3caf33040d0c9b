import { duration } from '../../../../data/people/background_work_text';
import type { MissionRunStats } from '../../../../protocol/mission';
import type { ProjectTimeLedger } from '../../../../protocol/project_task_clock';

/** A phase of the work, and what it is called. */
export interface TimeRow {
  readonly key: string;
  readonly name: string;
}

const always = [
  ['queued', '排队'],
  ['working', '在干活'],
  ['input', '等人回答'],
] as const;
const ifMeasured = [
  ['resource', '等资源'],
  ['wait', '等别的单'],
  ['offline', '电脑离线'],
  ['release', '等放行'],
] as const;

/** The phases of a task that are told of. */
export function taskRows(
  { rows, live }: ProjectTimeLedger,
  coordinatorName: string | undefined,
  { inMission }: { inMission: boolean },
): readonly TimeRow[] {
  const coordinator = ['coordinator', `等${coordinatorName || '协调者'}`] as const;
  const waitsForIt = live === 'coordinator' || (rows.get('coordinator') ?? 0) > 0;
  const shown = [
    ...always,
    ...(inMission || waitsForIt ? [coordinator] : []),
    ['alert', '卡住'] as const,
    ...ifMeasured.filter(([key]) => rows.has(key)),
  ];
  return shown.map(([key, name]) => ({ key, name }));
}

/** Under the times of a mission: how much was done at once and over again. */
export function missionFoot(
  stats: MissionRunStats | undefined,
  reworkRounds = 0,
): string | undefined {
  const parts = [
    stats && `各单合计 ${duration(stats.taskWorkMs)}`,
    stats && `同一位同事最多同时 ${stats.peakPerAssignee} 张`,
    reworkRounds > 0 && `返工 ${reworkRounds} 轮`,
  ].filter(Boolean);
  return parts.join(' · ') || undefined;
}

export const valueText = (ms: number) => (ms > 0 ? duration(ms) : '没有');
export const totalText = (ms: number, isLive: boolean) =>
  `${isLive ? '到现在' : '共'} ${duration(ms)}`;

/** Of the bar's room; what there is can be seen. */
export function shareOf(ms: number, totalMs: number): number {
  if (ms < 1 || totalMs < 1) return 0;
  return Math.min(1, Math.max(0.02, ms / totalMs));
}
