/** Who a person on a card is; "neutral" when nothing tells. */
export type ChatCardIdentity = 'agent' | 'human' | 'neutral';

/** `explicitType` is what the server calls them, "agent" or "user". */
export function identityOf(id: string, explicitType?: string): ChatCardIdentity {
  if (explicitType === 'agent') return 'agent';
  if (explicitType === 'user') return 'human';
  if (id.startsWith('agent_')) return 'agent';
  return id.startsWith('usr_') ? 'human' : 'neutral';
}
