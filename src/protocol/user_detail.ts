import {
  inline,
  optional,
  optionalFlag,
  optionalText,
  type RecordOf,
  record,
} from '../core/record';
import { UserOrgLine } from './organisation';
import { UserCard } from './user_card';

/** A member's profile: the card, and beside it what only the profile shows. */
export const UserDetailResult = record({
  user: inline(UserCard),
  /** The member's own line about themselves. */
  signature: optionalText(),
  /** Absent when the server did not say. */
  isFriend: optionalFlag(),
  /** Only when it was asked for. */
  orgLine: optional(UserOrgLine),
});
export type UserDetailResult = RecordOf<typeof UserDetailResult>;
