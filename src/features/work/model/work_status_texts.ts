/*
 * Turns failure codes into sentences for the member; listing and stopping share one table but end
 * in different fallbacks.
 */
import type { SessionCmdOutcome } from '../../../data/link/session_governor';

const timedOut = '宿主超时未回执，执行结果未知';

const refusals: ReadonlyMap<string, string> = new Map([
  ['AGENT_OFFLINE', 'Agent 已离线（宿主机器下班了）'],
  ['CAPABILITY_UNSUPPORTED', '该 Agent 的宿主不支持工作会话观测'],
  ['RELAY_TIMEOUT', timedOut],
]);

/** Why the agent's sessions could not be listed, or watched any longer. */
export function errorText({ code = '', error }: { code?: string; error?: string }): string {
  // A code outside the table gives way to the error text, then to the code itself; `||` also
  // passes over an empty error, which `??` would return.
  return refusals.get(code) ?? (error || code || '未知错误');
}

export function stopFailText(outcome: Exclude<SessionCmdOutcome, { kind: 'done' }>): string {
  if (outcome.kind === 'notSent') return '连接未就绪，停止指令未发出';
  return `停止没有完成：${outcome.kind === 'timedOut' ? timedOut : stopRefusal(outcome.code)}`;
}

function stopRefusal(code = ''): string {
  return code === 'AGENT_DEACTIVATED' ? '该 Agent 已注销' : (refusals.get(code) ?? '请稍后重试');
}
