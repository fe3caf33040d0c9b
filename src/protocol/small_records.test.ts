/*
 * Feeds loose JSON to the readers of small protocol records and checks what they make of missing,
 * surplus and wrongly typed fields. In the first table a case names its reader by a key of one
 * lookup object, so a single test body serves records, lists and pages alike. Two further tables
 * cover the text line built from an organisation record, and the card that a message type and its
 * payload lead to.
 */
import { expect, test } from 'vitest';
import * as CardPayloadParser from './card_payload_parser';
import { DeviceView } from './device';
import { DmProjectSelection } from './dm_project';
import { PendingApprovalView } from './friend';
import { MeBadges, MyAutoCompactView, promoBackfillFromJson } from './my_settings';
import { MyNotifyPrefsView } from './notify_prefs';
import { orgLineText, UserOrgLine } from './organisation';
import { readPage } from './page';
import { GlobalSearchResult } from './search';
import { UserCard } from './user_card';
import { UserDetailResult } from './user_detail';

/**
 * The readers are taken off their records and later called as members of this object, so none of
 * them may rely on `this` being its record.
 */
const read = {
  userCard: UserCard.fromJson,
  userDetail: UserDetailResult.fromJson,
  approval: PendingApprovalView.fromJson,
  devices: DeviceView.listFromJson,
  autoCompact: MyAutoCompactView.fromJson,
  notifyPrefs: MyNotifyPrefsView.fromJson,
  promo: promoBackfillFromJson,
  badges: MeBadges.fromJson,
  projectSelection: DmProjectSelection.fromJson,
  search: GlobalSearchResult.fromJson,
  // `readPage` also needs the key of the list and the record of its items; binding both here gives
  // it the one-argument shape of the others.
  page: (json: unknown) => readPage(json, 'devices', DeviceView),
};

// A value of the wrong type counts as missing: the text 'true' leaves an optional flag undefined,
// and 1 leaves a plain flag false. Fractions are cut, so 65.5 gives 65. In the badges the 4 is
// dropped, the later entry for X replaces 2 with 5, and the text '3' counts as 0. The search case
// holds direction controls, which could make "gnp.apk" show as "kpa.png"; they are expected to be
// gone from the text.
test.each<[keyof typeof read, unknown, unknown]>([
  [
    'userCard',
    { deactivated: 'true', x: 1 },
    { id: '', memberType: 'human', deactivated: undefined },
  ],
  [
    'userDetail',
    { id: 'u', name: '甲', isFriend: 'true', orgLine: {} },
    { user: { id: 'u', name: '甲' }, isFriend: undefined, orgLine: { orgName: '', deptPath: [] } },
  ],
  ['approval', {}, { kind: 'friend_request', applicant: { id: '' }, targetAgent: undefined }],
  [
    'devices',
    [{ deviceId: '' }, {}, { deviceId: 'd', online: 1 }],
    [{ deviceId: 'd', online: false, selfOnline: undefined }],
  ],
  ['devices', { deviceId: 'd' }, []],
  ['autoCompact', [], { defaultPct: 80, agents: [], nextCursor: undefined }],
  [
    'autoCompact',
    { defaultPct: 65.5, agents: [{}, { agentId: 'a' }] },
    { defaultPct: 65, agents: [{ agentId: 'a', autoCompactPct: 0 }] },
  ],
  [
    'notifyPrefs',
    { hideDetail: 1, hiddenPeerIds: ['', 4, 'a', 'b'] },
    { hideDetail: false, hiddenPeerIds: ['a', 'b'] },
  ],
  ['promo', { state: 'open' }, { state: 'open', deadline: undefined }],
  ['promo', { state: 'bound', deadline: 4 }, { state: 'bound', code: '' }],
  ['promo', { state: 'closed' }, { state: 'hidden' }],
  ['promo', null, { state: 'hidden' }],
  [
    'badges',
    { orgPending: [{ orgId: 'X', n: 2 }, 4, { orgId: 'X', n: 5 }, { orgId: 'Y', n: '3' }] },
    {
      friendPending: 0,
      orgPending: new Map([
        ['X', 5],
        ['Y', 0],
      ]),
    },
  ],
  [
    'projectSelection',
    { options: [{ projectId: 'p', name: '网站' }], effectiveProjectId: 'p' },
    { hasOptions: true, effectiveProjectName: '网站' },
  ],
  [
    'projectSelection',
    { hasOptions: false, options: [{}] },
    { hasOptions: false, effectiveProjectName: undefined },
  ],
  [
    'search',
    { channels: [{}], timedOut: 1 },
    { channels: [{ channelType: 'dm' }], timedOut: false },
  ],
  [
    'search',
    { messages: [{ snippet: 'a\u202egnp.apk', message: { replyTo: { preview: 'b\u2066.pdf' } } }] },
    { messages: [{ snippet: 'agnp.apk', message: { replyTo: { preview: 'b.pdf' } } }] },
  ],
  ['page', { devices: [{ deviceId: 'd' }], nextCursor: 4 }, { items: [{}], nextCursor: undefined }],
  ['page', 'x', { items: [], nextCursor: undefined }],
])('%s from %j', (name, json, expected) => {
  // Objects may hold more fields than expected, but lists must agree in length, so `[{}]` demands
  // exactly one item and `[]` demands none.
  expect(read[name](json)).toMatchObject(expected as object);
});

// The record's own title wins over the fallback: 戊 is shown and 丁 is not. Parts that are missing
// leave no separator behind, so an empty record gives an empty line.
test.each([
  [{ orgName: '甲', deptPath: ['乙', '丙'] }, undefined, '甲 · 乙 · 丙'],
  [{ orgName: '甲', deptPath: ['乙'] }, '丁', '甲 · 乙 · 丁'],
  [{ orgName: '甲', title: '戊' }, '丁', '甲 · 戊'],
  [{}, undefined, ''],
])('the organisation line of %j with the title %j', (json, fallbackTitle, line) => {
  expect(orgLineText(UserOrgLine.fromJson(json), fallbackTitle)).toBe(line);
});

// An unknown text as queue reason falls back to 'busy', while a number counts as no reason at all.
// An expected `undefined` means that no card comes out, either because the payload is not a map or
// because the type 'text' has no card.
test.each<[string, unknown, object | undefined]>([
  ['approvalCard', {}, { cardType: 'approvalCard', state: '', applicant: { id: '' } }],
  ['projectTaskCard', { queueReason: 'soon' }, { queueReason: 'busy', autoStarted: undefined }],
  ['projectTaskCard', { queueReason: 4 }, { queueReason: undefined }],
  [
    'missionCard',
    { tasks: [{ queueReason: 'host_full' }, 4] },
    { tasks: [{ queueReason: 'host_full', autoStarted: false }] },
  ],
  [
    'system',
    { sysEvent: 'taskInputRequest' },
    { cardType: 'system', sysEvent: 'taskInputRequest' },
  ],
  ['missionCard', [], undefined],
  ['missionCard', null, undefined],
  ['text', {}, undefined],
])('a message of type %s with the payload %j', (msgType, payload, expected) => {
  const card = CardPayloadParser.parse(msgType, payload);
  if (expected) expect(card).toMatchObject(expected);
  else expect(card).toBeUndefined();
});
