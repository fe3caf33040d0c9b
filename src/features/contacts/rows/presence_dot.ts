import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import type { AgentPresenceStatus } from '../../../protocol/presence';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';

interface Presence {
  agentStatusOf(agentId: string): AgentPresenceStatus | undefined;
  humanStateOf(userId: string): string;
}

/** The dot on somebody's avatar in a list of people. To ask is to follow them. */
export function dotOf(presence: Presence, id: string, isAgent: boolean): ChatPresenceDot {
  if (!isAgent) return presence.humanStateOf(id) === 'online' ? 'on' : 'idle';
  const status = presence.agentStatusOf(id);
  if (!status) return 'idle';
  switch (PresenceCtxRule.shownOf(status)) {
    case 'off':
      return 'idle';
    case 'disabled':
      return 'disabled';
    case 'free':
      return 'on';
    default:
      return 'busy';
  }
}

/** The same, live: the row renders again only when its own dot changes. */
export function usePresenceDot(id: string, isAgent: boolean): ChatPresenceDot {
  const presence = useProvider(DataProviders.presenceRepository);
  return useRead(presence.changes, () => dotOf(presence, id, isAgent));
}
