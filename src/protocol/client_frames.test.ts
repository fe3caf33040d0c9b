/*
 * Compares each built frame with its exact JSON text, so that names, order and omissions all
 * count. A separate test feeds fixed draws into the request id to make its random part
 * predictable.
 */
import { expect, test } from 'vitest';
import {
  clientIdentifyEnvelope,
  clientMemoryCmdEnvelope,
  clientMsgSendEnvelope,
  clientReadMarkEnvelope,
  clientSessionCmdEnvelope,
  clientStateEnvelope,
} from './client_frames';
import { requestId } from './request_id';

const ts = 1;

// Several inputs list their fields out of order to show that the builder sets the order. An empty
// `text` and a `size` of 0 are sent, but an empty `cursor` or `aboutUserId` is left out.
test.each([
  [
    clientIdentifyEnvelope({ token: 't', memberId: 'm', ts }),
    '{"kind":"identify","ts":1,"memberId":"m","token":"t","pushFeatures":["cardPatch","channelPatch","recalledRange"]}',
  ],
  [
    clientStateEnvelope({ foreground: false, ts }),
    '{"kind":"client.state","ts":1,"foreground":false}',
  ],
  [
    clientSessionCmdEnvelope({ agentId: 'a', action: 'list', requestId: 'r', ts }),
    '{"kind":"session.cmd","ts":1,"requestId":"r","action":"list","agentId":"a"}',
  ],
  [
    clientSessionCmdEnvelope({
      scope: 'memory',
      channelId: 'c',
      agentId: 'a',
      action: 'reset',
      requestId: 'r',
      ts,
    }),
    '{"kind":"session.cmd","ts":1,"requestId":"r","action":"reset","agentId":"a","channelId":"c","scope":"memory"}',
  ],
  [
    clientMsgSendEnvelope({ clientMsgId: 'i', mentions: ['u'], text: '', channelId: 'c', ts }),
    '{"kind":"msg.send","ts":1,"channelId":"c","text":"","mentions":["u"],"clientMsgId":"i"}',
  ],
  [
    clientMsgSendEnvelope({
      decisionId: 'd',
      batchTotal: 2,
      batchId: 'b',
      replyToId: 'm',
      media: { size: 0, url: '/f' },
      msgType: 'image',
      clientMsgId: 'i',
      text: 'x',
      channelId: 'c',
      ts,
    }),
    '{"kind":"msg.send","ts":1,"channelId":"c","text":"x","clientMsgId":"i","msgType":"image","media":{"url":"/f","size":0},"replyToId":"m","batchId":"b","batchTotal":2,"decisionId":"d"}',
  ],
  [
    clientReadMarkEnvelope({ lastReadTs: 9, channelId: 'c', ts }),
    '{"kind":"read.mark","ts":1,"channelId":"c","lastReadTs":9}',
  ],
  [
    clientMemoryCmdEnvelope({
      limit: 50,
      cursor: '',
      aboutUserId: '',
      agentId: 'a',
      action: 'list',
      requestId: 'r',
      ts,
    }),
    '{"kind":"memory.cmd","ts":1,"requestId":"r","action":"list","agentId":"a","limit":50}',
  ],
])('a frame holds what is given, in the order of the wire: %j', (frame, json) => {
  // `JSON.stringify` drops undefined values silently, so the comparison of texts alone would not
  // notice a key left in the frame without a value.
  expect(Object.values(frame)).not.toContain(undefined);
  expect(JSON.stringify(frame)).toBe(json);
});

test('a request id ends in six characters drawn from the whole alphabet', () => {
  // Each draw picks a place among 36 characters, digits before letters: 0.27 × 36 is 9.72 and
  // gives "9", 0.28 × 36 is 10.08 and gives "a". The draws 0 and 0.999999 reach both ends.
  const draws = [0, 0.999999, 0.5, 0.27, 0.28, 0.1];
  expect(requestId('cw-', 1700, () => draws.shift() ?? 0)).toBe('cw-1700-0zi9a3');
});
