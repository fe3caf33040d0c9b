import {
  listOf,
  nested,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
  text,
  textList,
} from '../core/record';
import { UserCard } from './user_card';

/** One organisation of the member. */
export const OrgSummaryLite = record({
  id: text(),
  name: text(),
  /** "active", "dissolved" or "deleted". */
  status: optionalText(),
  /** "owner" for who may administer it. */
  myRole: optionalText(),
  memberCount: optionalInteger(),
  deptCount: optionalInteger(),
});
export type OrgSummaryLite = RecordOf<typeof OrgSummaryLite>;

/** A department or a member in an organisation's tree. */
export const OrgNodeRow = record({
  id: text(),
  name: text(),
  /** "dept" or "member". */
  nodeType: text('member'),
  memberType: optionalText(),
  avatar: optionalText(),
  title: optionalText(),
  /** People directly in a department. */
  directHumans: optionalInteger(),
});
export type OrgNodeRow = RecordOf<typeof OrgNodeRow>;

export const OrgNodesPage = record({
  nodes: listOf(OrgNodeRow),
  nextCursor: optionalText(),
});
export type OrgNodesPage = RecordOf<typeof OrgNodesPage>;

export const OrgMemberRow = record({
  userId: text(),
  account: text(),
  name: text(),
  /** "human" or "agent". */
  memberType: text('human'),
  avatar: optionalText(),
});
export type OrgMemberRow = RecordOf<typeof OrgMemberRow>;

export const OrgMembersPageResult = record({ members: listOf(OrgMemberRow) });
export type OrgMembersPageResult = RecordOf<typeof OrgMembersPageResult>;

/** A request to join an organisation, or to add an agent to it. */
export const OrgJoinRequestView = record({
  id: text(),
  orgId: text(),
  /** "join" or "agent_join". */
  requestType: text('join'),
  applicant: nested(UserCard),
  initiator: optional(UserCard),
  title: optionalText(),
});
export type OrgJoinRequestView = RecordOf<typeof OrgJoinRequestView>;

export const OrgJoinRequestsPage = record({
  requests: listOf(OrgJoinRequestView),
  nextCursor: optionalText(),
});
export type OrgJoinRequestsPage = RecordOf<typeof OrgJoinRequestsPage>;

/** A user's place in one organisation. */
export const UserOrgLine = record({
  orgName: text(),
  /** Department names from the top down. */
  deptPath: textList(),
  title: optionalText(),
});
export type UserOrgLine = RecordOf<typeof UserOrgLine>;

/** The place in one line, as in 甲公司 · 设计部 · 主管. */
export function orgLineText(line: UserOrgLine, fallbackTitle?: string): string {
  const title = line.title || fallbackTitle;
  return [line.orgName, ...line.deptPath, ...(title ? [title] : [])].join(' · ');
}
