/*
 * Drives the channel repository with rows, badges and server envelopes, and checks both the state
 * it then shows and what it tells. Hooks and listeners write into the same array, so the order
 * between asking the server and announcing a change is checked too. A typical case puts rows in
 * with list, applies one event and reads channel c back. Later tests cover partly loaded lists,
 * readings that the server has not heard of, mentions and sign-out.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { type ChannelBadge, ChannelSummary } from '../../protocol/channel';
import { Message } from '../../protocol/message';
import {
  ClientChannelHiddenEnvelope,
  ClientChannelMemberUpdatedEnvelope,
  ClientChannelPatchEnvelope,
  ClientChannelUpsertEnvelope,
  ClientMsgNewEnvelope,
} from '../../protocol/server_envelopes';
import { ChannelRepository } from './channel_repository';

let repository: ChannelRepository;
/** Everything that the repository told of or asked for, in order. */
let told: string[];

const row = (values: Partial<ChannelSummary>) => ChannelSummary.of({ id: 'c', ...values });
/**
 * Replaces the loaded rows, as the set of ids to keep is empty. It tells row all, which is why
 * told is often emptied right after.
 */
const list = (...rows: Partial<ChannelSummary>[]) =>
  repository.setChannels(rows.map(row), new Set());
const shown = () => repository.channelOf('c');
const msgNew = (message: Partial<Message>, channelId = 'c') =>
  repository.applyMsgNew(
    ClientMsgNewEnvelope.of({ channelId, message: Message.of({ id: 'm', ...message }) }),
  );
const serverBadge = (badge: Partial<ChannelBadge>) =>
  repository.setBadge({ unread: 0, capped: false, ...badge });

beforeEach(() => {
  told = [];
  repository = new ChannelRepository(() => 'me');
  repository.attachWindowHooks({
    badgeStale: () => told.push('badge stale'),
    badgeShifted: () => {},
    wantRow: (id, head) => told.push(`want ${id}${head ? ' at the head' : ''}`),
    refreshRows: (ids) => told.push(`refresh ${ids}`),
    forgetRow: () => {},
  });
  repository.onRowRemoved = (id) => told.push(`removed ${id}`);
  repository.rowChanges.listen((id) => told.push(`row ${id ?? 'all'}`));
  repository.rowSetChanges.listen((ids) => told.push(`rows ${[...ids]}`));
  repository.hiddenChannels.listen((id) => told.push(`hidden ${id}`));
});

describe('a new message', () => {
  // 100 is the highest count a row reaches by messages, so a further one leaves it there. A late
  // message at 5 keeps the activity at 9 but still becomes the last message of this row.
  test.each<[string, Partial<ChannelSummary>, Partial<Message>, Partial<ChannelSummary>]>([
    [
      'of somebody counts',
      { unreadCount: 1, lastActiveTs: 5 },
      { senderId: 'ann', ts: 9 },
      { unreadCount: 2, lastActiveTs: 9 },
    ],
    [
      'of the member moves the row only',
      { unreadCount: 1, lastActiveTs: 5 },
      { senderId: 'me', ts: 9 },
      { unreadCount: 1, lastActiveTs: 9 },
    ],
    [
      'is the last that is counted',
      { unreadCount: 100 },
      { senderId: 'ann' },
      { unreadCount: 100 },
    ],
    [
      'that comes late does not turn the clock back',
      { lastActiveTs: 9 },
      { senderId: 'ann', ts: 5 },
      { lastActiveTs: 9 },
    ],
  ])('%s', (_, before, message, after) => {
    list(before);
    msgNew(message);
    expect(shown()).toMatchObject({ ...after, lastMessage: { id: 'm', ...message } });
  });

  test('counts once, however often the server sends it', () => {
    list({ unreadCount: 1 });
    // a comes again after b, so a check against the last message alone would count it twice. 1
    // unread and two new ones make 3, and b stays last.
    for (const [id, ts] of [
      ['a', 1],
      ['b', 2],
      ['a', 1],
      ['b', 2],
    ] as const) {
      msgNew({ id, ts, senderId: 'ann' });
    }
    expect(shown()).toMatchObject({ unreadCount: 3, lastMessage: { id: 'b' } });
  });

  test('in a chat that is not loaded asks for its row, and marks it when it mentions the member', () => {
    msgNew({ senderId: 'ann' }, 'far');
    // A mention of all counts as one of the member. The mark is kept by channel id, without a row,
    // so row far is told although the list stays empty.
    msgNew({ senderId: 'ann', mentions: ['all'] }, 'far');
    expect(told).toEqual([
      'badge stale',
      'want far at the head',
      'badge stale',
      'want far at the head',
      'row far',
    ]);
    expect(repository.isMentioned('far')).toBe(true);
    expect(repository.channels).toEqual([]);
  });

  test('replaces one row of many and leaves the others as they are', () => {
    list(...Array.from({ length: 500 }, (_, i) => ({ id: `c${i}` })));
    const before = repository.channels;
    msgNew({ senderId: 'ann' }, 'c250');
    // Unchanged rows must be the same objects, not equal copies; the comparison is by identity
    // against the list taken before the message.
    const changed = repository.channels.filter((channel, i) => channel !== before[i]);
    expect(changed.map(({ id }) => id)).toEqual(['c250']);
    expect(told).toEqual(['row all', 'row c250']);
  });
});

describe('the badge', () => {
  // The last number is the badge after the act, starting from 10: one message adds 1, reading,
  // muting or removing a row with 3 unread takes 3 off, and a mark without unread messages takes
  // 1.
  test.each<[string, Partial<ChannelSummary>, () => void, number]>([
    ['rises with a message', { unreadCount: 3 }, () => msgNew({ senderId: 'ann' }), 11],
    ['leaves muted chats out', { muted: true }, () => msgNew({ senderId: 'ann' }), 10],
    ['falls by what is read', { unreadCount: 3 }, () => repository.markChannelRead('c'), 7],
    ['counts a mark as one', { markedUnread: true }, () => repository.markChannelRead('c'), 9],
    ['loses a muted chat', { unreadCount: 3 }, () => repository.setMutedLocal('c', true), 7],
    ['loses a removed chat', { unreadCount: 3 }, () => repository.removeChannelLocal('c'), 7],
  ])('%s', (_, before, act, unread) => {
    list(before);
    serverBadge({ unread: 10 });
    act();
    expect(repository.totalUnread).toBe(unread);
  });

  test('can only be told by the server once it is capped, or when the rows go below it', () => {
    list({ unreadCount: 5 });
    serverBadge({ unread: 300 });
    // 300 is cut to 100 and marked as capped. Taking 5 from it would show 95 where 295 may be
    // left, so it stays and the server is asked.
    expect(repository.badge).toEqual({ unread: 100, capped: true });
    told = [];
    repository.markChannelRead('c');
    expect(repository.totalUnread).toBe(100);
    expect(told).toEqual(['badge stale', 'row c']);

    // The later activity time makes this row newer than the reading above; otherwise its 5 unread
    // would be taken as read already.
    list({ unreadCount: 5, lastActiveTs: 1 });
    serverBadge({ unread: 2 });
    told = [];
    repository.markChannelRead('c');
    // 2 less 5 would be below zero, so the badge stops at 0 and a fresh one is asked for.
    expect(repository.badge).toEqual({ unread: 0, capped: false });
    expect(told).toEqual(['badge stale', 'row c']);
  });

  test('is known from the first reading on, even of nothing', () => {
    expect(repository.badgeKnown).toBe(false);
    serverBadge({});
    serverBadge({});
    expect(repository.badgeKnown).toBe(true);
    expect(told).toEqual(['row all']);
  });
});

test('after a recall the server tells what is left unread, unless nothing was', () => {
  list({ unreadCount: 1 }, { id: 'read' });
  told = [];
  for (const id of ['c', 'read', 'far']) repository.applyRecall(id, 'm', 9);
  // Only c had something unread, so its row and the badge are asked for again. read has nothing to
  // lose, and far is not listed.
  expect(told).toEqual(['want c', 'badge stale']);
});

describe('a patch', () => {
  const preview = Message.of({ id: 'm5', ts: 5, text: 'five', senderType: 'agent' });
  // An announcement and its time belong together: yo comes without a time, so the 1 of the old
  // text goes. An activity time of 3 is ignored because the row is at 5 already.
  test.each<[string, Partial<ClientChannelPatchEnvelope>, Partial<ChannelSummary>]>([
    ['changes what it carries', { name: 'New', memberCount: 4 }, { name: 'New', memberCount: 4 }],
    ['keeps the rest', {}, { name: 'Old', avatar: 'a', announcement: 'hi', announcementTs: 1 }],
    [
      'replaces an announcement with its time',
      { announcement: 'yo' },
      { announcement: 'yo', announcementTs: undefined },
    ],
    ['never moves the row back', { lastActiveTs: 3 }, { lastActiveTs: 5 }],
  ])('%s', (_, patch, after) => {
    list({ name: 'Old', avatar: 'a', announcement: 'hi', announcementTs: 1, lastActiveTs: 5 });
    repository.applyChannelPatch(ClientChannelPatchEnvelope.of({ channelId: 'c', ...patch }));
    expect(shown()).toMatchObject(after);
  });

  // Against m5 at time 5, a preview wins by being newer or by recalling that same message. The
  // recall changes the status and keeps the text; other news of m5 is ignored, so a shortened text
  // can't replace the full one.
  test.each([
    [
      'a newer message is shown',
      { id: 'm6', ts: 6, text: 'six' },
      { id: 'm6', text: 'six', channelId: 'c' },
    ],
    ['an older one is not', { id: 'm4', ts: 4, text: 'four' }, preview],
    [
      'the same one recalled shows as recalled',
      { id: 'm5', status: 'recalled' },
      { ...preview, status: 'recalled' },
    ],
    ['the same one otherwise stays', { id: 'm5', text: 'cut short' }, preview],
    ['one without an id is none', { ts: 9 }, preview],
  ])('preview: %s', (_, lastMessage, after) => {
    list({ lastMessage: preview });
    const patch = { channelId: 'c', lastMessage };
    repository.applyChannelPatch(ClientChannelPatchEnvelope.fromJson(patch));
    expect(shown()?.lastMessage).toMatchObject(after);
  });

  test('asks for rows that it can not patch', () => {
    list({});
    told = [];
    const patch = (values: object) =>
      repository.applyChannelPatch(ClientChannelPatchEnvelope.fromJson(values));
    patch({ channelId: 'c', unreadDirty: true });
    patch({ channelId: 'far', name: 'Far' });
    patch({ channelId: 'far', unreadDirty: true });
    patch({ channelId: 'far', lastMessage: { id: 'm' } });
    // The first three come from c. For far, which is not listed, the unread flag makes the badge
    // stale, the message asks for the row, and the name alone asks for nothing.
    expect(told).toEqual(['want c', 'badge stale', 'row c', 'badge stale', 'want far at the head']);
  });
});

describe('an upsert', () => {
  const upsert = (channel: Partial<ChannelSummary>) =>
    repository.applyChannelUpsert(ClientChannelUpsertEnvelope.of({ channel: row(channel) }));

  test('replaces a listed row, without what it leaves out', () => {
    list({ name: 'Old', memberCount: 3, peerId: 'ann', projectId: 'p', projectName: 'P' });
    upsert({ name: 'New', status: 'dissolved' });
    expect(shown()).toMatchObject({
      name: 'New',
      status: 'dissolved',
      memberCount: 3,
      peerId: 'ann',
      projectId: 'p',
      projectName: 'P',
    });
  });

  // A row may have left the server before the reading reached it. With activity still at 5 its 3
  // unread are taken as read; activity at 6 or the member's own mark makes them count.
  test.each([
    ['nothing newer than the reading', { lastActiveTs: 5 }, 0],
    ['something newer', { lastActiveTs: 6 }, 3],
    ['a mark of the member', { lastActiveTs: 5, markedUnread: true }, 3],
  ])('after a reading here, with %s', (_, values, unreadCount) => {
    const batch = (late: Partial<ChannelSummary>) => repository.addRows([row(late)]);
    for (const arrive of [upsert, list, batch]) {
      list({ unreadCount: 3, lastActiveTs: 5 });
      repository.markChannelRead('c');
      arrive({ unreadCount: 3, ...values });
      expect(shown()?.unreadCount).toBe(unreadCount);
    }
  });

  test('that left before the row was read makes it be read again', () => {
    const messages = [4, 5].map((ts) => Message.of({ id: `m${ts}`, ts }));
    list({ lastMessage: messages[1] });
    told = [];
    upsert({ lastMessage: messages[1] });
    expect(told).toEqual(['row c']);
    // m4 is older than the m5 already shown, so this upsert is out of date and the row is asked
    // for again; m5 itself asks for nothing.
    upsert({ lastMessage: messages[0] });
    expect(told).toEqual(['row c', 'row c', 'want c']);
  });

  // With times 5 and 9 loaded, the row at 5 is the lower end. At the top with more below, 7 fits
  // in, but 4 might have unloaded rows above it. Away from the top, 10 is refused for the same
  // reason, and so is a row for an empty list.
  test.each([
    ['an empty list at its top', [], { atTop: true, hasMore: false }, 1, true],
    ['an empty list below its top', [], { atTop: false, hasMore: true }, 1, false],
    ['the whole list', [5, 9], { atTop: true, hasMore: false }, 1, true],
    ['the top, above its end', [5, 9], { atTop: true, hasMore: true }, 7, true],
    ['the top, below its end', [5, 9], { atTop: true, hasMore: true }, 4, false],
    ['the middle, above it', [5, 9], { atTop: false, hasMore: true }, 10, false],
    ['the middle, inside', [5, 9], { atTop: false, hasMore: true }, 7, true],
    ['the end, inside', [5, 9], { atTop: false, hasMore: false }, 1, true],
  ])('of a new chat, with %s loaded', (_, loaded, { atTop, hasMore }, lastActiveTs, listed) => {
    const rows = loaded.map((ts) => row({ id: `at ${ts}`, lastActiveTs: ts }));
    list(...rows);
    repository.setWindowEnds({ atTop, end: hasMore ? rows[0] : undefined });
    told = [];
    upsert({ lastActiveTs });
    expect(shown() !== undefined).toBe(listed);
    expect(told).toEqual(listed ? ['badge stale', 'refresh c', 'row c'] : ['badge stale']);
  });

  test('of a dissolved group that is not listed is ignored', () => {
    upsert({ status: 'dissolved' });
    expect(told).toEqual([]);
    expect(repository.channels).toEqual([]);
  });
});

describe('who leaves', () => {
  // me among those who left removes the row, hence the undefined. For somebody else the event's
  // count of 2 is taken. A dissolved group stays listed with its 3, even though the event names
  // me.
  test.each([
    ['the member', 'left', ['ann', 'me'], undefined],
    ['somebody else', 'left', ['ann'], 2],
    ['everybody', 'dissolved', ['me'], 3],
  ])('%s', (_, action, userIds, memberCount) => {
    list({ memberCount: 3 });
    const event = { channelId: 'c', action, userIds, memberCount: 2 };
    repository.applyMemberUpdated(ClientChannelMemberUpdatedEnvelope.fromJson(event));
    expect(shown()?.memberCount).toBe(memberCount);
  });

  test('a hidden chat goes and is announced; one that is not listed only counts no more', () => {
    list({});
    told = [];
    for (const channelId of ['far', 'c']) {
      repository.applyChannelHidden(ClientChannelHiddenEnvelope.fromJson({ channelId }));
    }
    expect(told).toEqual(['badge stale', 'badge stale', 'removed c', 'row c', 'hidden c']);
  });
});

describe('pages and batches', () => {
  test('a first page replaces the list, except for the rows to keep', () => {
    list({ id: 'a', name: 'old' }, { id: 'open' }, { id: 'gone' });
    // Being in the set does not shield a from the page: its new version wins. The set saves open,
    // which the page lacks, and gone is dropped.
    repository.setChannels([row({ id: 'a', name: 'new' })], new Set(['a', 'open']));
    expect(repository.channels.map(({ id, name }) => id + name)).toEqual(['anew', 'open']);
  });

  test('rows keep what a short answer leaves out; head rows need the top', () => {
    list({ memberCount: 3, peerId: 'ann', unreadCount: 2 });
    serverBadge({ unread: 2 });
    told = [];
    // Returns how many rows were not listed before. c goes from 2 to 5 unread and lifts the badge
    // by 3, while the 4 of new leave it alone.
    expect(repository.addRows([row({ unreadCount: 5 }), row({ id: 'new', unreadCount: 4 })])).toBe(
      1,
    );
    expect(shown()).toMatchObject({ memberCount: 3, peerId: 'ann', unreadCount: 5 });
    // The server's badge counts chats that are not loaded, too.
    expect(repository.totalUnread).toBe(5);
    expect(told).toEqual(['badge stale', 'rows c,new']);

    // Below the top, a head row would land above a stretch that is not loaded, so it is refused
    // and 0 comes back.
    repository.setWindowEnds({ atTop: false });
    expect(repository.addRows([row({ id: 'top' })], { head: true })).toBe(0);
    expect(repository.channelOf('top')).toBeUndefined();
  });

  test('a row keeps its newest message over those that came while it was read', async () => {
    const message = (orderSeq: number) =>
      Message.of({ id: `m${orderSeq}`, orderSeq, ts: orderSeq, senderId: 'ann' });
    list({ lastMessage: message(1) });
    // Asks while m1 is the last message; the reading and m2 then happen before the answer is put
    // in. since tells addRows when the asking began, and m2 must not cover the newer m3.
    const asked = repository.late.ask(Promise.resolve(row({ lastMessage: message(3) })));
    repository.markChannelRead('c');
    msgNew(message(2));
    const { answer, since } = await asked;
    repository.addRows([answer], { since });
    expect(shown()?.lastMessage?.id).toBe('m3');
  });

  test('open decisions leave out those whose dismissal the server has not heard of', () => {
    // Two dismissals in c are held back: 5 less 2 shows 3, and 1 less 2 shows 0, not -1. The shift
    // then starts from the shown 0, so one more decision shows as 1.
    repository.holdCountOf = (id) => (id === 'c' ? 2 : 0);
    list({ openDecisions: 5 });
    expect(repository.openDecisionsOf('c')).toBe(3);
    repository.applyOpenDecisions('c', 1);
    expect(repository.openDecisionsOf('c')).toBe(0);
    repository.shiftOpenDecisions('c', 1);
    expect(repository.openDecisionsOf('c')).toBe(1);
  });
});

test("a user's new name and picture reach the direct chats, told once", () => {
  list(
    { id: 'dm', channelType: 'dm', peerId: 'ann', name: 'Ann', avatar: 'old' },
    { id: 'other', channelType: 'dm', peerId: 'bob', name: 'Bob' },
    { id: 'group', peerId: 'ann', name: 'Group' },
  );
  told = [];
  repository.applyUserUpdated({ id: 'ann', displayName: undefined, avatar: undefined });
  repository.applyUserUpdated({ id: 'bob', displayName: 'Bob', avatar: undefined });
  expect(told).toEqual(['row all']);
  expect(repository.channelOf('dm')).toMatchObject({ name: 'Ann', avatar: undefined });
});

describe('the mark of a mention', () => {
  const mention = Message.of({ id: 'm', senderId: 'ann', mentions: ['me'], ts: 5, orderSeq: 5 });
  const later = Message.of({ id: 'n', senderId: 'bob', ts: 6, orderSeq: 6 });
  // Here told is a function that hides the array of the same name: it brings a row whose last
  // message is the mention.
  const told = (values: Partial<ChannelSummary>) =>
    repository.addRows([row({ lastMessage: mention, ...values })]);
  const readElsewhere = () => told({ unreadCount: 0 });
  const recall = () => repository.applyRecall('c', 'm', 9);

  // The steps run after the mention has arrived. A count of 0 clears the mark when the row's last
  // message reaches the mention; without a last message the row may be older, so the mark stays. A
  // recall of m clears it unless a second mention is left, and m arriving again after a reading
  // elsewhere does not bring it back.
  test.each<[does: string, steps: (() => void)[], isMentioned: boolean]>([
    ['stays while it is unread', [() => told({ unreadCount: 1 })], true],
    ['stays for a row that does not know of it', [() => told({ lastMessage: undefined })], true],
    ['goes when it was read on another device', [readElsewhere], false],
    ['is not there for later messages', [readElsewhere, () => msgNew(later)], false],
    ['goes when it is withdrawn, among other unread ones', [() => msgNew(later), recall], false],
    ['stays while another one is left', [() => msgNew({ ...mention, id: 'o' }), recall], true],
    [
      'does not come when it was read before its news',
      [readElsewhere, () => msgNew(mention)],
      false,
    ],
  ])('%s', (_, steps, isMentioned) => {
    list({});
    msgNew(mention);
    for (const step of steps) step();
    expect(repository.isMentioned('c')).toBe(isMentioned);
  });
});

test('a draft is kept until it is emptied', () => {
  repository.setDraft('c', 'hel');
  repository.setDraft('c', 'hel');
  repository.setDraft('c', '');
  expect(repository.draftOf('c')).toBe('');
  expect(told).toEqual(['row c', 'row c']);
});

test('a pin is dated, and undone with its date', () => {
  // The clock stands still at 777 so that the date of the pin is known.
  vi.useFakeTimers({ now: 777 });
  list({});
  repository.setPinnedLocal('c', true);
  expect(shown()).toMatchObject({ pinned: true, pinnedAt: 777 });
  repository.setPinnedLocal('c', false);
  expect(shown()).toMatchObject({ pinned: false, pinnedAt: undefined });
  vi.useRealTimers();
});

// Rows, badge, mention, draft and a local reading are filled first, since checking a state that
// was empty anyway would prove nothing.
test('nothing of one member is left for the next', () => {
  list({ unreadCount: 1 });
  serverBadge({ unread: 1 });
  msgNew({ senderId: 'ann', mentions: ['me'] });
  repository.setDraft('c', 'secret');
  repository.markChannelRead('c');
  repository.clearOnLogout();
  expect(repository.channels).toEqual([]);
  expect(repository.badgeKnown).toBe(false);
  expect(repository.syncSettled).toBe(false);
  expect(repository.draftOf('c')).toBe('');
  expect(repository.isMentioned('c')).toBe(false);
  // The reading that the last member did no longer hides anything.
  const channel = row({ unreadCount: 2 });
  repository.applyChannelUpsert(ClientChannelUpsertEnvelope.of({ channel }));
  expect(shown()?.unreadCount).toBe(2);
});
