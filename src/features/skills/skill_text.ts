import * as FailText from '../../core/fail_text';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { formatDateTime } from '../../core/time_stamp_util';
import type { SkillItemView, SkillUsageSummaryView } from '../../protocol/skill';

/** What went wrong between the server and the machine on which the agents live. */
const hostFailures: Readonly<Record<string, string>> = {
  AGENT_OFFLINE: 'Agent 服务未连接，无法完成操作',
  CAPABILITY_UNSUPPORTED: '当前 Agent 宿主不支持技能管理',
  RELAY_TIMEOUT: 'Agent 服务响应超时，结果未知，请刷新后确认',
};

/** The same folder can be there for all agents and for one of them, in use and in the archive. */
export function keyOf({ level, agentId = '', dirName, archived }: SkillItemView): string {
  return [level, agentId, dirName, archived ? 1 : 0].join('\u0001');
}

const skillLevels: Readonly<Record<string, string>> = {
  agent: '私有',
  machine: '共享',
  builtin: '内置',
  org: '组织',
};

export function levelOf(level: string): string {
  return skillLevels[level] ?? level;
}

/** Whom the skill is for. */
export function levelText({ level, agentId, agentName }: SkillItemView): string {
  return level === 'agent' ? `${levelOf(level)} · ${agentName ?? agentId ?? ''}` : levelOf(level);
}

/** How often agents have read it; empty when there is nothing to say. */
export function usedLine(usage: SkillUsageSummaryView | undefined, archived: boolean): string {
  if (usage && usage.readCount > 0) {
    return `已使用 ${usage.readCount} 次 · 最近 ${formatDateTime(usage.lastReadAtMs)}`;
  }
  return archived ? '' : '尚未被 Agent 使用';
}

export function errText(error: unknown): string {
  return hostFailure(error) ?? FailText.reason(error);
}

export function installFailText(error: unknown): string {
  return hostFailure(error) ?? FailText.headed(error, '技能没有安装');
}

function hostFailure(error: unknown): string | undefined {
  const code = error instanceof KelvoApiError ? error.code : undefined;
  return code === undefined ? undefined : hostFailures[code];
}
