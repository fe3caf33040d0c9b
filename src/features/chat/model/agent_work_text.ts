/*
 * Puts an agent's presence into words for one chat. `agentWorkOf` first reduces the status to a
 * kind, as seen from that channel, and `textOf` then picks the words from it, so kind and text
 * agree.
 */
import * as BackgroundWorkText from '../../../data/people/background_work_text';
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import type { AgentPresenceStatus } from '../../../protocol/presence';

export interface AgentWork {
  readonly shown: PresenceCtxRule.ShownPresenceKind;
  readonly text: string;
}

/** What an agent does, as one chat tells it; without a status it is away. */
export function agentWorkOf(status: AgentPresenceStatus | undefined, channelId: string): AgentWork {
  const shown = status ? PresenceCtxRule.shownOf(status, channelId) : 'off';
  return { shown, text: textOf(shown, status, channelId) };
}

function textOf(
  shown: PresenceCtxRule.ShownPresenceKind,
  status: AgentPresenceStatus | undefined,
  channelId: string,
): string {
  switch (shown) {
    case 'off':
      return '离线';
    case 'disabled':
      return '已停用';
    case 'busyHere':
      return '正在为本会话工作';
    case 'busyElse':
    case 'bgElse':
      return '正在为其他会话工作';
    // The only kind whose words depend on the work itself; a missing status or no text for this
    // channel falls back to an empty string.
    case 'bgHere':
      return BackgroundWorkText.status(
        BackgroundWorkText.ofChannel(status?.backgroundWork, channelId) ?? '',
      );
    case 'free':
      return '在线';
  }
}
