import type { AgentPresenceStatus } from '../../protocol/presence';

/** What an agent does, seen from one chat. */
export type CtxPresenceKind = 'off' | 'disabled' | 'busyHere' | 'busyElse' | 'free';
type BgPresenceKind = 'here' | 'elsewhere' | 'none';
/** Both in one: what is shown of the agent. Work in the foreground hides that in the background. */
export type ShownPresenceKind = CtxPresenceKind | 'bgHere' | 'bgElse';

/** Without a channel: what the agent does in general. */
export function ctxOf(status: AgentPresenceStatus, channelId?: string): CtxPresenceKind {
  const { state, anyBusy, busyChannelIds } = status;
  if (state === 'offline') return 'off';
  if (state === 'disabled') return 'disabled';
  if (!busyChannelIds) return (anyBusy ?? state === 'executing') ? 'busyElse' : 'free';
  if (channelId !== undefined && busyChannelIds.includes(channelId)) return 'busyHere';
  return anyBusy ? 'busyElse' : 'free';
}

function bgOf(status: AgentPresenceStatus, channelId?: string): BgPresenceKind {
  const { state, backgroundWork, backgroundTotals } = status;
  if (state === 'offline' || state === 'disabled') return 'none';
  if (backgroundWork?.some((work) => work.channelId === channelId)) return 'here';
  return backgroundTotals?.length ? 'elsewhere' : 'none';
}

export function shownOf(status: AgentPresenceStatus, channelId?: string): ShownPresenceKind {
  const ctx = ctxOf(status, channelId);
  if (ctx !== 'free') return ctx;
  return ({ here: 'bgHere', elsewhere: 'bgElse', none: 'free' } as const)[bgOf(status, channelId)];
}
