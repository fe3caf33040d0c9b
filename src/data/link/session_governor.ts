import { nowMs } from '../../core/time_stamp_util';
import { clientSessionCmdEnvelope } from '../../protocol/client_frames';
import { requestId } from '../../protocol/request_id';
import type { ClientSessionResultEnvelope } from '../../protocol/server_envelopes';
import type { SendFrame } from './kelvo_ws_client';

export type SessionCmdAction = 'stop' | 'reset';

export type SessionCmdOutcome =
  /** There was no connection, or the member signed out while waiting. */
  | { readonly kind: 'notSent' }
  /** No answer came: whether the command took effect is not known. */
  | { readonly kind: 'timedOut' }
  | { readonly kind: 'done' }
  | { readonly kind: 'refused'; readonly code?: string; readonly error?: string };

interface PendingCmd {
  readonly finish: (outcome: SessionCmdOutcome) => void;
  readonly timer: ReturnType<typeof setTimeout>;
}

const answerTimeout = 20_000;

/** Stops an agent's work in a conversation, or makes it begin the conversation anew. */
export class SessionGovernor {
  /** Set once there is a link. */
  sendFrame: SendFrame = () => false;

  readonly #scopeOf: (channelId: string) => string | undefined;
  readonly #pending = new Map<string, PendingCmd>();

  /** `scopeOf` gives the session scope of a channel that has one. */
  constructor(scopeOf: (channelId: string) => string | undefined) {
    this.#scopeOf = scopeOf;
  }

  /** Ends the running turn and drops the messages that wait for the agent. */
  stop(agentId: string, channelId: string): Promise<SessionCmdOutcome> {
    return this.#send('stop', agentId, channelId);
  }

  /** The agent forgets the conversation so far. */
  reset(agentId: string, channelId: string): Promise<SessionCmdOutcome> {
    return this.#send('reset', agentId, channelId);
  }

  /** Takes every "session.result"; those of other commands are none of its business. */
  applyResult({ requestId, ok, code, error }: ClientSessionResultEnvelope): void {
    if (requestId)
      this.#finish(requestId, ok ? { kind: 'done' } : { kind: 'refused', code, error });
  }

  clearOnLogout(): void {
    for (const id of [...this.#pending.keys()]) this.#finish(id, { kind: 'notSent' });
  }

  async #send(
    action: SessionCmdAction,
    agentId: string,
    channelId: string,
  ): Promise<SessionCmdOutcome> {
    const ts = nowMs();
    const id = requestId('chat-', ts, Math.random);
    const frame = clientSessionCmdEnvelope({
      ts,
      requestId: id,
      action,
      agentId,
      channelId,
      scope: action === 'reset' ? 'memory' : undefined,
      projectKey: this.#scopeOf(channelId),
    });
    if (!(await this.sendFrame(frame))) return { kind: 'notSent' };
    return new Promise((finish) => {
      const timer = setTimeout(() => this.#finish(id, { kind: 'timedOut' }), answerTimeout);
      this.#pending.set(id, { finish, timer });
    });
  }

  #finish(id: string, outcome: SessionCmdOutcome): void {
    const cmd = this.#pending.get(id);
    if (!cmd) return;
    this.#pending.delete(id);
    clearTimeout(cmd.timer);
    cmd.finish(outcome);
  }
}

/** What to tell the member about an outcome. */
export function feedbackText(action: SessionCmdAction, outcome: SessionCmdOutcome): string {
  const verb = action === 'stop' ? '停止' : '重建';
  switch (outcome.kind) {
    case 'notSent':
      return '连接未就绪，指令未发出，请稍后重试';
    case 'timedOut':
      return `${verb}指令未收到回执，结果未知`;
    case 'done':
      return action === 'stop' ? '已停止：执行中轮次已中断，排队消息已清空' : '会话已重建';
    case 'refused':
      return `${verb}失败：${refusalText(outcome.code, outcome.error)}`;
  }
}

function refusalText(code = '', error = ''): string {
  switch (code) {
    case 'AGENT_OFFLINE':
      return 'Agent 已离线（宿主机器下班了）';
    case 'CAPABILITY_UNSUPPORTED':
      return '该 Agent 的宿主不支持此操作';
    case 'RELAY_TIMEOUT':
      return '宿主超时未回执，结果未知';
    default:
      return error || code || '未知错误';
  }
}
