import { afterEach, expect, test, vi } from 'vitest';
import { json, standInServer } from '../testing/stand_in_server';
import { type KelvoRestClient, kelvoRestClient } from './kelvo_rest_client';

afterEach(() => vi.unstubAllGlobals());

/**
 * The result is `unknown` so that operations with quite different answers fit in one table.
 */
type Call = (client: KelvoRestClient) => Promise<unknown>;

/** The one request that `call` makes, and what becomes of `reply`. */
async function exchange(call: Call, reply: unknown) {
  // The same reply is given whatever is asked, so a row needs to state only the reply and not the
  // route.
  const { verbs, sent } = standInServer(() => json(reply));
  // A rejection becomes an ordinary value here. Rows that expect an error can then be compared
  // just like rows that expect a result, and the check below still runs after a failed call.
  const outcome = await call(kelvoRestClient(verbs)).catch((error: Error) => error);
  // Guards the use of `sent[0]`: a call that sent nothing, or sent a second request, fails here
  // instead of being judged by its first request.
  expect(sent).toHaveLength(1);
  return { request: sent[0], outcome };
}

// A row holds the method with the full URL, the call, and the body. Where the body is left out,
// `body` is undefined and the request must have none. The rows pin down the encoding of ids (`u/1`
// becomes `u%2F1`), of joined lists (`a,b` becomes `a%2Cb`), and which empty values are dropped:
// an empty `q` vanishes from the friends query but stays as `q=` for channel members.
test.each<[string, Call, unknown?]>([
  [
    'POST /api/auth/register',
    (client) => client.register({ name: 'n', account: 'a', password: 'p', promoCode: '' }),
    { name: 'n', account: 'a', password: 'p' },
  ],
  ['POST /api/auth/logout', (client) => client.logout(''), {}],
  ['POST /api/auth/logout', (client) => client.logout('r'), { registrationId: 'r' }],
  [
    'PATCH /api/me/auto-compact?view=page&limit=1',
    (client) => client.updateMyAutoCompact(65),
    { defaultPct: 65 },
  ],
  ['PATCH /api/agents/a', (client) => client.resetAgentAutoCompact('a'), { autoCompactPct: null }],
  [
    'PATCH /api/users/u%2F1',
    (client) => client.updateProfile('u/1', { signature: '' }),
    { signature: '' },
  ],
  ['GET /api/users/u', (client) => client.fetchUserDetail('u')],
  ['GET /api/users/u?orgLine=1', (client) => client.fetchUserDetail('u', { orgLine: true })],
  ['GET /api/devices?view=page&limit=200', (client) => client.listDevices()],
  [
    'GET /api/channels/batch?memberId=m&ids=a%2Cb',
    (client) => client.fetchChannelBatch('m', ['a', 'b']),
  ],
  [
    'GET /api/channels/c%3F/members?view=page&q=',
    (client) => client.fetchChannelMemberPage('c?', { q: '' }),
  ],
  [
    'PUT /api/channels/c/project-selection?view=current',
    (client) => client.putChannelProjectSelection('c', 'p'),
    { projectId: 'p' },
  ],
  [
    'GET /api/channels/c/messages?limit=50&pushFeatures=cardPatch',
    (client) => client.fetchMessages('c'),
  ],
  [
    'GET /api/channels/c/messages?limit=50&beforeTs=9&beforeSeq=4&projectScope=p&pushFeatures=cardPatch',
    (client) =>
      client.fetchMessagesBefore({
        channelId: 'c',
        before: { ts: 9, orderSeq: 4 },
        projectScope: 'p',
      }),
  ],
  [
    'GET /api/channels/c/messages?limit=50&afterTs=9&afterSeq=4&pushFeatures=cardPatch',
    (client) => client.fetchMessagesAfter('c', { ts: 9, orderSeq: 4 }),
  ],
  [
    'GET /api/channels/c/messages/search?userId=u&startTs=0&pushFeatures=cardPatch',
    (client) =>
      client.searchChannelMessages({
        channelId: 'c',
        userId: 'u',
        filters: { keyword: '', fromId: '', startTs: 0 },
      }),
  ],
  ['DELETE /api/friends/f?userId=u', (client) => client.removeFriend('u', 'f')],
  [
    'GET /api/friends?view=page&limit=20',
    (client) => client.fetchFriendsPage({ limit: 20, q: '' }),
  ],
  [
    'POST /api/friend-requests/r/approve',
    (client) => client.handleFriendRequest({ requestId: 'r', userId: 'u', approve: true }),
    { userId: 'u' },
  ],
  [
    'POST /api/orgs/o/join-requests/r/reject',
    (client) =>
      client.handleJoinRequest({ orgId: 'o', requestId: 'r', userId: 'u', approve: false }),
    { userId: 'u' },
  ],
  ['POST /api/agents/approvals/a/reject', (client) => client.handleAgentApproval('a', false), {}],
  ['GET /api/agents/mine?view=page&status=active', (client) => client.fetchMyAgentsPage()],
])('%s', async (line, call, body) => {
  // The reply is an empty object, which some readers refuse. That does not fail a row, since
  // `exchange` catches the rejection and the outcome is not looked at here.
  const { request } = await exchange(call, {});
  // The comparison is of whole strings, so the order of the query parameters counts: reordering
  // the keys of a query object in the API code breaks the row.
  expect(`${request?.method} ${request?.url}`).toBe(line);
  // `toEqual` treats a key holding undefined as absent, so the register row passes whether an
  // empty `promoCode` is removed or set to undefined. An empty string left in the body would fail.
  expect(request?.body).toEqual(body);
});

/**
 * The smallest user these tests reply with; rows that expect it back also accept a result with
 * further fields.
 */
const user = { id: 'u', name: '甲' };

// A row holds the operation, the call, the server's reply and the part of the outcome that
// matters. Good and malformed replies stand side by side, so the same name occurs more than once;
// `%#` adds the row's index to tell them apart. The presence rows show that one bad entry is
// skipped while the good ones are kept.
test.each<[string, Call, unknown, unknown]>([
  ['login', (client) => client.login('a', 'p'), { token: 't', user }, { token: 't', user }],
  ['login', (client) => client.login('a', 'p'), { token: 't' }, { error: '登录响应格式异常' }],
  [
    'register',
    (client) => client.register({ name: 'n', account: 'a', password: 'p' }),
    { token: '', user },
    { status: 0, error: '注册响应格式异常' },
  ],
  ['fetchUserDetail', (client) => client.fetchUserDetail('u'), [], { error: '资料响应格式异常' }],
  [
    'updateProfile',
    (client) => client.updateProfile('u', { name: '甲' }),
    { user: { ...user, signature: '在路上' } },
    { user, signature: '在路上', isFriend: undefined },
  ],
  [
    'putNotifyHidePeer',
    (client) => client.putNotifyHidePeer('p', true),
    { peerId: 'p' },
    { error: '设置响应格式异常' },
  ],
  [
    'renameGroup',
    (client) => client.renameGroup({ channelId: 'c', userId: 'u', name: '新' }),
    { channel: { name: '新', announcementTs: 5 } },
    { name: '新', announcement: undefined, announcementTs: 5 },
  ],
  [
    'renameGroup',
    (client) => client.renameGroup({ channelId: 'c', userId: 'u', name: '新' }),
    { channel: {} },
    { error: '改群名响应格式异常' },
  ],
  [
    'setAnnouncement',
    (client) => client.setAnnouncement('c', ''),
    {},
    { error: '群公告响应格式异常' },
  ],
  [
    'fetchAttachmentDownloadUrl',
    (client) => client.fetchAttachmentDownloadUrl('a'),
    { url: '/f' },
    { url: '/f', fileName: '' },
  ],
  [
    'fetchAttachmentDownloadUrl',
    (client) => client.fetchAttachmentDownloadUrl('a'),
    { url: '' },
    { error: '附件下载失败，请稍后重试' },
  ],
  ['openDm', (client) => client.openDm('u', 'v'), {}, { error: '发起私聊失败，请稍后重试' }],
  [
    'fetchPresenceSnapshot',
    (client) => client.fetchPresenceSnapshot(['a']),
    [{ agentId: 'a', state: 'executing' }, { state: 'online' }, 4],
    new Map([['a', expect.objectContaining({ state: 'executing' })]]),
  ],
  [
    'fetchHumanPresence',
    (client) => client.fetchHumanPresence(['u', 'v']),
    { u: 'online', v: 4 },
    new Map([['u', 'online']]),
  ],
])('%s reads its reply (%#)', async (_, call, reply, expected) => {
  const { outcome } = await exchange(call, reply);
  // `toMatchObject` checks the listed fields and lets others be there, which suits both errors and
  // larger result objects. It needs an object to compare, hence the cast from `unknown` and the
  // separate table for plain values.
  expect(outcome).toMatchObject(expected as object);
});

// These operations fall back to a plain value where the reply lacks what they look for, instead of
// rejecting. The values are read strictly: `changed: 1` is not taken for true, and 4.5 gift units
// count as 4.
test.each<[string, Call, unknown, unknown]>([
  ['checkPromoCode', (client) => client.checkPromoCode('c'), {}, ''],
  ['fetchGiftUnits', (client) => client.fetchGiftUnits(), { giftUnits: 4.5 }, 4],
  ['changePassword', (client) => client.changePassword('a', 'b'), { changed: 1 }, false],
  ['fetchMediaTicket', (client) => client.fetchMediaTicket(), { ticket: '' }, undefined],
  ['setFriendRemark', (client) => client.setFriendRemark('f', ''), { remark: '' }, undefined],
  ['createFriendRequest', (client) => client.createFriendRequest('u', 'v'), null, false],
  ['searchUserByAccount', (client) => client.searchUserByAccount('a'), null, undefined],
])('%s has a plain answer for a thin reply', async (_, call, reply, expected) => {
  const { outcome } = await exchange(call, reply);
  // `toBe` tells apart false, undefined and the empty string, which a check for mere falsiness
  // would let pass as one.
  expect(outcome).toBe(expected);
});

// `exchange` serves here twice with the same call: once with a usable reply and once with an empty
// `url`.
test('an upload is a form with the file under its name and type', async () => {
  // A Blob has a type but no name, so the name in the form can come only from the `name` argument.
  // Its three characters give the size of 3 checked below.
  const file = new Blob(['abc'], { type: 'image/png' });
  const upload: Call = (client) => client.uploadFile({ file, name: '图.png', userId: 'u' });
  const { request, outcome } = await exchange(upload, { url: '/f', size: 3, w: 'x' });
  const form = request?.body as FormData;
  // The array comparison fixes the order as well: `userId` comes before the file.
  expect([...form.keys()]).toEqual(['userId', 'file']);
  expect(form.get('file')).toMatchObject({ name: '图.png', type: 'image/png', size: 3 });
  // The type must be left unset, because a multipart body needs a boundary in that header, which
  // `fetch` writes itself when given a form.
  expect(request?.headers.has('Content-Type')).toBe(false);
  // The reply has no name, so the one given by the caller is used. A width of `'x'` is no number
  // and is read as undefined, and `mime` is not filled in from the Blob's own type.
  expect(outcome).toEqual({
    url: '/f',
    name: '图.png',
    size: 3,
    mime: undefined,
    w: undefined,
    h: undefined,
  });
  // An upload whose reply has an empty address is refused, since there would be nothing to refer
  // to the file by.
  expect((await exchange(upload, { url: '' })).outcome).toMatchObject({
    error: '上传响应格式异常',
  });
});

// Two requests are made, so `exchange`, which insists on one, cannot be used.
test('a new avatar is uploaded, then set', async () => {
  // The upload is the POST and gets an address; the other request gets the user whose profile was
  // changed.
  const { verbs, sent } = standInServer(({ method }) =>
    json(method === 'POST' ? { url: '/avatar' } : { user }),
  );
  await kelvoRestClient(verbs).uploadAvatar(new Blob(['abc']), 'u');
  expect(sent.map(({ url }) => url)).toEqual(['/api/upload', '/api/users/u']);
  // The address from the first reply must travel on into the second request, which shows that the
  // steps run one after the other.
  expect(sent[1]?.body).toEqual({ avatar: '/avatar' });
});

// The cursors run from none to `1`, then `2`, then `1` again. The third page therefore points back
// to the second, and reading has to stop there.
test('all organisations are read, and a cursor that comes again ends the list', async () => {
  // Pages are keyed by the cursor that asks for them; the first request carries no cursor and is
  // found under the empty string.
  const pages: Record<string, object> = {
    '': { orgs: [{ id: 'a' }], nextCursor: '1' },
    '1': { orgs: [{ id: 'b' }], nextCursor: '2' },
    '2': { orgs: [{ id: 'c' }], nextCursor: '1' },
  };
  const { verbs, sent } = standInServer(({ url }) =>
    json(pages[new URLSearchParams(url.split('?')[1]).get('cursor') ?? '']),
  );
  const orgs = await kelvoRestClient(verbs).listMyOrgs();
  expect(orgs.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  // Page `1` is not asked for a second time. Without the check for used cursors the loop would
  // never end with these pages.
  expect(sent).toHaveLength(3);
});
