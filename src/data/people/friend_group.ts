import type { FriendsPage } from '../../protocol/friend';
import type { UserCard } from '../../protocol/user_card';

/** The friends under one letter of the index. */
export interface FriendGroup {
  readonly letter: string;
  /** How many there are; more than `rows` while not all are loaded. */
  readonly total: number;
  /** The first of them. */
  readonly rows: readonly UserCard[];
  /** Continues `rows`; none when they came with other letters' or when they are all. */
  readonly cursor: string | undefined;
  readonly loading: boolean;
  /** The last page did not come; no other is asked for until a retry. */
  readonly failed: boolean;
}

/** Where in the groups the next friend of the flat list belongs. */
export interface FlatPosition {
  readonly group: number;
  readonly offset: number;
}

export function emptyGroup(letter: string, total: number): FriendGroup {
  return { letter, total, rows: [], cursor: undefined, loading: false, failed: false };
}

/** The group with one of its own pages: its first, or the one that follows its rows. */
export function withLetterPage(
  group: FriendGroup,
  { friends, nextCursor }: FriendsPage,
  isFirst: boolean,
): FriendGroup {
  const known = new Set(isFirst ? [] : group.rows.map((card) => card.id));
  const rows = [
    ...(isFirst ? [] : group.rows),
    ...friends.filter((friend) => !known.has(friend.id)),
  ];
  // While more is to come there is always a place left that asks for it.
  const total = nextCursor === undefined ? rows.length : Math.max(group.total, rows.length + 1);
  return { ...group, rows, cursor: nextCursor, total, loading: false };
}

/** The groups with a page of the flat list, which runs through all letters in their order. */
export function withFlatPage(
  groups: readonly FriendGroup[],
  { friends, nextCursor }: FriendsPage,
  start: FlatPosition,
): { groups: readonly FriendGroup[]; end: FlatPosition } {
  const filled =
    groups.length === 0 && friends.length > 0
      ? [{ ...emptyGroup('#', friends.length), rows: [] }]
      : [...groups];
  let { group: at, offset } = start;
  const skipFull = () => {
    while (at < filled.length - 1 && offset >= (filled[at]?.total ?? 0)) {
      at += 1;
      offset = 0;
    }
  };
  for (const friend of friends) {
    skipFull();
    const group = filled[at] as FriendGroup;
    const rows = group.rows.toSpliced(offset, 1, friend);
    filled[at] = { ...group, rows, total: Math.max(group.total, rows.length) };
    offset += 1;
  }
  if (nextCursor !== undefined) {
    skipFull();
    return { groups: filled, end: { group: at, offset } };
  }
  // The list ends here, whatever the index said.
  const last = filled[at];
  if (last) filled[at] = { ...last, total: offset, rows: last.rows.slice(0, offset) };
  const left = filled.filter((group, i) => i <= at || group.rows.length > 0);
  return { groups: left, end: { group: at, offset } };
}
