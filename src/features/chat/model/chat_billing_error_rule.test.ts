/*
 * Checks the billing error rules in the order a chat needs them: whether a message is such an
 * error, which error still stands, and which of the member's messages led to it. The last table
 * checks what can be done with that message. The small builders make messages by one agent, `bot`,
 * and by the member, `me`, and the tables override single fields.
 */
import { expect, test } from 'vitest';
import { message } from '../../../data/testing/message_stand_ins';
import type { Message } from '../../../protocol/message';
import * as ChatBillingErrorRule from './chat_billing_error_rule';

const minute = 60_000;
const text = '执行出错：积分余额不足，请充值后重试（INSUFFICIENT_CREDITS）';
/**
 * `values` is spread last, so a case can replace the sender or the type too.
 */
const agentSays = (id: string, values: Partial<Message> = {}) =>
  message(id, 100 * minute, { senderId: 'bot', senderType: 'agent', ...values });
const berr = (id: string, values: Partial<Message> = {}) => agentSays(id, { text, ...values });
const mine = (id: string, values: Partial<Message> = {}) =>
  message(id, 100 * minute, { senderId: 'me', ...values });

// The length is measured before trimming: a text padded to 97 characters is over the limit of 96
// and is refused, although its trimmed form would match. A few blanks around it do no harm.
test.each<[string, Message, string | undefined]>([
  ['the text', berr('e'), 'user'],
  [
    "the organisation's",
    berr('e', {
      text: '执行出错：企业积分余额不足，请联系企业管理员充值后重试（ORG_INSUFFICIENT_CREDITS）',
    }),
    'org',
  ],
  ['with blanks around it', berr('e', { text: ` ${text}\n` }), 'user'],
  ['with too many blanks', berr('e', { text: text.padEnd(97) }), undefined],
  ['with more text', berr('e', { text: `${text}。` }), undefined],
  ['of a person', berr('e', { senderType: 'human' }), undefined],
  ['still being written', berr('e', { status: 'streaming' }), undefined],
])('a billing error: %s', (_, said, kind) => {
  expect(ChatBillingErrorRule.kindOf(said)).toBe(kind);
});

// Both steps run as a pair. A recalled error is passed over in the search and also does not count
// as later speech, so `e` still stands; a newer error that was not recalled takes its place.
test.each<[string, Message[], string | undefined]>([
  ['alone', [berr('e')], 'e'],
  ['followed by the same agent', [berr('e'), agentSays('a')], undefined],
  [
    'followed by others and a recalled word',
    [berr('e'), mine('a'), agentSays('b', { status: 'recalled' })],
    'e',
  ],
  ['followed by another one', [berr('e'), berr('f')], 'f'],
  ['followed by a recalled one', [berr('e'), berr('f', { status: 'recalled' })], 'e'],
  ["of somebody else's agent", [berr('e', { senderId: 'bot2' })], undefined],
])('which error stands: %s', (_, messages, id) => {
  const index = ChatBillingErrorRule.lastBerrIndexOf(messages);
  const isMyAgent = (userId: string) => userId === 'bot';
  expect(ChatBillingErrorRule.activeBerrIdAt(messages, index, isMyAgent)).toBe(id);
});

/**
 * Fills the whole reach of 30 messages, so a message before them is the 31st back and is not
 * looked at.
 */
const others = Array.from({ length: 30 }, (_, i) => message(`o${i}`, 100 * minute));

// The errors are at minute 100, so a message at minute 70 is exactly 30 minutes old and still
// counts, while one millisecond more is too old. The expected values are ids compared with the
// trigger's text, so the cases rely on `message` using the id as the text.
test.each<[string, boolean, Message[], unknown]>([
  ['the last of mine', false, [mine('a'), mine('b'), message('c', 1), berr('e')], 'b'],
  [
    'the one that the agent replied to',
    false,
    [mine('a'), mine('b'), berr('e', { replyTo: { id: 'a' } as Message['replyTo'] })],
    'a',
  ],
  [
    "none when that is another's",
    false,
    [message('a', 1), mine('b'), berr('e', { replyTo: { id: 'a' } as Message['replyTo'] })],
    undefined,
  ],
  [
    'in a group the one that calls the agent',
    true,
    [mine('a', { mentions: ['all'] }), mine('b'), berr('e')],
    'a',
  ],
  ['else one of the last half hour', true, [mine('a', { ts: 70 * minute }), berr('e')], 'a'],
  ['not an older one', true, [mine('a', { ts: 70 * minute - 1 }), berr('e')], undefined],
  ['nor one further back', true, [mine('a'), ...others, berr('e')], undefined],
])('what led to the error: %s', (_, isGroup, messages, expected) => {
  // Has to be the very object in `messages`, since `resolveTrigger` finds its place with
  // `indexOf`; a copy would have nothing before it.
  const error = messages.at(-1) as Message;
  const trigger = ChatBillingErrorRule.resolveTrigger(error, { isGroup, myId: 'me', messages });
  // A trigger of kind `none` has no `text`, hence undefined.
  expect('text' in trigger ? trigger.text : undefined).toBe(expected);
});

// Outside a group the member's last message is taken without looking at mentions, so these cases
// vary only its content: the type decides between `resend` and `edit`, and an empty text gives
// `none` whatever the type.
test.each<[string, Partial<Message>, unknown]>([
  [
    'a text can be sent again',
    { text: 'x', mentions: ['bot'] },
    { kind: 'resend', text: 'x', mentions: ['bot'] },
  ],
  ['a caption can be written again', { text: 'x', msgType: 'image' }, { kind: 'edit', text: 'x' }],
  ['a picture alone can not', { text: '', msgType: 'image' }, { kind: 'none' }],
])('%s', (_, values, trigger) => {
  const messages = [mine('a', values), berr('e')];
  const error = messages[1] as Message;
  const chat = { isGroup: false, myId: 'me', messages };
  expect(ChatBillingErrorRule.resolveTrigger(error, chat)).toEqual(trigger);
});
