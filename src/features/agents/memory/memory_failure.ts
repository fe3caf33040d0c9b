import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';

export type AgentMemoryTab = 'memory' | 'diary';

interface MemoryFailure {
  readonly icon: KelvoLineIconKind;
  readonly title: string;
  readonly detail?: string;
  /** For the end of a list that is there in part. */
  readonly line: string;
  /** It is how things stand, not that something went wrong. */
  readonly neutral?: boolean;
  /** To ask again would change nothing. */
  readonly final?: boolean;
}

const failures: Readonly<Record<string, MemoryFailure>> = {
  AGENT_OFFLINE: {
    icon: 'cloudOff',
    title: '该 Agent 已离线',
    detail: '宿主机器下班了，暂时查不到。等它上线后再试。',
    line: '该 Agent 已离线（宿主机器下班了），暂时查不到',
    neutral: true,
  },
  RELAY_TIMEOUT: {
    icon: 'clock',
    title: '宿主响应超时',
    detail: '请稍后重试。',
    line: '宿主响应超时，请稍后重试',
  },
  CAPABILITY_UNSUPPORTED: {
    icon: 'ban',
    title: '暂不支持记忆治理',
    detail: '该 Agent 的宿主暂不支持记忆治理。',
    line: '该 Agent 的宿主暂不支持记忆治理',
    neutral: true,
    final: true,
  },
  AGENT_DEACTIVATED: {
    icon: 'ban',
    title: '该 Agent 已注销',
    line: '该 Agent 已注销',
    neutral: true,
    final: true,
  },
  MEMORY_CMD_INVALID: {
    icon: 'alert',
    title: '请求参数异常',
    detail: '请稍后重试。',
    line: '请求参数异常，请稍后重试',
  },
  NOT_READY: {
    icon: 'cloudOff',
    title: '连接未就绪',
    detail: '正在重新连接，请稍后重试。',
    line: '连接未就绪，请稍后重试',
  },
};

const otherFailure: MemoryFailure = {
  icon: 'alert',
  title: '查询没有完成',
  detail: '请稍后重试。',
  line: '查询没有完成，请稍后重试',
};

/** What to tell about a failure; `known`: its code has words of its own. */
export function memoryFailureOf(
  code: string,
  tab: AgentMemoryTab,
): MemoryFailure & { readonly known: boolean } {
  if (code === 'FORBIDDEN') {
    const title = `无权查看该 Agent 的${tab === 'memory' ? '记忆' : '治理记录'}`;
    return { icon: 'lock', title, line: title, final: true, known: true };
  }
  const failure = failures[code];
  return { ...(failure ?? otherFailure), known: failure !== undefined };
}
