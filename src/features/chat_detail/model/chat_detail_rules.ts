import type { ChannelSummary } from '../../../protocol/channel';

/** What the member can do to a group that cannot be undone. */
export type ChatDetailDanger = 'none' | 'leave' | 'dissolve';

export type ChatDetailRowKind = 'mute' | 'pin' | 'hideDetail' | 'search' | 'reset' | 'danger';

/** What has become of the chat, where that leaves less to do in it. */
export type ChatLimit = 'none' | 'peerDeactivated' | 'dissolved' | 'peerDisabled';

/** The same list when the creator leads it already, or is not in it. */
export function creatorFirst<T>(
  items: readonly T[],
  creatorId: string | undefined,
  idOf: (item: T) => string,
): readonly T[] {
  const at = creatorId ? items.findIndex((item) => idOf(item) === creatorId) : -1;
  return at > 0 ? [...items.slice(at, at + 1), ...items.toSpliced(at, 1)] : items;
}

export function dangerOf(
  { channelType, creatorId }: ChannelSummary,
  memberId: string | undefined,
): ChatDetailDanger {
  if (channelType !== 'group') return 'none';
  return creatorId && creatorId === memberId ? 'dissolve' : 'leave';
}

export function rowEnabled(limit: ChatLimit, row: ChatDetailRowKind): boolean {
  if (limit === 'none') return true;
  if (limit === 'dissolved') return row === 'search';
  return row !== 'reset' && row !== 'danger';
}
