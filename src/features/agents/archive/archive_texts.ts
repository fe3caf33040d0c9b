import { formatDateTime } from '../../../core/time_stamp_util';
import type { AgentCronJobView, EffectiveSkill } from '../../../protocol/agent_admin';
import { levelOf } from '../../skills/skill_text';

const longestJobName = 40;

export function deleteTitle(name: string): string {
  return `删除 Agent「${name}」？`;
}

export function cronCancelTitle(job: string): string {
  const name = job.length > longestJobName ? `${job.slice(0, longestJobName)}…` : job;
  return `取消定时任务「${name}」？`;
}

/** `more`: there are others that are not loaded yet. */
export function itemsCount(count: number, { more = false } = {}): string {
  return `${count}${more ? '+' : ''} 项`;
}

/** Tells that the skill hides others of its name; undefined when it hides none. */
export function shadowNote({ skill, shadowedLevels }: EffectiveSkill): string | undefined {
  if (shadowedLevels.length === 0) return undefined;
  return `另有同名${shadowedLevels.map(levelOf).join('、')}版被${levelOf(skill.level)}版遮蔽`;
}

/** What stands under a job, without its schedule when it repeats: when it runs once, and where it reports. */
export function cronPlace({
  kind,
  runAtMs,
  nextRunAtMs,
  channelName = '',
}: AgentCronJobView): string {
  const place = channelName.trim() || '未知会话';
  if (kind === 'recurring') return place;
  const when = runAtMs !== undefined && nextRunAtMs === undefined && formatDateTime(runAtMs);
  return ['一次性', when, place].filter(Boolean).join(' · ');
}
