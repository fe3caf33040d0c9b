import type { ChannelSummary } from '../../protocol/channel';

/** Pinned chats first, the newest pin on top; then by activity. Negative when `a` comes first. */
export function compareForList(a: ChannelSummary, b: ChannelSummary): number {
  if (a.pinned !== b.pinned) return a.pinned ? -1 : 1;
  if (a.pinned) return (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0);
  return activityOf(b) - activityOf(a);
}

/** A copy in display order; rows that compare equal keep theirs. */
export function sortedForList(rows: Iterable<ChannelSummary>): ChannelSummary[] {
  return [...rows].sort(compareForList);
}

export function activityOf(row: ChannelSummary): number {
  return row.lastActiveTs || (row.lastMessage?.ts ?? row.createdAt);
}

/** Whether the row comes after all of these. */
export function endsAbove(
  rows: readonly ChannelSummary[],
  row: ChannelSummary | undefined,
): boolean {
  const last = rows.at(-1);
  return last !== undefined && row !== undefined && compareForList(last, row) < 0;
}
