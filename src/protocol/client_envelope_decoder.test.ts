/*
 * Checks that JSON from the live link decodes into the envelope of its kind, however poor its
 * fields are. One list of kinds drives both the test of bare and null input and the test of which
 * kinds come unasked. The tables feed in unknown kinds and partial or ill-typed fields, and the
 * last test ties the kind to the static type.
 */
import { expect, test } from 'vitest';
import { decode, isPlannedS2c } from './client_envelope_decoder';

/**
 * Leaves out "memory.result", which has a reader but answers a command, so that the whole list can
 * be expected to pass `isPlannedS2c`.
 */
const kinds = [
  'identify.ack',
  'msg.new',
  'msg.patch',
  'msg.rejected',
  'msg.recalled',
  'msg.recalledBatch',
  'msg.purged',
  'msg.update',
  'message.updated',
  'channel.upsert',
  'channel.hidden',
  'channel.patch',
  'channel.member.updated',
  'friend.updated',
  'org.updated',
  'project.changed',
  'project.task.step',
  'project.task.note',
  'user.updated',
  'presence.human',
  'presence.update',
  'session.result',
  'session.event',
  'notify.prefs.updated',
  'decision.update',
];

test.each([...kinds, 'memory.result'])('%s is read even when nothing else is right', (kind) => {
  const bare = decode({ kind });
  expect(bare).toMatchObject({ kind, ts: 0, requestId: undefined });

  // The field names come from the decoded envelope, not from a list kept here. `kind` must stay
  // out: a null kind would overwrite the real one in the spread below and select the reader for
  // unknown kinds.
  const keys = Object.keys(bare).filter((key) => key !== 'kind');
  const nulls = Object.fromEntries(keys.map((key) => [key, null]));
  // Only a payload that is kept as it came can tell null from missing.
  const wasNull = 'cardPayload' in bare ? { cardPayload: null } : {};
  // Null has to give the same defaults as a missing field, and the unknown key `somethingNew` must
  // not reach the result.
  expect(decode({ kind, ...nulls, somethingNew: 1 })).toEqual({ ...bare, ...wasNull });
});

// Kinds match exactly, with no trimming and no change of case. "toString" guards against a lookup
// that would find inherited object members. A kind that is not text, such as 5, is reported as
// empty.
test.each([
  [{}, ''],
  [{ kind: 5 }, ''],
  [{ kind: 'Msg.new' }, 'Msg.new'],
  [{ kind: 'msg.new ' }, 'msg.new '],
  [{ kind: 'toString' }, 'toString'],
])('%j is of no known kind', (json, wireKind) => {
  // The fraction of `ts` is cut off, so 12.9 gives 12, while an empty `requestId` stays an empty
  // string. `toEqual` also fails if `more` is carried over.
  expect(decode({ ...json, ts: 12.9, requestId: '', more: 1 })).toEqual({
    kind: 'unknown',
    wireKind,
    ts: 12,
    requestId: '',
  });
});

test('planned kinds are those that the server sends unasked', () => {
  expect(kinds.filter(isPlannedS2c)).toEqual(kinds);
  expect(['memory.result', 'identify', ''].filter(isPlannedS2c)).toEqual([]);
});

// Text is not converted: "true" reads as false and "1700000000000" as 0. Lists lose their bad
// entries and keep the rest, so of five background totals only the one with count 2 stays. A
// notification peer whose `hidden` is "yes" is dropped whole, whereas false is kept as a real
// value.
test.each([
  [
    { kind: 'identify.ack', ok: 'true', ts: '1700000000000', requestId: 7 },
    { ok: false, ts: 0, requestId: undefined },
  ],
  [
    { kind: 'msg.new', message: [] },
    { channelId: '', message: expect.objectContaining({ id: '', senderType: 'human' }) },
  ],
  [
    { kind: 'msg.recalledBatch', messageIds: ['a', 3, 'b'], range: 'all' },
    { messageIds: ['a', 'b'], range: undefined },
  ],
  [
    { kind: 'msg.recalledBatch', range: { fromTs: 5 } },
    { messageIds: [], range: { fromTs: 5, fromSeq: 0 } },
  ],
  [
    { kind: 'msg.update', cardPatch: {}, cardPayload: [1] },
    { cardPatch: { baseVersion: 0 }, cardPayload: [1] },
  ],
  [
    { kind: 'channel.patch', channelId: 'c', unreadDirty: true },
    { name: undefined, lastMessage: undefined, memberCount: undefined, unreadDirty: true },
  ],
  [
    { kind: 'channel.patch', lastMessage: {} },
    { lastMessage: { msgType: 'text', status: 'done' } },
  ],
  [
    { kind: 'project.changed', taskCounts: { todo: 1 }, missionCounts: 3 },
    { taskCounts: { todo: 1 }, missionCounts: undefined },
  ],
  [{ kind: 'presence.human' }, { state: 'offline' }],
  [
    {
      kind: 'presence.update',
      backgroundTotals: [
        { kind: 'bash', count: 2 },
        { kind: '', count: 1 },
        { kind: 'bash', count: 1.5 },
        { kind: 'bash', count: 0 },
        7,
      ],
      backgroundWork: [
        { channelId: 'c', kind: 'bash', count: 1, startedAt: 0 },
        { channelId: 'c', kind: 'bash', count: 1, startedAt: 9.5 },
        { kind: 'bash', count: 1, startedAt: 9 },
      ],
    },
    {
      backgroundTotals: [{ kind: 'bash', count: 2 }],
      backgroundWork: [{ channelId: 'c', kind: 'bash', count: 1, startedAt: 9 }],
    },
  ],
  [
    { kind: 'presence.update', backgroundWork: [] },
    { backgroundWork: [], backgroundTotals: undefined },
  ],
  [
    { kind: 'session.result', sessions: [{}, 4] },
    { ok: false, sessions: [expect.objectContaining({ state: 'standby' })] },
  ],
  [
    { kind: 'session.event', event: { tool: { durationMs: 1500.7 } } },
    { event: { type: '', tool: { name: '', durationMs: 1500 } } },
  ],
  [
    { kind: 'notify.prefs.updated', hideDetail: 1, peer: { peerId: 'p', hidden: 'yes' } },
    { hideDetail: undefined, peer: undefined },
  ],
  [
    { kind: 'notify.prefs.updated', hideDetail: false, peer: { peerId: 'p', hidden: false } },
    { hideDetail: false, peer: { peerId: 'p', hidden: false } },
  ],
  [
    { kind: 'user.updated', user: { id: 'u', displayName: '', avatar: '' } },
    { user: { id: 'u', displayName: undefined, avatar: undefined } },
  ],
  [{ kind: 'decision.update', openDecisions: -3 }, { openDecisions: 0 }],
  [
    { kind: 'memory.result', entries: [{ id: 'm' }, 4] },
    { ok: false, entries: [expect.objectContaining({ id: 'm', createdAt: 0 })] },
  ],
])('%j', (json, expected) => {
  expect(decode(json)).toMatchObject(expected);
});

// If the kind were wrong, the expression would give false instead of the text, so the narrowing
// check also fails at run time.
test('the kind tells which fields there are', () => {
  const envelope = decode({ kind: 'msg.new', message: { text: '你好' } });
  // Compiles only because the comparison narrows.
  expect(envelope.kind === 'msg.new' && envelope.message.text).toBe('你好');
});
