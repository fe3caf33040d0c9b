/*
 * Sets up the data layer with in-memory storage and a made-up login, loads 500 conversation rows,
 * and passes 10,000 events one by one through the decoder into the message and channel
 * repositories. Each event is timed by itself; the average, two percentiles and the number of
 * announced row changes are printed. The events are turned into text before any timing starts, so
 * making them costs nothing in the result.
 */
import { override, ProviderContainer } from '../src/core/providers';
import * as DataProviders from '../src/data/data_providers';
import * as PlatformProviders from '../src/data/platform_providers';
import { MemoryKeyValueStorage } from '../src/platform/key_value_storage';
import { ChannelSummary } from '../src/protocol/channel';
import { decode } from '../src/protocol/client_envelope_decoder';

/* 10,000 live events of every common kind into 500 loaded conversations: what one costs, from text to store. */

const chatCount = 500;
const eventCount = 10_000;

const container = new ProviderContainer([
  override(DataProviders.apiServer, 'http://bench.test'),
  override(DataProviders.authBootstrap, { memberId: 'me', token: 'token' }),
  override(PlatformProviders.storage, new MemoryKeyValueStorage()),
]);
const channels = container.get(DataProviders.channelRepository);
const messages = container.get(DataProviders.messageRepository);

const now = Date.now();
const rows = Array.from({ length: chatCount }, (_, n) =>
  ChannelSummary.of({ id: `c${n}`, name: `第 ${n} 个群`, lastActiveTs: now - n * 60_000 }),
);
// Set before the listener below is added, so that `renders` counts only changes during the run.
channels.setChannels(rows, new Set());

const frames = Array.from({ length: eventCount }, (_, n) => JSON.stringify(eventOf(n)));
let renders = 0;
channels.rowChanges.listen(() => {
  renders += 1;
});

const times = frames.map((frame) => {
  const begin = performance.now();
  // Parsing the JSON is part of the measured time.
  const envelope = decode(JSON.parse(frame));
  switch (envelope.kind) {
    // A new message goes to both repositories, a streamed piece only to the messages, a row change
    // only to the channels.
    case 'msg.new':
      messages.applyServerMessage(envelope);
      channels.applyMsgNew(envelope);
      break;
    case 'msg.patch':
      messages.applyPatch(envelope);
      break;
    case 'channel.patch':
      channels.applyChannelPatch(envelope);
      break;
  }
  return performance.now() - begin;
});

const sum = times.reduce((total, time) => total + time, 0);
const sorted = times.toSorted((a, b) => a - b);
/**
 * Times are in milliseconds, so 1000 turns them into µs. A share of 0.99 reads index 9,900 of the
 * sorted times.
 */
const part = (share: number) => ((sorted[Math.floor(eventCount * share)] ?? 0) * 1000).toFixed(0);
console.log(
  `${eventCount} events in ${sum.toFixed(0)} ms: ${((sum / eventCount) * 1000).toFixed(0)} µs each,`,
  `half below ${part(0.5)} µs, 99 of 100 below ${part(0.99)} µs; ${renders} rows changed`,
);
container.dispose();

/** Half new messages, the rest pieces of a streamed answer and changed list rows. */
function eventOf(n: number): object {
  const channelId = `c${(n * 37) % chatCount}`;
  const ts = now + n;
  // Of every four events, remainders 0 and 2 are new messages, 1 is a row change and 3 a piece.
  if (n % 4 === 1) {
    return { kind: 'channel.patch', ts, channelId, lastActiveTs: ts, memberCount: 3 + (n % 50) };
  }
  const message = { id: `m${n}`, channelId, senderId: 'u', senderName: '周宁', ts, orderSeq: n };
  if (n % 4 === 3) {
    // The piece belongs to the message sent just before it, so that one must already be stored.
    // Event 3 continues m2, which went to c74 (2 * 37), not to event 3's own c111.
    const messageId = `m${n - 1}`;
    const streamed = `c${((n - 1) * 37) % chatCount}`;
    return { kind: 'msg.patch', ts, channelId: streamed, messageId, seq: 1, text: '，然后继续' };
  }
  return { kind: 'msg.new', ts, channelId, message: { ...message, text: '这一版可以发了' } };
}
