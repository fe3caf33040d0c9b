import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import {
  ApprovalTargetAgentLite,
  PendingApprovalsPage,
  PendingApprovalView,
} from '../../protocol/friend';
import { MeBadges } from '../../protocol/my_settings';
import {
  OrgJoinRequestsPage,
  OrgJoinRequestView,
  OrgSummaryLite,
} from '../../protocol/organisation';
import {
  ClientFriendUpdatedEnvelope,
  ClientOrgUpdatedEnvelope,
} from '../../protocol/server_envelopes';
import { SteadyReads } from '../link/steady_reads';
import { type FriendSocialClient, FriendSocialRepository } from './friend_social_repository';
import { MeBadgesSource } from './me_badges_source';
import { type OrgApprovalClient, OrgApprovalRepository } from './org_approval_repository';

let badges: MeBadgesSource;
let fetchBadges: ReturnType<typeof vi.fn<() => Promise<MeBadges>>>;
let memberId: string | undefined;
const contacts = {
  refreshFriends: vi.fn(async () => {}),
  refreshOrgs: vi.fn(async () => {}),
  primeOrgs: vi.fn(),
};
const currentMemberId = () => memberId;
const reads = new SteadyReads();
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const later = <T>() => {
  let resolve: (value: T) => void = () => {};
  const promise = new Promise<T>((done) => {
    resolve = done;
  });
  return { promise, resolve };
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  memberId = 'me';
  fetchBadges = vi.fn(async () =>
    MeBadges.of({
      friendPending: 2,
      orgPending: new Map([
        ['o', 3],
        ['p', 4],
      ]),
    }),
  );
  badges = new MeBadgesSource(fetchBadges, reads);
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the badges', () => {
  test('are read once for all who ask within a moment', async () => {
    for (let i = 0; i < 5; i += 1) badges.refreshSoon();
    await pass(299);
    expect(fetchBadges).not.toHaveBeenCalled();
    await badges.refresh();
    await pass(1000);
    expect(fetchBadges).toHaveBeenCalledOnce();
  });

  test('are those of the last answer that was asked for, and none after a sign-out', async () => {
    const first = later<MeBadges>();
    fetchBadges.mockReturnValueOnce(first.promise);
    const slow = badges.refresh();
    await badges.refresh();
    first.resolve(MeBadges.of({ friendPending: 99 }));
    await slow;
    expect(badges.badges.friendPending).toBe(2);
    const late = badges.refresh();
    badges.clear();
    await late;
    expect(badges.badges).toEqual(MeBadges.of({}));
  });
});

describe('friend requests', () => {
  const page = (nextCursor: string | undefined, ...refIds: string[]) =>
    PendingApprovalsPage.of({
      approvals: refIds.map((refId) => PendingApprovalView.of({ refId })),
      nextCursor,
    });
  const client = {
    fetchPendingApprovalsPage: vi.fn<FriendSocialClient['fetchPendingApprovalsPage']>(),
    handleFriendRequest: vi.fn<FriendSocialClient['handleFriendRequest']>(),
    handleAgentApproval: vi.fn<FriendSocialClient['handleAgentApproval']>(),
    createFriendRequest: vi.fn<FriendSocialClient['createFriendRequest']>(),
  };
  let friends: FriendSocialRepository;
  const listed = () => friends.pending.map(({ refId }) => refId);
  const updated = (action: string) => ClientFriendUpdatedEnvelope.of({ action });

  beforeEach(() => {
    client.fetchPendingApprovalsPage.mockImplementation(async (cursor) =>
      cursor ? page(undefined, 'b', 'c') : page('next', 'a', 'b'),
    );
    friends = new FriendSocialRepository({
      client,
      currentMemberId,
      contacts,
      badges,
      reads,
    });
  });

  test('come page by page, none twice; a failed page waits for a retry', async () => {
    await friends.ensureLoaded();
    client.fetchPendingApprovalsPage.mockRejectedValueOnce(KelvoApiError.noReply());
    await friends.more();
    await friends.more();
    expect(client.fetchPendingApprovalsPage).toHaveBeenCalledTimes(2);
    expect(friends.moreFailed).toBe(true);
    friends.retryMore();
    await pass();
    expect([listed(), friends.hasMore]).toEqual([['a', 'b', 'c'], false]);
  });

  test('are those of the last load, whichever answers first', async () => {
    const first = later<PendingApprovalsPage>();
    client.fetchPendingApprovalsPage.mockReturnValueOnce(first.promise);
    const slow = friends.ensureLoaded();
    await friends.ensureLoaded();
    first.resolve(page(undefined, 'old'));
    await slow;
    expect(listed()).toEqual(['a', 'b']);
  });

  test('go on after a reload that cut a further page short and failed', async () => {
    await friends.ensureLoaded();
    client.fetchPendingApprovalsPage.mockReturnValueOnce(new Promise(() => {}));
    void friends.more();
    client.fetchPendingApprovalsPage.mockRejectedValueOnce(KelvoApiError.noReply());
    await expect(friends.ensureLoaded()).rejects.toThrow(KelvoApiError);
    await friends.more();
    expect(listed()).toEqual(['a', 'b', 'c']);
  });

  test('do not go on from a list that was read anew meanwhile', async () => {
    await friends.ensureLoaded();
    const [reload, further] = [later<PendingApprovalsPage>(), later<PendingApprovalsPage>()];
    client.fetchPendingApprovalsPage.mockReturnValueOnce(reload.promise);
    client.fetchPendingApprovalsPage.mockReturnValueOnce(further.promise);
    const loads = [friends.ensureLoaded(), friends.more()];
    reload.resolve(page('other', 'x'));
    await pass();
    further.resolve(page(undefined, 'c'));
    await Promise.all(loads);
    expect([listed(), friends.hasMore, friends.loadingMore]).toEqual([['x'], true, false]);
  });

  const bot = ApprovalTargetAgentLite.of({ id: 'bot' });
  test.each([
    ['a friend', undefined, true, 1],
    ['a friend', undefined, false, 0],
    ['an agent', bot, true, 1],
  ])(
    'answered for %s (%o, %s) bring new friends %i times',
    async (_, targetAgent, approve, times) => {
      await friends.ensureLoaded();
      await friends.handleApproval(PendingApprovalView.of({ refId: 'a', targetAgent }), approve);
      if (targetAgent) expect(client.handleAgentApproval).toHaveBeenCalledWith('a', approve);
      else
        expect(client.handleFriendRequest).toHaveBeenCalledWith({
          requestId: 'a',
          userId: 'me',
          approve,
        });
      expect(client.fetchPendingApprovalsPage).toHaveBeenCalledTimes(2);
      expect(contacts.refreshFriends).toHaveBeenCalledTimes(times);
      await pass(300);
      expect(badges.total).toBe(9);
    },
  );

  test('that can not be answered say why, and are read again', async () => {
    await friends.ensureLoaded();
    const gone = new KelvoApiError({ status: 409, error: '已处理' });
    client.handleFriendRequest.mockRejectedValueOnce(gone);
    await expect(friends.handleApproval(PendingApprovalView.of({}), true)).rejects.toBe(gone);
    expect(client.fetchPendingApprovalsPage).toHaveBeenCalledTimes(2);
    expect(contacts.refreshFriends).not.toHaveBeenCalled();
    memberId = undefined;
    await expect(friends.sendRequest('ann')).rejects.toThrow('未登录');
  });

  test.each([
    ['a', 'fails'],
    ['gone', 'is done'],
  ])('answered without an answer: %s %s', async (refId, outcome) => {
    client.fetchPendingApprovalsPage.mockResolvedValue(page(undefined, 'a'));
    client.handleFriendRequest.mockRejectedValueOnce(KelvoApiError.noReply());
    const answer = friends.handleApproval(PendingApprovalView.of({ refId }), true);
    expect(
      await answer.then(
        () => 'is done',
        () => 'fails',
      ),
    ).toBe(outcome);
  });

  test('are read again with the friends after a time without the link', async () => {
    await friends.refreshLists();
    expect(client.fetchPendingApprovalsPage).not.toHaveBeenCalled();
    await friends.ensureLoaded();
    contacts.refreshFriends.mockRejectedValueOnce(KelvoApiError.noReply());
    await expect(friends.refreshLists()).rejects.toThrow(KelvoApiError);
    await friends.refreshLists();
    expect(client.fetchPendingApprovalsPage).toHaveBeenCalledTimes(3);
    expect(contacts.refreshFriends).toHaveBeenCalledTimes(3);
    friends.applyFriendUpdated(updated('requested'));
    expect(contacts.refreshFriends).toHaveBeenCalledTimes(3);
    contacts.refreshFriends.mockRejectedValueOnce(KelvoApiError.noReply());
    friends.applyFriendUpdated(updated('accepted'));
    await pass(1000);
    expect(contacts.refreshFriends).toHaveBeenCalledTimes(5);
  });
});

describe('join requests', () => {
  const request = (id: string, requestType = 'join') =>
    OrgJoinRequestView.of({ id, orgId: 'o', requestType });
  const page = (nextCursor: string | undefined, ...requests: OrgJoinRequestView[]) =>
    OrgJoinRequestsPage.of({ requests, nextCursor });
  const client = {
    listMyOrgs: vi.fn<OrgApprovalClient['listMyOrgs']>(),
    fetchJoinRequestsPage: vi.fn<OrgApprovalClient['fetchJoinRequestsPage']>(),
    handleJoinRequest: vi.fn<OrgApprovalClient['handleJoinRequest']>(),
  };
  let approvals: OrgApprovalRepository;
  const listed = () => approvals.pendingOf('o').map(({ id }) => id);

  beforeEach(() => {
    client.listMyOrgs.mockResolvedValue([
      OrgSummaryLite.of({ id: 'o', myRole: 'owner' }),
      OrgSummaryLite.of({ id: 'p', myRole: 'admin' }),
      OrgSummaryLite.of({ id: 'member', myRole: 'member' }),
      OrgSummaryLite.of({ id: 'gone', myRole: 'owner', status: 'dissolved' }),
    ]);
    client.fetchJoinRequestsPage.mockImplementation(async (_, cursor) =>
      cursor ? page(undefined, request('a'), request('b')) : page('next', request('a')),
    );
    approvals = new OrgApprovalRepository({
      client,
      currentMemberId,
      contacts,
      badges,
      reads,
    });
  });

  test('are read only of organisations that the member administers', async () => {
    for (const orgId of ['o', 'p', 'member', 'gone']) await approvals.loadPending(orgId);
    expect(client.listMyOrgs).toHaveBeenCalledOnce();
    expect(client.fetchJoinRequestsPage.mock.calls.map(([orgId]) => orgId)).toEqual(['o', 'p']);
  });

  test('come page by page, none twice; pages of invitations are passed over', async () => {
    client.fetchJoinRequestsPage.mockResolvedValueOnce(page('more', request('i', 'invite')));
    await approvals.loadPending('o');
    expect([listed(), approvals.pendingHasMore('o')]).toEqual([['a', 'b'], false]);
    await approvals.loadPending('o');
    approvals.morePending('o');
    approvals.morePending('o');
    await pass();
    expect(listed()).toEqual(['a', 'b']);
    expect(client.fetchJoinRequestsPage).toHaveBeenCalledTimes(4);
  });

  test('fail in sight only once there was something to see', async () => {
    client.fetchJoinRequestsPage.mockRejectedValueOnce(KelvoApiError.noReply());
    await approvals.loadPending('o');
    expect(approvals.pendingFailed('o')).toBe(false);
    await approvals.loadPending('o');
    client.fetchJoinRequestsPage.mockRejectedValueOnce(KelvoApiError.noReply());
    await approvals.loadPending('o');
    expect([approvals.pendingFailed('o'), listed()]).toEqual([true, ['a']]);
    approvals.retryPending('o');
    await pass();
    expect([approvals.pendingFailed('o'), listed()]).toEqual([false, ['a', 'b']]);
  });

  test('wait for the organisations even when these are read again meanwhile', async () => {
    const first = later<readonly OrgSummaryLite[]>();
    client.listMyOrgs.mockReturnValueOnce(first.promise);
    const loading = approvals.loadPending('o');
    void approvals.reload();
    first.resolve([]);
    await loading;
    expect(listed()).toEqual(['a']);
  });

  test('are followed while they are on screen', async () => {
    const event = ClientOrgUpdatedEnvelope.of({ orgId: 'o', action: 'request_created' });
    await approvals.loadPending('o');
    approvals.applyOrgUpdated(event);
    await pass();
    expect(client.fetchJoinRequestsPage).toHaveBeenCalledTimes(2);
    approvals.closePending('o');
    await approvals.handleRequest(request('a'), true);
    await pass();
    expect(client.fetchJoinRequestsPage).toHaveBeenCalledTimes(3);
    approvals.applyOrgUpdated(event);
    await approvals.refreshOpenPending();
    expect(client.fetchJoinRequestsPage).toHaveBeenCalledTimes(3);
    await pass(300);
    expect([approvals.pendingCountOf('o'), badges.total]).toEqual([3, 9]);
  });

  test('answered bring new members only when approved; a refusal by the server is passed on', async () => {
    await approvals.handleRequest(request('a'), false);
    expect(contacts.refreshOrgs).not.toHaveBeenCalled();
    await approvals.handleRequest(request('a'), true);
    expect(contacts.refreshOrgs).toHaveBeenCalledOnce();
    // Another administrator did, and the first look at the members fails.
    contacts.refreshOrgs.mockRejectedValueOnce(KelvoApiError.noReply());
    approvals.applyOrgUpdated(
      ClientOrgUpdatedEnvelope.of({ orgId: 'o', action: 'request_handled' }),
    );
    await pass(1000);
    expect(contacts.refreshOrgs).toHaveBeenCalledTimes(3);
    client.handleJoinRequest.mockRejectedValueOnce(KelvoApiError.noReply());
    await expect(approvals.handleRequest(request('a'), true)).rejects.toThrow(KelvoApiError);
    // It was done, and only the server's word for it was lost.
    client.handleJoinRequest.mockRejectedValueOnce(KelvoApiError.noReply());
    client.fetchJoinRequestsPage.mockResolvedValue(page(undefined, request('b')));
    await approvals.handleRequest(request('a'), true);
    memberId = undefined;
    await expect(approvals.handleRequest(request('a'), true)).rejects.toThrow('未登录');
    expect(client.handleJoinRequest).toHaveBeenCalledTimes(4);
  });

  test('of one sign-in never reach the next', async () => {
    const loading = approvals.loadPending('o');
    approvals.clearOnLogout();
    await loading;
    expect([approvals.isAdminOf('o'), listed()]).toEqual([false, []]);
  });
});
