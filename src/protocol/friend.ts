import {
  integer,
  listOf,
  nested,
  optional,
  optionalText,
  type RecordOf,
  record,
  text,
} from '../core/record';
import { UserCard } from './user_card';

export const FriendsPage = record({
  friends: listOf(UserCard),
  nextCursor: optionalText(),
});
export type FriendsPage = RecordOf<typeof FriendsPage>;

/** How many friends are listed under one letter. */
export const FriendGroupCount = record({
  letter: text('#'),
  n: integer(),
});
export type FriendGroupCount = RecordOf<typeof FriendGroupCount>;

export const ApprovalTargetAgentLite = record({
  id: text(),
  name: text(),
  avatar: optionalText(),
});
export type ApprovalTargetAgentLite = RecordOf<typeof ApprovalTargetAgentLite>;

/** Something that waits for the member's yes or no. */
export const PendingApprovalView = record({
  /** "friend_request" or "group_invite". */
  kind: text('friend_request'),
  /** The request to answer. */
  refId: text(),
  applicant: nested(UserCard),
  /** The agent that the request is about. */
  targetAgent: optional(ApprovalTargetAgentLite),
  /** The group of an invitation. */
  channelName: optionalText(),
});
export type PendingApprovalView = RecordOf<typeof PendingApprovalView>;

export const PendingApprovalsPage = record({
  approvals: listOf(PendingApprovalView),
  nextCursor: optionalText(),
});
export type PendingApprovalsPage = RecordOf<typeof PendingApprovalsPage>;
