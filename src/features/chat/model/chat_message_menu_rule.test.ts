/*
 * Checks tables of cases against the message menu and against the rules for recalling, stopping
 * and resetting. The menu cases start from one of two base sets of facts, override a few fields,
 * and compare the resulting groups as one string. The other tables call the governance rules
 * directly. Time is passed in as `nowMs`, so the age of a message is set by the test.
 */
import { expect, test } from 'vitest';
import { message } from '../../../data/testing/message_stand_ins';
import { ChannelSummary } from '../../../protocol/channel';
import { type Message, MessageMedia } from '../../../protocol/message';
import * as ChatMessageMenuRule from './chat_message_menu_rule';
import * as GovernanceRules from './governance_rules';

type Facts = Omit<ChatMessageMenuRule.ChatMessageMenuFacts, 'message' | 'nowMs'>;

const sentAt = 1_000_000;
const inGroup: Facts = { isDm: false, isMine: false, peerIsAgent: false, mediaReady: true };
/**
 * `isMine` stays false here, so the recall expected in this chat is of somebody else's message.
 */
const withAgent: Facts = { ...inGroup, isDm: true, peerIsAgent: true };
const file = (mime: string): Partial<Message> => ({
  msgType: 'file',
  text: '',
  media: MessageMedia.of({ mime }),
});

// In the expected string a space parts actions and a bar parts groups. Rollback is a group of its
// own after a plain text, but joins the general actions once a media group leads, as the captioned
// picture shows.
test.each<[string, Facts, Partial<Message>, string]>([
  ['a text to an agent', withAgent, {}, 'copy quote forward recall | rollback'],
  ['a text in a group', inGroup, {}, 'copy quote forward'],
  ['a text on its way', { ...withAgent, isMine: true }, { id: 'local-1' }, 'copy'],
  ['a text that failed', { ...withAgent, isFailed: true }, { id: 'local-1' }, 'copy delete'],
  ['a recalled text', inGroup, { status: 'recalled' }, 'copy quote'],
  ['a card', withAgent, { msgType: 'missionCard' }, 'quote recall'],
  [
    'a picture with a caption',
    withAgent,
    { msgType: 'image', media: MessageMedia.of({}) },
    'saveToAlbum share | copy quote forward recall rollback',
  ],
  [
    'a file without a place in the cache',
    { ...inGroup, mediaReady: false },
    file('application/pdf'),
    'quote forward',
  ],
  ['a document', inGroup, file('application/pdf'), 'saveAs share open | quote forward'],
  ['a film', inGroup, file('video/mp4'), 'saveAs share | quote forward'],
])('the menu of %s', (_, facts, values, menu) => {
  const shown = message('m', sentAt, values);
  const groups = ChatMessageMenuRule.groupsFor({ ...facts, message: shown, nowMs: sentAt });
  expect(groups.map((group) => group.join(' ')).join(' | ')).toBe(menu);
});

// Pins the limit as inclusive: 120000 ms still allows a recall, one millisecond more does not.
// Somebody else's message is refused at both ages.
test.each([
  [120_000, true],
  [120_001, false],
])('in a group the member can take back a message after %i ms: %s', (age, can) => {
  const facts = { message: message('m', sentAt), isDm: false, nowMs: sentAt + age };
  expect(GovernanceRules.canRecall({ ...facts, isMine: true })).toBe(can);
  expect(GovernanceRules.canRecall({ ...facts, isMine: false })).toBe(false);
});

test.each<[string, Partial<ChannelSummary>, string[], string[]]>([
  ['a direct chat', { channelType: 'dm', peerId: 'bot' }, ['bot'], ['bot']],
  ['a chat with oneself', { channelType: 'dm', peerId: 'me' }, [], []],
  ["somebody else's group", { creatorId: 'li' }, ['bot', 'bot2'], ['bot']],
  ['an own group', { creatorId: 'me' }, ['bot', 'bot2'], ['bot', 'bot2', 'idle']],
])('whom the member commands in %s', (_, fields, stop, reset) => {
  const row = ChannelSummary.of(fields);
  const isAgent = (id: string) => id !== 'li';
  const isBusy = (id: string) => id !== 'idle';
  const isMyAgent = (id: string) => id === 'bot';
  // In a group only `bot` and `bot2` can be stopped: `me` is the member, `li` is no agent and
  // `idle` is not busy. Resetting ignores busyness but depends on ownership, so `idle` appears in
  // the member's own group only.
  const busyIds = ['me', 'li', 'bot', 'bot2', 'idle'];
  const agentIds = ['bot', 'bot2', 'idle'];
  expect(GovernanceRules.stopTargets(row, { busyIds, isBusy, isAgent, myId: 'me' })).toEqual(stop);
  const targets = GovernanceRules.resetTargets(row, { agentIds, isAgent, isMyAgent, myId: 'me' });
  expect(targets).toEqual(reset);
});
