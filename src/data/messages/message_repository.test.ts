import { expect, onTestFinished, test, vi } from 'vitest';
import type { Message } from '../../protocol/message';
import {
  ClientMessageUpdatedEnvelope,
  ClientMsgNewEnvelope,
  ClientMsgPatchEnvelope,
  ClientMsgPurgedEnvelope,
  ClientMsgRecalledBatchEnvelope,
  ClientMsgRecalledEnvelope,
  ClientMsgRejectedEnvelope,
} from '../../protocol/server_envelopes';
import {
  ids,
  message,
  messages,
  StandInCalls,
  StandInPreviews,
  settled,
} from '../testing/message_stand_ins';
import { MessageRepository } from './message_repository';

/** A repository whose chat "c" shows the session `scope`, with all that it tells. */
function setUp() {
  const previews = new StandInPreviews();
  const server = new StandInCalls();
  const repository = new MessageRepository(previews, server.calls);
  const sessions = { scope: undefined as string | undefined, foreign: [] as string[] };
  repository.attachSessionHooks({
    scopeOf: () => sessions.scope,
    absorbForeign: (_, foreign, scopeKey) => sessions.foreign.push(`${foreign.id} ${scopeKey}`),
  });
  const told: string[] = [];
  repository.changes.listen(({ type, messageId, echoId }) => {
    told.push([type, messageId, echoId && `was ${echoId}`].filter(Boolean).join(' '));
  });
  const shown = () => ids(repository.messagesOf('c'));

  async function load(page: readonly Message[]): Promise<void> {
    const loading = repository.history.refetchHistory('c');
    await server.next().answer(page);
    await loading;
    told.length = 0;
  }
  const receive = (one: Message, clientMsgId?: string) =>
    repository.applyServerMessage(
      ClientMsgNewEnvelope.of({ channelId: one.channelId, message: one, clientMsgId }),
    );
  const write = (clientMsgId: string, ts: number) =>
    repository.own.appendLocalMessage(message(`local-${clientMsgId}`, ts), { clientMsgId });
  const patch = (values: Partial<ClientMsgPatchEnvelope>) =>
    repository.applyPatch(ClientMsgPatchEnvelope.of({ channelId: 'c', messageId: 'r', ...values }));
  return { repository, previews, server, sessions, told, shown, load, receive, write, patch };
}

test("the server's copy takes the place of what the member wrote", () => {
  const { repository, told, shown, receive, write } = setUp();
  const settles: unknown[] = [];
  write('a', 10);
  write('b', 11);
  repository.own.watchSettle('a', (settle) => settles.push(settle));
  receive(message('m1', 20), 'a');
  expect(shown()).toBe('m1 local-b');
  expect([repository.sendStateOf('local-a'), repository.sendStateOf('local-b')]).toEqual([
    undefined,
    'sending',
  ]);
  expect(settles).toEqual([{ serverId: 'm1' }]);
  expect(told).toEqual(['append local-a', 'append local-b', 'patch m1 was local-a']);
});

test('a page that brought the copy first leaves it once', async () => {
  const { shown, load, receive, write } = setUp();
  write('a', 10);
  await load([message('m1', 9)]);
  expect(shown()).toBe('m1 local-a');
  receive(message('m1', 9), 'a');
  expect(shown()).toBe('m1');
});

test('a batch stays in its order while its copies come back', () => {
  const { repository, shown, receive, write } = setUp();
  for (const [index, id] of ['a', 'b', 'c'].entries()) write(id, 10 + index);
  repository.own.chainLocalOrder(['local-a', 'local-b', 'local-c']);
  receive(message('m1', 500), 'a');
  expect(shown()).toBe('m1 local-b local-c');
  expect(repository.messagesOf('c').map(({ ts }) => ts)).toEqual([500, 501, 502]);
});

test('a refused message leaves the chat and its preview, and its sender hears why', () => {
  const { repository, previews, shown, receive, write } = setUp();
  const heard: unknown[] = [];
  repository.rejections.listen(({ code, watched }) => heard.push([code, watched]));
  receive(message('m1', 1));
  for (const [index, id] of ['failed', 'a', 'b'].entries()) write(id, 10 + index);
  repository.own.markSendFailed('local-failed');
  repository.own.watchSettle('a', (settle) => heard.push(settle));
  const reject = (clientMsgId?: string) =>
    repository.applyRejected(
      ClientMsgRejectedEnvelope.of({ channelId: 'c', clientMsgId, code: 'X', reason: 'no' }),
    );
  reject('a');
  // Without an id it means the newest message on its way, and never one that failed before.
  reject();
  reject();
  expect(shown()).toBe('m1 local-failed');
  expect(previews.last.get('c')?.id).toBe('local-failed');
  expect(heard).toEqual([['X', true], { reason: 'no' }, ['X', false], ['X', false]]);
});

test('a reply grows by pieces in their order, each once, until it ends', () => {
  const { repository, previews, told, receive, patch } = setUp();
  const card = { version: 1 };
  receive(message('r', 1, { text: '', status: 'streaming', cardPayload: card }));
  for (const [seq, text] of [
    [1, 'a'],
    [3, 'b'],
    [3, 'b'],
    [2, 'x'],
  ] as const)
    patch({ seq, text });
  patch({ seq: 4, text: 'c', done: true, cardPayload: null, orderSeq: 7 });
  patch({ seq: 5, text: 'late' });
  patch({ messageId: 'unknown', seq: 1, text: 'x' });
  const expected = { text: 'abc', status: 'done', cardPayload: card, orderSeq: 7 };
  expect(repository.messagesOf('c')[0]).toMatchObject(expected);
  expect(previews.last.get('c')).toMatchObject(expected);
  expect(told).toEqual(['append r', 'patch r', 'patch r', 'patch r']);
});

test('a reply keeps what it has grown by when its beginning is told once more, unless it has begun anew', () => {
  const { repository, receive, patch } = setUp();
  const begin = (text: string) => receive(message('r', 1, { text, status: 'streaming' }));
  const shown = () => repository.messagesOf('c').map(({ text, status }) => `${text} ${status}`);
  begin('你');
  patch({ seq: 1, text: '好，' });
  begin('你');
  patch({ seq: 2, text: '今天' });
  begin('你');
  // What followed it may come twice, too.
  patch({ seq: 1, text: '好，' });
  expect(shown()).toEqual(['你好，今天 streaming']);
  begin('早');
  patch({ seq: 1, text: '上好', done: true });
  expect(shown()).toEqual(['早上好 done']);
  begin('早');
  expect(shown()).toEqual(['早上好 done']);
});

test('pieces of a reply that a page brought before them are not written twice', async () => {
  const { repository, receive, patch, load } = setUp();
  const reply = (text: string) => message('r', 1, { text, status: 'streaming' });
  receive(reply(''));
  patch({ seq: 1, text: '你好' });
  await load([reply('你好，今天天气')]);
  patch({ seq: 2, text: '，今天' });
  patch({ seq: 3, text: '天气很好' });
  patch({ seq: 4, text: '。', done: true });
  expect(repository.messagesOf('c')).toMatchObject([
    { text: '你好，今天天气很好。', status: 'done' },
  ]);
});

test.each([
  ['nothing has come since it was asked for', [], '我先看看日志', ['看看', '日志', '，再说']],
  ['it has more than has come', ['看看'], '我先看看日志', ['日志', '，再说']],
  ['it has less than has come', ['看看', '日志'], '我先看看', ['，再说']],
  ['a piece is like the last one that it has', [], '- 无\n- 无\n', ['- 无\n', '再说']],
])(
  'a page brings a reply half-written, and each piece is there once: %s',
  async (_, before, page, after) => {
    const { repository, server, patch } = setUp();
    const loading = repository.history.refetchHistory('c');
    let seq = 0;
    for (const text of before) patch({ seq: ++seq, text });
    await server.next().answer([message('r', 1, { text: page, status: 'streaming' })]);
    await loading;
    for (const text of after) patch({ seq: ++seq, text });
    patch({ seq: ++seq, text: '。', done: true });
    const text = page.startsWith('-') ? '- 无\n- 无\n- 无\n再说。' : '我先看看日志，再说。';
    expect(repository.messagesOf('c')).toMatchObject([{ text, status: 'done' }]);
  },
);

test.each([0, 1])(
  'a table that a page brought half-written has each of its equal rows as it comes, with a link %d pieces behind',
  async (behind) => {
    const { repository, patch, load } = setUp();
    const pieces = ['表：\n', ...Array.from({ length: 12 }, (_, i) => (i % 2 ? ' |\n' : '| 无'))];
    const first = (count: number) => pieces.slice(0, count).join('');
    const page = 6;
    await load([message('r', 1, { text: first(page), status: 'streaming' })]);
    for (let seq = page - behind; seq < pieces.length; seq++) {
      patch({ seq, text: pieces[seq] });
      expect(repository.messagesOf('c')[0]?.text).toBe(first(Math.max(page, seq + 1)));
    }
  },
);

test.each(['before', 'after'])(
  'the history is read once more, until it comes, when a reply has ended %s a page that has half of it',
  async (when) => {
    const { repository, server, patch } = setUp();
    const loading = repository.history.refetchHistory('c');
    const end = () => patch({ seq: 1, text: '哈哈', done: true });
    if (when === 'before') end();
    await server.next().answer([message('r', 1, { text: '哈哈哈哈', status: 'streaming' })]);
    await loading;
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    if (when === 'after') end();
    await server.next().fail();
    await vi.advanceTimersByTimeAsync(1000);
    await server.next().answer([message('r', 1, { text: '哈哈哈哈哈' })]);
    expect(repository.messagesOf('c')).toMatchObject([{ text: '哈哈哈哈哈', status: 'done' }]);
    expect(server.asked).toEqual([]);
  },
);

test('a recall marks every copy, and the preview of a message that is not held', () => {
  const { repository, previews, told, receive } = setUp();
  const recall = (messageId: string) =>
    repository.applyRecall(
      ClientMsgRecalledEnvelope.of({ channelId: 'c', messageId, byId: 'u', byName: '某人', ts: 9 }),
    );
  receive(message('m1', 1));
  repository.history.enterWindow('c', [message('m1', 1)]);
  previews.last.set('c', message('m2', 2));
  told.length = 0;
  recall('m1');
  recall('m2');
  const recalled = { id: 'm1', text: 'm1', status: 'recalled', recalledAt: 9 };
  expect(repository.messagesOf('c')).toMatchObject([recalled]);
  expect(repository.viewMessagesOf('c')).toMatchObject([recalled]);
  expect(repository.recalledByOf('c', 'm1')).toEqual({ byId: 'u', byName: '某人' });
  expect(previews.last.get('c')?.status).toBe('recalled');
  expect(told).toEqual(['patch m1']);
});

test.each([
  ['all that came after a place', { fromTs: 2, fromSeq: 1 }, 'm3 m4'],
  ['up to an end', { fromTs: 0, fromSeq: 0, toTs: 2, toSeq: 1 }, 'm1 m2'],
  ['half an end is none', { fromTs: 0, fromSeq: 0, toTs: 2 }, 'm1 m2 m3 m4'],
  ['another session', { fromTs: 0, fromSeq: 0, projectKey: 'p' }, 'p1'],
])('a range recalls %s', (_, range, expected) => {
  const { repository, receive, write } = setUp();
  receive(message('m1', 1));
  receive(message('m2', 2, { orderSeq: 1 }));
  receive(message('m3', 2, { orderSeq: 2 }));
  receive(message('m4', 3));
  receive(message('p1', 3, { projectKey: 'p' }));
  receive(message('after', 100));
  write('mine', 4);
  repository.applyRecallBatch(
    ClientMsgRecalledBatchEnvelope.fromJson({
      channelId: 'c',
      messageIds: ['after'],
      range,
      ts: 50,
    }),
  );
  const recalled = repository.messagesOf('c').filter(({ status }) => status === 'recalled');
  expect(ids(recalled)).toBe(expected);
});

test('live messages of another session go to the sessions', async () => {
  const { sessions, shown, load, receive } = setUp();
  sessions.scope = 'p';
  await load([message('p1', 1, { projectKey: 'p' })]);
  receive(message('p2', 2, { projectKey: 'p' }));
  receive(message('q1', 3, { projectKey: 'q' }));
  receive(message('m1', 4));
  expect(shown()).toBe('p1 p2');
  expect(sessions.foreign).toEqual(['q1 q', 'm1 none']);
});

test('a new copy replaces the old one; one of older history waits for its page', async () => {
  const { repository, told, load } = setUp();
  const update = (one: Message) =>
    repository.applyMessageUpdated(
      ClientMessageUpdatedEnvelope.of({ channelId: 'c', message: one }),
    );
  await load(messages(10, 12));
  update(message('m11', 11, { text: 'new' }));
  update(message('m5', 5));
  update(message('m13', 13));
  expect(repository.messagesOf('c').map(({ text }) => text)).toEqual(['m10', 'new', 'm12', 'm13']);
  expect(told).toEqual(['patch m11', 'append m13']);
});

test('a switch of session takes along what is not sent, and gives it back', async () => {
  const { repository, sessions, told, shown, load, receive, write } = setUp();
  sessions.scope = 'none';
  await load([message('m1', 1)]);
  write('plain', 10);
  repository.own.markSendFailed('local-plain');
  sessions.scope = 'p';
  await load([message('p1', 2, { projectKey: 'p' })]);
  write('project', 11);
  expect(shown()).toBe('p1 local-project');
  sessions.scope = 'none';
  await load([message('m1', 1)]);
  expect(shown()).toBe('m1 local-plain');
  expect(repository.sendStateOf('local-plain')).toBe('failed');

  // The server has it after all; nobody sees that, but it is not waiting any more.
  sessions.scope = 'p';
  await load([message('p1', 2, { projectKey: 'p' })]);
  receive(message('m2', 10), 'plain');
  expect([told, sessions.foreign]).toEqual([['reset was local-plain'], ['m2 none']]);
});

test('a session that does not load shows nothing of the one before', async () => {
  const { repository, server, sessions, shown, load } = setUp();
  sessions.scope = 'none';
  await load([message('m1', 1)]);
  sessions.scope = 'p';
  const loading = repository.history.refetchHistory('c');
  const failure = expect(loading).rejects.toThrow('no network');
  await server.next().fail();
  await failure;
  expect([shown(), repository.history.isHistoryLoaded('c')]).toEqual(['', false]);
});

test('of two loads the newer one counts, and both end with it', async () => {
  const { repository, server, shown } = setUp();
  const first = repository.history.refetchHistory('c');
  const second = repository.history.refetchHistory('c');
  const [old, current] = [server.next(), server.next()];
  await old.fail();
  expect(shown()).toBe('');
  await current.answer([message('new', 2)]);
  expect([await first, await second, shown()]).toEqual([true, true, 'new']);
});

test('an older load counts once all newer ones have failed', async () => {
  const { repository, server, shown } = setUp();
  const load = () => repository.history.refetchHistory('c').catch(() => 'failed');
  const loads = [load(), load(), load()];
  const [oldest, ...newer] = [server.next(), server.next(), server.next()];
  for (const one of newer) await one.fail();
  await oldest?.answer([message('m1', 1)]);
  expect([await Promise.all(loads), shown()]).toEqual([[true, 'failed', 'failed'], 'm1']);
});

test.each([
  ['sign-out', ({ repository }: ReturnType<typeof setUp>) => repository.clearOnLogout()],
  [
    'purge',
    ({ repository }: ReturnType<typeof setUp>) =>
      repository.applyPurged(ClientMsgPurgedEnvelope.of({ channelId: 'c' })),
  ],
])('no page of before a %s comes back after it', async (_, end) => {
  const world = setUp();
  const { repository, server, shown, load } = world;
  await load(messages(100, 149));
  const pages = [repository.history.refetchHistory('c'), repository.history.loadOlder('c')];
  end(world);
  while (server.asked.length > 0) await server.next().answer(messages(50, 99));
  expect([await Promise.all(pages), shown()]).toEqual([[false, undefined], '']);
  expect(repository.history.isHistoryLoaded('c')).toBe(false);
});

test('a sign-out ends every wait for an answer', () => {
  const { repository, told, write } = setUp();
  write('a', 1);
  told.length = 0;
  const settles: unknown[] = [];
  repository.own.watchSettle('a', (settle) => settles.push(settle));
  repository.clearOnLogout();
  expect([settles, told]).toEqual([[{}], []]);
});

test('older pages start from the oldest message of the server, one at a time', async () => {
  const { repository, server, shown, load, write } = setUp();
  write('old', 3);
  await load(messages(10, 12));
  const older = repository.history.loadOlder('c');
  expect(await repository.history.loadOlder('c')).toBeUndefined();
  const asked = server.next();
  expect(asked.args).toMatchObject([{ channelId: 'c', before: { id: 'm10' } }]);
  await asked.answer([...messages(8, 9), message('m10', 10)]);
  expect([await older, shown()]).toEqual([2, 'local-old m8 m9 m10 m11 m12']);
});

test('messages around one far back are shown until they reach the newest', async () => {
  const { repository, server, load } = setUp();
  const shown = () => ids(repository.viewMessagesOf('c'));
  repository.openChannel('c');
  await load(messages(151, 200));
  repository.history.enterWindow('c', messages(100, 101));
  const older = repository.history.loadOlderWindow('c');
  await server.next().answer([message('m99', 99)]);
  expect([await older, shown()]).toEqual([1, 'm99 m100 m101']);

  const full = repository.history.loadNewerWindow('c');
  await server.next().answer(messages(102, 151));
  expect([await full, repository.history.isWindowMode('c')]).toEqual([50, true]);
  const last = repository.history.loadNewerWindow('c');
  await server.next().answer(messages(152, 200));
  expect([await last, repository.history.isWindowMode('c')]).toEqual([49, false]);
  expect(shown()).toBe(ids(messages(99, 200)));
});

test('messages around one far back know what came while they were on their way', async () => {
  const { repository, server, shown, load, receive } = setUp();
  repository.openChannel('c');
  await load(messages(150, 199));
  const locate = async (answer: object) => {
    const window = repository.history.fetchContextWindow({
      channelId: 'c',
      messageId: 'm100',
      userId: 'u',
    });
    receive(message('reply', 300, { text: '', status: 'streaming' }));
    repository.applyRecall(ClientMsgRecalledEnvelope.of({ channelId: 'c', messageId: 'm100' }));
    await server.next().answer(answer);
    return (await window).messages;
  };
  repository.history.enterWindow(
    'c',
    await locate({ messages: messages(90, 110), hasMoreAfter: true }),
  );
  expect(repository.viewMessagesOf('c')[10]?.status).toBe('recalled');

  repository.history.exitWindow('c');
  const whole = await locate({ messages: messages(100, 199), hasMoreAfter: false });
  repository.history.prependHistory('c', whole);
  expect(shown()).toBe(`${ids(messages(100, 199))} reply`);
  expect(repository.messagesOf('c')[0]?.status).toBe('recalled');
});

test('a reply that grew while the link was broken ends the messages around one far back', async () => {
  const { repository, server, load, patch } = setUp();
  const shown = () => ids(repository.viewMessagesOf('c'));
  repository.openChannel('c');
  await load(messages(151, 200));
  const reply = message('r', 101, { text: 'a', status: 'streaming' });
  repository.history.enterWindow('c', [message('m100', 100), reply, message('m102', 102)]);
  repository.history.invalidateHistory();
  patch({ seq: 9, text: 'z', done: true });
  const newer = repository.history.loadNewerWindow('c');
  expect(shown()).toBe('m100 r m102');
  await server.next().answer(messages(151, 200));
  expect(shown()).toBe('m100');
  const asked = server.next();
  expect(asked.args).toMatchObject(['c', { id: 'm100' }]);
  await asked.answer([{ ...reply, text: 'a to z', status: 'done' }, ...messages(102, 200)]);
  await newer;
  expect(repository.viewMessagesOf('c')[1]).toMatchObject({ id: 'r', text: 'a to z' });
});

test('what the member reads ends before a reply that grew while the link was broken', async () => {
  const { repository, server, load, patch } = setUp();
  repository.openChannel('c');
  await load([...messages(1, 3), message('r', 4, { text: 'a', status: 'streaming' })]);
  repository.history.noteReadingBack('c', true);
  repository.history.invalidateHistory();
  patch({ seq: 9, text: 'z', done: true });
  await load(messages(51, 100));
  expect(ids(repository.viewMessagesOf('c'))).toBe('m1 m2 m3');
  expect(server.asked).toEqual([]);
});

test('messages around one far back that were on their way during a reconnect are asked for again', async () => {
  const { repository, server, load } = setUp();
  await load(messages(51, 100));
  const target = { channelId: 'c', messageId: 'm10', userId: 'u' };
  const around = repository.history.fetchContextWindow(target);
  repository.history.invalidateHistory();
  await server.next().answer({ messages: messages(9, 10), hasMoreAfter: false });
  await server.next().answer({ messages: messages(9, 11), hasMoreAfter: true });
  expect(await around).toEqual({ messages: messages(9, 11), hasMoreAfter: true });
});

test('messages around one far back go with their session', async () => {
  const { repository, server, sessions, load } = setUp();
  sessions.scope = 'p';
  await load([message('p1', 1, { projectKey: 'p' })]);
  sessions.scope = 'none';
  const loading = repository.history.refetchHistory('c').catch(() => false);
  await server.next().fail();
  await loading;
  repository.history.enterWindow('c', messages(1, 3));
  sessions.scope = 'p';
  await load([message('p1', 1, { projectKey: 'p' })]);
  expect(ids(repository.viewMessagesOf('c'))).toBe('p1');
});

test('a chat that was empty when its session changed hides no message that came meanwhile', async () => {
  const { sessions, repository, server, shown, load, receive, write } = setUp();
  const inProject = (n: number) => message(`p${n}`, n, { projectKey: 'p' });
  sessions.scope = 'p';
  await load([]);
  write('a', 1);
  sessions.scope = 'none';
  void repository.history.refetchHistory('c');
  receive(inProject(1), 'a');
  receive(inProject(2));
  sessions.scope = 'p';
  const loading = repository.history.refetchHistory('c');
  receive(inProject(3));
  await server.next().fail();
  await server.next().answer([inProject(3), inProject(4)]);
  await loading;
  // Paging back from there brings the second one.
  expect(shown()).toBe('p3 p4');
});

test('whoever reads what is held has not read what may be missing in it', async () => {
  const { repository, load, receive } = setUp();
  await load(messages(1, 3));
  repository.history.invalidateHistory();
  receive(message('m9', 9));
  expect([1, 2].map((unread) => repository.history.heldUntil('c', unread))).toEqual([9, 3]);
});

test('30 closed chats stay, and those with something unfinished besides', async () => {
  const { repository, receive } = setUp();
  const held = (channelId: string) => repository.messagesOf(channelId).length > 0;
  repository.openChannel('open');
  receive(message('a', 1, { channelId: 'open' }));
  receive(message('r', 1, { channelId: 'streams', status: 'streaming' }));
  repository.own.appendLocalMessage(message('local-x', 1, { channelId: 'unsent' }), {
    clientMsgId: 'x',
  });
  for (let n = 0; n < 31; n++) receive(message('a', 1, { channelId: `c${n}` }));
  expect(['open', 'streams', 'unsent', 'c2', 'c3'].map(held)).toEqual([
    true,
    true,
    true,
    false,
    true,
  ]);
});

test('a chat keeps its newest 100 messages once its last view closes', async () => {
  const { repository, shown, load } = setUp();
  repository.openChannel('c');
  repository.openChannel('c');
  await load(messages(1, 150));
  repository.closeChannel('c');
  expect(shown()).toBe(ids(messages(1, 150)));
  repository.closeChannel('c');
  await settled();
  expect(shown()).toBe(ids(messages(51, 150)));
});
