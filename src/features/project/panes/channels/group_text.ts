/*
 * Words the size of a group: 5 members with 2 agents give `5 人 · 含 2 名数字同事`, while an undefined
 * agent count leaves just `5 人`.
 */
import type { ChannelSummary } from '../../../../protocol/channel';

/** How many are in a group. */
export function sizeOf({
  memberCount,
  agentCount,
}: Pick<ChannelSummary, 'memberCount' | 'agentCount'>): string {
  const size = `${memberCount} 人`;
  return agentCount === undefined ? size : `${size} · 含 ${agentCount} 名数字同事`;
}
