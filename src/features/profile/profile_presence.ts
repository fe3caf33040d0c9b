import * as BackgroundWorkText from '../../data/people/background_work_text';
import * as PresenceCtxRule from '../../data/people/presence_ctx_rule';
import type { AgentPresenceStatus } from '../../protocol/presence';
import type { ChatPresenceDot } from '../../widgets/chat_row/chat_row_vm';

/** How a profile tells whether somebody is there. */
export interface ProfilePresence {
  readonly kind: 'on' | 'busy' | 'idle' | 'disabled';
  readonly text: string;
  /** On the avatar. */
  readonly dot: ChatPresenceDot;
}

const offline: ProfilePresence = { kind: 'idle', text: '离线', dot: 'none' };

export function ofHuman(state: string): ProfilePresence {
  return state === 'online' ? { kind: 'on', text: '在线', dot: 'on' } : offline;
}

export function ofAgent(status: AgentPresenceStatus | undefined): ProfilePresence {
  if (!status) return offline;
  switch (PresenceCtxRule.shownOf(status)) {
    case 'busyHere':
    case 'busyElse':
      return busy(status.detail || '处理任务中');
    case 'bgHere':
    case 'bgElse':
      return busy(BackgroundWorkText.ofTotals(status.backgroundTotals) ?? '');
    case 'disabled':
      return { kind: 'disabled', text: '已停用', dot: 'none' };
    case 'off':
      return offline;
    case 'free':
      return { kind: 'on', text: '在岗', dot: 'on' };
  }
}

function busy(work: string): ProfilePresence {
  return { kind: 'busy', text: BackgroundWorkText.status(work), dot: 'busy' };
}
