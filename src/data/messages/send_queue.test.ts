import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { type Message, MessageReplyTo } from '../../protocol/message';
import { ClientMsgNewEnvelope, ClientMsgRejectedEnvelope } from '../../protocol/server_envelopes';
import { message, StandInCalls, StandInPreviews, settled } from '../testing/message_stand_ins';
import * as LocalMediaUrl from './local_media_url';
import { MessageRepository } from './message_repository';
import { replyPreviewOf } from './reply_snapshot';
import { SendQueue } from './send_queue';

interface Frame {
  readonly clientMsgId: string;
}

beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 1000 }));
afterEach(() => vi.useRealTimers());

function setUp() {
  const server = new StandInCalls();
  const messages = new MessageRepository(new StandInPreviews(), server.calls);
  const link = {
    memberId: 'me' as string | undefined,
    online: true as boolean | Promise<boolean>,
    suspected: 0,
    chosenSession: undefined as Promise<boolean> | undefined,
  };
  const frames: Frame[] = [];
  const warmed: string[] = [];
  const uploads: {
    name: string;
    done: (found?: { size?: number; w?: number; h?: number }) => Promise<void>;
    fail: (error?: Error) => Promise<void>;
  }[] = [];
  const queue = new SendQueue({
    memberId: () => link.memberId,
    memberName: () => '我',
    messages,
    sessions: {
      chosenSession: () => link.chosenSession && { scope: 'chosen', shown: link.chosenSession },
      chooseAgain: () => undefined,
    },
    sendFrame: (frame) => {
      if (link.online) frames.push(frame as Frame);
      return link.online;
    },
    suspectHalfOpen: () => {
      link.suspected++;
    },
    upload: ({ name }) =>
      new Promise((resolve, reject) => {
        const done = (found = {}) => {
          resolve({ url: `/files/${name}`, name, ...found });
          return settled();
        };
        const fail = (error = new Error('no network')) => {
          reject(error);
          return settled();
        };
        uploads.push({ name, done, fail });
      }),
    warm: (url) => warmed.push(url),
  });
  const confirm = (frame: Frame | undefined, id: string) =>
    messages.applyServerMessage(
      ClientMsgNewEnvelope.of({
        channelId: 'c',
        message: message(id, 2000),
        clientMsgId: frame?.clientMsgId,
      }),
    );
  const stateOf = (id: string | undefined) => messages.sendStateOf(id ?? '');
  /** Answers with the chat's newest page: the member's own messages of these ids, with what they say. */
  const answerWith = (page: Record<string, string>, values: Partial<Message> = {}) => {
    const copies = Object.entries(page).map(([id, text], index) =>
      message(id, Date.now() + index, { senderId: 'me', msgType: 'text', text, ...values }),
    );
    return server.next().answer(copies);
  };
  const load = async (...page: Parameters<typeof answerWith>) => {
    const loading = messages.history.refetchHistory('c');
    await answerWith(...page);
    await loading;
  };
  return { messages, queue, link, frames, warmed, uploads, confirm, stateOf, answerWith, load };
}

const picture = (size = 3) => ({
  channelId: 'c',
  file: new Blob([new Uint8Array(size)], { type: 'image/png' }),
  name: 'a.png',
  msgType: 'image' as const,
});

test('a text shows at once and goes out as one frame', () => {
  const { messages, queue, frames, confirm } = setUp();
  messages.own.appendLocalMessage(message('quoted', 5000, { senderName: '某人' }), {
    clientMsgId: 'q',
  });
  const outgoing = { channelId: 'c', text: 'hi', mentions: ['u'], replyToId: 'quoted' };
  const id = queue.send(outgoing);
  queue.send({ channelId: 'c', text: 'again', mentions: [] });
  const [first, second] = frames;
  expect(first).toEqual({
    kind: 'msg.send',
    ts: 1000,
    ...outgoing,
    clientMsgId: first?.clientMsgId,
  });
  expect(Object.keys(second ?? {})).toEqual(['kind', 'ts', 'channelId', 'text', 'clientMsgId']);
  expect(first?.clientMsgId).toMatch(/^c-1000-[0-9a-z]{6}$/);
  expect(id).toBe(`local-${first?.clientMsgId}`);
  // The clock is behind what the chat shows; the new messages stand last all the same.
  expect(messages.messagesOf('c')).toMatchObject([
    { id: 'quoted' },
    {
      id,
      ts: 5001,
      senderId: 'me',
      senderName: '我',
      replyTo: { id: 'quoted', preview: 'quoted' },
    },
    { text: 'again', ts: 5002, mentions: undefined },
  ]);
  confirm(first, 'm1');
  expect(messages.messagesOf('c').map((one) => one.id)).toContain('m1');
});

test('what is written for a session that is on its way goes there, or waits here to be sent again', async () => {
  const { messages, queue, link, frames, uploads, stateOf } = setUp();
  const choose = () => {
    let answer = (_: boolean) => {};
    link.chosenSession = new Promise((resolve) => {
      answer = resolve;
    });
    return (isShown: boolean) => {
      answer(isShown);
      return settled();
    };
  };
  const take = choose();
  queue.send({ channelId: 'c', text: 'for the new one' });
  expect([frames, messages.messagesOf('c')]).toMatchObject([[], [{ text: 'for the new one' }]]);
  await take(true);
  expect(frames).toMatchObject([{ text: 'for the new one' }]);

  const refuse = choose();
  const text = queue.send({ channelId: 'c', text: 'for another' });
  const image = queue.sendMedia(picture());
  await settled();
  await uploads[0]?.done();
  await refuse(false);
  expect([frames.length, stateOf(text), stateOf(image)]).toEqual([1, 'failed', 'failed']);
  link.chosenSession = undefined;
  queue.retry('c', text ?? '');
  expect([frames.length, stateOf(text)]).toEqual([2, 'sending']);
});

test('without a member nothing is sent or shown', async () => {
  const { messages, queue, link, frames } = setUp();
  link.memberId = undefined;
  expect(queue.send({ channelId: 'c', text: 'hi' })).toBeUndefined();
  expect(queue.sendMedia(picture())).toBeUndefined();
  const answer = { channelId: 'c', text: 'yes', decisionId: 'd', replyToId: 'm' };
  expect(await queue.sendDecisionAnswer(answer)).toEqual({ offline: false });
  expect([messages.messagesOf('c'), frames]).toEqual([[], []]);
});

test('a message without an answer fails after 10 s, and a late one still takes its place', () => {
  const { messages, queue, link, frames, confirm, stateOf } = setUp();
  const id = queue.send({ channelId: 'c', text: 'hi' });
  const answered = queue.send({ channelId: 'c', text: 'answered' });
  confirm(frames[1], 'm2');
  vi.advanceTimersByTime(9_999);
  expect([stateOf(id), stateOf(answered), link.suspected]).toEqual(['sending', undefined, 0]);
  vi.advanceTimersByTime(1);
  expect([stateOf(id), link.suspected]).toEqual(['failed', 1]);
  confirm(frames[0], 'm1');
  expect(messages.messagesOf('c').map((one) => one.id)).toEqual(['m1', 'm2']);
});

test('a failed message that history has goes, and only that one', async () => {
  const { messages, queue, link, frames, confirm, stateOf, load } = setUp();
  const send = (text: string) => queue.send({ channelId: 'c', text });
  const shown = () => messages.messagesOf('c').map(({ id }) => id);
  link.online = false;
  const neverLeft = send('在吗');
  link.online = true;
  const lost = send('好');
  const arrived = send('走得很慢');
  vi.advanceTimersByTime(10_000);
  // Written once more, and confirmed: history has this one, and not the one before.
  send('好');
  confirm(frames.at(-1), 'm2');
  const replaced: unknown[] = [];
  messages.changes.listen(({ echoId, messageId }) => echoId && replaced.push([echoId, messageId]));
  await load({ m1: '走得很慢', m2: '好', m3: '在吗' });
  expect([neverLeft, lost, arrived].map(stateOf)).toEqual(['failed', 'failed', undefined]);
  expect(shown().toSorted()).toEqual([neverLeft, lost, 'm1', 'm2', 'm3'].toSorted());
  expect(replaced).toEqual([[arrived, 'm1']]);
});

test('a message that history had before its time ran out does not fail', async () => {
  const { messages, queue, stateOf, load } = setUp();
  const id = queue.send({ channelId: 'c', text: '好' });
  await load({ m1: '好' });
  expect(stateOf(id)).toBe('sending');
  vi.advanceTimersByTime(10_000);
  expect(messages.messagesOf('c').map(({ id }) => id)).toEqual(['m1']);
});

test('what arrived on a link that is gone stands there once, as soon as history tells', async () => {
  const { messages, queue, frames, answerWith } = setUp();
  queue.send({ channelId: 'c', text: '好' });
  const settles: unknown[] = [];
  messages.own.watchSettle(frames[0]?.clientMsgId ?? '', (settle) => settles.push(settle));
  const lost = queue.send({ channelId: 'c', text: '走吧' });
  messages.history.invalidateHistory();
  const next = queue.send({ channelId: 'c', text: '到了' });
  await answerWith({ m1: '好' });
  expect(messages.messagesOf('c').map(({ id }) => id)).toEqual(['m1', lost, next]);
  expect(settles).toEqual([{ serverId: 'm1' }]);
});

test('what found no link is sent again as it was, a quote that is not held included', () => {
  const { queue, link, frames, stateOf } = setUp();
  link.online = false;
  const id =
    queue.send({ channelId: 'c', text: 'hi', mentions: ['u'], replyToId: 'long ago' }) ?? '';
  expect([stateOf(id), vi.getTimerCount()]).toEqual(['failed', 0]);
  link.online = true;
  queue.retry('c', id);
  queue.retry('c', id);
  expect(frames).toMatchObject([{ text: 'hi', mentions: ['u'], replyToId: 'long ago' }]);
  expect(`local-${frames[0]?.clientMsgId}`).toBe(id);
  expect(stateOf(id)).toBe('sending');
});

test('a file is uploaded first; a retry uploads only what is not there yet', async () => {
  const { messages, queue, link, frames, warmed, uploads, stateOf } = setUp();
  const id = queue.sendMedia({ ...picture(), w: 4, h: 5 }) ?? '';
  await settled();
  const url = () => messages.messagesOf('c')[0]?.media?.url ?? '';
  expect([LocalMediaUrl.unwrap(url()), messages.localFileOf(id)?.size]).toEqual([id, 3]);
  await uploads[0]?.fail();
  expect([stateOf(id), frames]).toEqual(['failed', []]);

  queue.retry('c', id);
  await settled();
  link.online = false;
  await uploads[1]?.done();
  expect([stateOf(id), url(), messages.localFileOf(id)]).toEqual([
    'failed',
    '/files/a.png',
    undefined,
  ]);

  link.online = true;
  queue.retry('c', id);
  const media = { url: '/files/a.png', name: 'a.png', size: 3, mime: 'image/png', w: 4, h: 5 };
  expect(frames).toMatchObject([{ msgType: 'image', media }]);
  expect([uploads.length, warmed]).toEqual([2, []]);
});

test.each([
  [413, '文件超过 200 MB', '文件超过 200 MB', 1],
  [415, 'HTTP 415', '不支持这种文件，没有发出', 1],
  [403, '没有权限', undefined, 2],
  [503, '服务器开小差了', undefined, 2],
])(
  'a file refused with %i %s is told as %s, and uploaded %i times after another tap',
  async (status, error, reason, count) => {
    const { messages, queue, uploads, stateOf } = setUp();
    const told: unknown[] = [];
    messages.rejections.listen(({ reason, stays }) => told.push([reason, stays]));
    const id = queue.sendMedia(picture()) ?? '';
    await settled();
    await uploads[0]?.fail(new KelvoApiError({ status, error }));
    expect(stateOf(id)).toBe('failed');
    expect(queue.retry('c', id)).toBe(reason === undefined);
    await settled();
    expect(uploads).toHaveLength(count);
    expect(told).toEqual(
      reason
        ? [
            [reason, true],
            [reason, true],
          ]
        : [],
    );
  },
);

test.each([
  ['made smaller by the server', { w: 30, h: 40 }, { w: 30, h: 40 }],
  ['measured there as it is stored, on its side', { w: 4000, h: 3000 }, { w: 3000, h: 4000 }],
])('a photo of 3000 by 4000, %s', async (_, found, shown) => {
  const { queue, frames, uploads } = setUp();
  queue.sendMedia({ ...picture(), w: 3000, h: 4000 });
  await settled();
  await uploads[0]?.done(found);
  expect(frames).toMatchObject([{ media: shown }]);
});

test('files reach a chat in the order in which they were sent, and stand in it meanwhile', async () => {
  const { messages, queue, frames, uploads, confirm } = setUp();
  const names = ['large.png', 'small.png', 'last.png'];
  for (const name of names) queue.sendMedia({ ...picture(), name });
  queue.sendMedia({ ...picture(), channelId: 'another', name: 'elsewhere.png' });
  await settled();
  expect(uploads.map(({ name }) => name)).toEqual(['large.png', 'elsewhere.png']);
  await uploads[0]?.done();
  // The server's time is later than that of the pictures which still wait.
  confirm(frames[0], 'm1');
  expect(messages.messagesOf('c').map(({ id, media }) => media?.name ?? id)).toEqual([
    'm1',
    'small.png',
    'last.png',
  ]);
  await uploads[2]?.fail();
  await uploads[3]?.done();
  expect(frames).toMatchObject([{ media: { name: 'large.png' } }, { media: { name: 'last.png' } }]);
});

test('words follow the file above them, but do not wait for a slow one for ever', async () => {
  const { messages, queue, frames, uploads, confirm } = setUp();
  const sent = () => frames.map((frame) => ('text' in frame && frame.text) || 'file');
  const shown = () => messages.messagesOf('c').map(({ text, media }) => media?.name ?? text);
  queue.sendMedia({ ...picture(), name: 'quick.png' });
  queue.send({ channelId: 'c', text: 'see above' });
  queue.send({ channelId: 'c', text: 'nice?' });
  queue.send({ channelId: 'another', text: 'elsewhere' });
  await settled();
  expect(sent()).toEqual(['elsewhere']);
  await uploads[0]?.done();
  expect(sent()).toEqual(['elsewhere', 'file', 'see above', 'nice?']);
  for (const [index, frame] of frames.entries()) confirm(frame, `m${index}`);

  queue.sendMedia({ ...picture(), name: 'slow.png' });
  const words = ['one', 'two', 'three'];
  for (const text of words.slice(0, 2)) queue.send({ channelId: 'c', text });
  await settled();
  vi.advanceTimersByTime(5_999);
  await settled();
  expect(frames).toHaveLength(4);
  vi.advanceTimersByTime(1);
  await settled();
  queue.send({ channelId: 'c', text: 'three' });
  expect(sent().slice(4)).toEqual(words);
  // As the others see it.
  expect(shown().slice(-4)).toEqual([...words, 'slow.png']);
});

test('while a link is being made, all that followed a file waits for it together', async () => {
  const { queue, link, frames, uploads, stateOf } = setUp();
  let stand = (_: boolean) => {};
  link.online = new Promise((resolve) => {
    stand = resolve;
  });
  const ids = [queue.sendMedia(picture())];
  for (const text of ['one', 'two']) ids.push(queue.send({ channelId: 'c', text }));
  await settled();
  await uploads[0]?.done();
  expect(frames).toMatchObject([{ msgType: 'image' }, { text: 'one' }, { text: 'two' }]);
  stand(false);
  await settled();
  expect(ids.map(stateOf)).toEqual(['failed', 'failed', 'failed']);
});

test('what cannot go out before another session is on show waits in its own to be sent again', async () => {
  const { messages, queue, link, frames, uploads, stateOf } = setUp();
  let scope = 'shop';
  messages.attachSessionHooks({ scopeOf: () => scope, absorbForeign: () => {} });
  const choosePlain = () => {
    link.chosenSession = Promise.resolve(true).then((isShown) => {
      scope = 'none';
      return isShown;
    });
  };
  const id = queue.sendMedia(picture());
  await settled();
  choosePlain();
  await uploads[0]?.done();
  expect([frames, stateOf(id)]).toEqual([[], 'failed']);
  link.chosenSession = undefined;
  scope = 'shop';
  queue.retry('c', id ?? '');
  expect([frames.length, stateOf(id)]).toEqual([1, 'sending']);

  link.online = false;
  const words = queue.send({ channelId: 'c', text: 'for the shop' });
  link.online = true;
  choosePlain();
  queue.retry('c', words ?? '');
  await settled();
  expect([frames.length, stateOf(words)]).toEqual([1, 'failed']);
});

test('an upload waits for what it is told to; a message that was dropped is not sent', async () => {
  const { messages, queue, frames, uploads } = setUp();
  const settledUploads: string[] = [];
  const firstDone = new Promise<void>((resolve) => {
    queue.sendMedia({ ...picture(), name: '1.png', onUploadSettled: resolve });
  });
  const second = queue.sendMedia({
    ...picture(),
    channelId: 'another',
    name: '2.png',
    startAfter: firstDone,
    onUploadSettled: () => settledUploads.push('2'),
  });
  await settled();
  expect(uploads.map(({ name }) => name)).toEqual(['1.png']);
  await uploads[0]?.fail();
  expect(uploads.map(({ name }) => name)).toEqual(['1.png', '2.png']);
  messages.own.dropLocalMessage(second ?? '');
  await uploads[1]?.done();
  expect([frames, settledUploads]).toEqual([[], ['2']]);
});

test.each([
  [25, true, 0],
  [25, false, 1],
  [20, true, 1],
])('an upload of %i MiB with capWarm %s is cached: %i', async (mib, capWarm, count) => {
  const { queue, warmed, uploads } = setUp();
  queue.sendMedia({ ...picture(), capWarm });
  await settled();
  await uploads[0]?.done({ size: mib * 1024 * 1024 });
  expect(warmed).toHaveLength(count);
});

test('an answer to a decision tells how it ended', async () => {
  const { messages, queue, link, frames, confirm } = setUp();
  const ids: string[] = [];
  const answer = {
    channelId: 'c',
    text: 'yes',
    decisionId: 'd',
    replyToId: 'asked',
    ask: '?',
    askerName: 'Agent',
    batchId: 'b',
    batchTotal: 2,
    onClientMsgId: (id: string) => ids.push(id),
  };
  link.online = false;
  expect(await queue.sendDecisionAnswer(answer)).toEqual({ offline: true });
  expect(messages.messagesOf('c')).toEqual([]);

  link.online = true;
  const taken = queue.sendDecisionAnswer(answer);
  await settled();
  expect(frames[0]).toMatchObject({
    replyToId: 'asked',
    decisionId: 'd',
    batchId: 'b',
    batchTotal: 2,
  });
  const replyTo = {
    id: 'asked',
    senderName: 'Agent',
    preview: '',
    msgType: 'text',
    decisionAsk: '?',
  };
  expect(messages.messagesOf('c')).toMatchObject([{ text: 'yes', replyTo }]);
  confirm(frames[0], 'm1');
  expect(await taken).toEqual({ offline: false, serverId: 'm1' });

  const refused = queue.sendDecisionAnswer(answer);
  await settled();
  const { clientMsgId } = frames[1] ?? {};
  const rejection = { channelId: 'c', clientMsgId, code: 'X', reason: 'no' };
  messages.applyRejected(ClientMsgRejectedEnvelope.of(rejection));
  expect(await refused).toEqual({ offline: false, reason: 'no' });

  const unanswered = queue.sendDecisionAnswer(answer);
  await settled();
  vi.advanceTimersByTime(10_000);
  const { lateServerId } = await unanswered;
  expect(messages.messagesOf('c').map(({ id }) => id)).toEqual(['m1']);
  confirm(frames[2], 'm3');
  expect(await lateServerId).toBe('m3');

  void queue.sendDecisionAnswer({ ...answer, reuseClientMsgId: ids[2] });
  expect(ids).toEqual([ids[0], ...frames.slice(0, 3).map((one) => one.clientMsgId), ids[2]]);
});

test('an answer to a decision that arrived without a word is known by history', async () => {
  const { messages, queue, load } = setUp();
  const answer = { channelId: 'c', text: 'yes', decisionId: 'd', replyToId: 'asked', ask: 'Now?' };
  const outcome = queue.sendDecisionAnswer(answer);
  await settled();
  vi.advanceTimersByTime(10_000);
  const arrived = vi.fn();
  void (await outcome).lateServerId?.then(arrived);
  const replyTo = (decisionAsk: string) => MessageReplyTo.of({ id: 'asked', decisionAsk });
  // The same message had asked something else, too.
  await load({ m1: 'yes' }, { replyTo: replyTo('Both?') });
  expect(arrived).not.toHaveBeenCalled();
  expect(messages.messagesOf('c').map(({ id }) => id)).toEqual(['m1']);
  await load({ m2: 'yes' }, { replyTo: replyTo('Now?') });
  expect(arrived).toHaveBeenCalledWith('m2');
});

test('a sign-out ends the waiting, and nothing of it is sent afterwards', async () => {
  const { messages, queue, link, frames, uploads } = setUp();
  queue.send({ channelId: 'c', text: 'hi' });
  const answer = { channelId: 'c', text: 'yes', decisionId: 'd', replyToId: 'm' };
  const outcome = queue.sendDecisionAnswer(answer);
  queue.sendMedia(picture());
  await settled();
  messages.clearOnLogout();
  queue.clearOnLogout();
  await uploads[0]?.done();
  expect(await outcome).toMatchObject({ offline: false });
  expect([frames.length, vi.getTimerCount(), link.suspected]).toEqual([2, 0, 0]);
});

test.each([
  [{ msgType: 'image' }, '[图片]'],
  [{ msgType: 'file', media: { url: '', name: 'report.pdf' } }, '[文件] report.pdf'],
  [{ msgType: 'file' }, '[文件]'],
  [{ text: `${'😀'.repeat(39)}ab` }, `${'😀'.repeat(39)}a`],
])('a quote of %j reads %s', (values, preview) => {
  expect(replyPreviewOf(message('m', 1, values as object))).toBe(preview);
});
