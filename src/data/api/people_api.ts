/*
 * Covers what the app asks about others: finding users, friends and requests, organisations,
 * presence and the member's agents. Paged lists hand one page to a protocol class and leave the
 * cursor to the caller; `listMyOrgs` alone follows cursors itself. Decisions on requests share
 * `answer`, which puts the verdict into the path. Small answers are read leniently, so a thin
 * reply gives false, undefined or an empty map, while `openDm` fails without a channel id.
 */
import { asBool, asMap, asMapList, asText } from '../../core/wire_json';
import { FriendGroupCount, FriendsPage, PendingApprovalsPage } from '../../protocol/friend';
import { MyAgentsPage } from '../../protocol/guide_agent';
import {
  OrgJoinRequestsPage,
  OrgMembersPageResult,
  OrgNodesPage,
  OrgSummaryLite,
} from '../../protocol/organisation';
import { AgentPresenceStatus } from '../../protocol/presence';
import { UserCard } from '../../protocol/user_card';
import { path } from './path';
import { type RestVerbs, textOrFail } from './rest_verbs';

/**
 * The word is the last segment of the address, so approving request `r` posts to
 * `/api/friend-requests/r/approve` and the body needs no verdict.
 */
const answer = (approve: boolean) => (approve ? 'approve' : 'reject');

/** Other people and agents: cards, friends, organisations and presence. */
export const peopleApi = (verbs: RestVerbs) => ({
  /** Nothing when nobody has that account. */
  async searchUserByAccount(account: string) {
    // A reply of null is no map, so `user` is undefined and is returned as it is, without building
    // an empty card.
    const user = asMap(await verbs.get('/api/users/search', { query: { account } }));
    return user && UserCard.fromJson(user);
  },

  async fetchFriendsPage(page: { limit: number; letter?: string; q?: string; cursor?: string }) {
    const { limit, letter, q, cursor } = page;
    // An empty search box gives no `q` at all. With a limit of 20 and nothing else set, the URL is
    // `/api/friends?view=page&limit=20`. The order of the keys here is the order in the URL, which
    // the tests compare.
    const query = { view: 'page', letter, q: q || undefined, cursor, limit };
    return FriendsPage.fromJson(await verbs.get('/api/friends', { query }));
  },

  async fetchFriendIndex() {
    return FriendGroupCount.listFromJson(asMap(await verbs.get('/api/friends/index'))?.groups);
  },

  /** The remark as the server now holds it. */
  async setFriendRemark(friendId: string, remark: string) {
    const reply = await verbs.post(path`/api/friends/${friendId}/remark`, { remark });
    // A remark cleared on the server comes back as an empty string and is returned as undefined,
    // so callers have one way to see "no remark".
    return asText(asMap(reply)?.remark) || undefined;
  },

  async removeFriend(userId: string, friendId: string) {
    // For a delete the second argument ends up in the query, as in `/api/friends/f?userId=u`, not
    // in a body.
    await verbs.delete(path`/api/friends/${friendId}`, { userId });
  },

  /** True when the two are friends at once. */
  async createFriendRequest(userId: string, toUserId: string) {
    const reply = await verbs.post('/api/friend-requests', { userId, toUserId });
    // False covers both a request that waits for an answer and a reply without the field; a failed
    // request rejects instead.
    return asBool(asMap(reply)?.autoAccepted) ?? false;
  },

  async handleFriendRequest(request: { requestId: string; userId: string; approve: boolean }) {
    const { requestId, userId, approve } = request;
    await verbs.post(path`/api/friend-requests/${requestId}/${answer(approve)}`, { userId });
  },

  async fetchPendingApprovalsPage(cursor?: string) {
    const query = { view: 'page', cursor };
    return PendingApprovalsPage.fromJson(await verbs.get('/api/approvals/pending', { query }));
  },

  async handleAgentApproval(approvalId: string, approve: boolean) {
    // The user is not named here, unlike in the friend and join requests, and the body is an empty
    // object.
    await verbs.post(path`/api/agents/approvals/${approvalId}/${answer(approve)}`, {});
  },

  /** The id of the direct chat, which is made when there is none. */
  async openDm(userId: string, targetUserId: string) {
    const reply = await verbs.post('/api/dms', { userId, targetUserId });
    // Without a channel id there is no chat to open, so a missing one is an error and not an empty
    // result.
    return textOrFail(asMap(reply)?.channelId, '发起私聊失败，请稍后重试');
  },

  /** All organisations of the member, page by page. */
  async listMyOrgs(): Promise<readonly OrgSummaryLite[]> {
    const orgs: OrgSummaryLite[] = [];
    // Cursors already sent. This is what makes the loop end even if the server's cursors form a
    // ring.
    const used = new Set<string>();
    let cursor: string | undefined;
    // The body runs at least once, because the first page is asked for without a cursor.
    do {
      // Recorded before the next cursor is read, so a page that points to itself also ends the
      // loop.
      if (cursor !== undefined) used.add(cursor);
      const query = { view: 'page', limit: 200, cursor };
      const reply = asMap(await verbs.get('/api/orgs', { query }));
      orgs.push(...OrgSummaryLite.listFromJson(reply?.orgs));
      // A missing cursor marks the last page. With cursors `1`, `2`, `1` the loop stops after
      // three requests, as `1` is already in `used`.
      cursor = asText(reply?.nextCursor);
      // A cursor that comes again would lead round in circles.
    } while (cursor !== undefined && !used.has(cursor));
    return orgs;
  },

  async fetchJoinRequestsPage(orgId: string, cursor?: string) {
    // The status is fixed, so requests already decided do not belong to this list.
    const reply = await verbs.get(path`/api/orgs/${orgId}/join-requests`, {
      query: { view: 'page', status: 'pending', cursor },
    });
    return OrgJoinRequestsPage.fromJson(reply);
  },

  async handleJoinRequest(request: {
    orgId: string;
    requestId: string;
    userId: string;
    approve: boolean;
  }) {
    const { orgId, requestId, userId, approve } = request;
    await verbs.post(path`/api/orgs/${orgId}/join-requests/${requestId}/${answer(approve)}`, {
      userId,
    });
  },

  /** What lies directly under `parentId`, or at the top. */
  async fetchOrgNodes(orgId: string, page: { limit: number; cursor?: string; parentId?: string }) {
    const { limit, cursor, parentId } = page;
    // At the top `parentId` is undefined and is left out of the query.
    const reply = await verbs.get(path`/api/orgs/${orgId}/nodes`, {
      query: { parentId, cursor, limit },
    });
    return OrgNodesPage.fromJson(reply);
  },

  /** The first 50 members that match `q`. */
  async fetchOrgMembersPage(orgId: string, q?: string) {
    // No cursor is sent or accepted; to reach members beyond the limit, the caller narrows `q`.
    const reply = await verbs.get(path`/api/orgs/${orgId}/members`, {
      query: { view: 'page', q: q || undefined, limit: 50 },
    });
    return OrgMembersPageResult.fromJson(reply);
  },

  /** By agent id. */
  async fetchPresenceSnapshot(
    agentIds: readonly string[],
  ): Promise<ReadonlyMap<string, AgentPresenceStatus>> {
    const reply = await verbs.get('/api/presence', { query: { ids: agentIds.join(',') } });
    const statuses = new Map<string, AgentPresenceStatus>();
    // A reply that is no list is treated as an empty one, giving an empty map.
    for (const entry of asMapList(reply) ?? []) {
      const agentId = asText(entry.agentId);
      // An entry without an agent id has no key to be stored under and is skipped. If an id occurs
      // twice, the later entry wins.
      if (agentId) statuses.set(agentId, AgentPresenceStatus.fromJson(entry));
    }
    return statuses;
  },

  /** The state's word by user id. */
  async fetchHumanPresence(userIds: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const reply = await verbs.get('/api/presence/human', { query: { ids: userIds.join(',') } });
    const states = new Map<string, string>();
    // Here the reply is one object keyed by user id, not a list as for agents.
    for (const [userId, state] of Object.entries(asMap(reply) ?? {})) {
      // Of `{ u: 'online', v: 4 }` only `u` is kept, so a user missing from the map has no known
      // state.
      if (typeof state === 'string') states.set(userId, state);
    }
    return states;
  },

  async fetchMyAgentsPage(
    page: { role?: string; q?: string; cursor?: string; limit?: number } = {},
  ) {
    const { role, q, cursor, limit } = page;
    // Only active agents are asked for. `q` follows the same rule as for friends: empty means no
    // filter.
    const query = { view: 'page', status: 'active', role, q: q || undefined, cursor, limit };
    return MyAgentsPage.fromJson(await verbs.get('/api/agents/mine', { query }));
  },
});
