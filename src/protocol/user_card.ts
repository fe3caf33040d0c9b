import {
  listOf,
  optionalFlag,
  optionalNonEmptyText,
  optionalText,
  type RecordOf,
  record,
  text,
  textList,
} from '../core/record';

/** What is shown of one member, a person or an agent. */
export const UserCard = record({
  /** The member who owns the agent. */
  ownerId: optionalText(),
  id: text(),
  /** The name to sign in with. */
  account: text(),
  name: text(),
  /** "human" or "agent". */
  memberType: text('human'),
  avatar: optionalText(),
  title: optionalText(),
  /** The viewing member's own name for this one. */
  remark: optionalText(),
  deactivated: optionalFlag(),
});
export type UserCard = RecordOf<typeof UserCard>;

export const UserCardsPage = record({
  cards: listOf(UserCard),
  /** Requested ids without a card. */
  missing: textList(),
});
export type UserCardsPage = RecordOf<typeof UserCardsPage>;

/** A member's new name and picture. */
export const UserUpdatedUser = record({
  id: text(),
  /** Absent when the name stays as it is. */
  displayName: optionalNonEmptyText(),
  /** Absent when the member has no picture (any more). */
  avatar: optionalNonEmptyText(),
});
export type UserUpdatedUser = RecordOf<typeof UserUpdatedUser>;
