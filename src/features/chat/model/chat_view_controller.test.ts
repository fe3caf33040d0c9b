/*
 * Drives a chat controller inside a TestChat world and checks its row keys, deltas and history
 * state. The order within a test matters: it starts an operation without awaiting it, takes the
 * pending request with `world.server.next()`, answers or fails that, and awaits the operation
 * afterwards. `settled()` stands between an event and the checks of what follows from it. The
 * shared `world` is made anew before each test, and tests about sessions replace it with a direct
 * chat before they open the controller.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { message, messages, settled } from '../../../data/testing/message_stand_ins';
import { DmProjectSelection } from '../../../protocol/dm_project';
import { GuideAgentLite } from '../../../protocol/guide_agent';
import {
  ClientMsgPurgedEnvelope,
  ClientMsgRejectedEnvelope,
} from '../../../protocol/server_envelopes';
import { TestChat } from '../testing/test_chat';
import type { ChatViewDelta } from './chat_item_vms';
import type { ChatViewController } from './chat_view_controller';

/**
 * Months count from zero, so this is 15 January 2025, local time. It lies twelve hours before
 * midnight, which the test of the next day builds on.
 */
const noon = new Date(2025, 0, 15, 12).getTime();
let world: TestChat;

beforeEach(() => {
  // The clock is faked before the world is made, so whatever reads the time there sees noon.
  // Timing functions that are not listed stay real.
  vi.useFakeTimers({ now: noon, toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  world = new TestChat();
});
afterEach(() => {
  vi.useRealTimers();
});

const keysOf = (chat: ChatViewController) => chat.keys.value.join(' ');
const textOf = (chat: ChatViewController, id: string) =>
  chat.messageRows.get(`msg-${id}`)?.value.message.text;
/**
 * Notes each delta as a short line and leaves out empty parts: an own new message reads `append
 * <id> mine`, a reset without an id just `reset`. Deltas from before the call are not heard, so
 * call it once the chat is in its starting state.
 */
function deltasOf(chat: ChatViewController): string[] {
  const deltas: string[] = [];
  chat.deltas.listen(({ type, messageId, appendedIsMine }: ChatViewDelta) => {
    deltas.push([type, messageId, appendedIsMine && 'mine'].filter(Boolean).join(' '));
  });
  return deltas;
}

test('opens a chat: loading, its messages, the read mark', async () => {
  const chat = world.open();
  const opening = chat.history.ensureHistory();
  expect(chat.history.historyLoading.value).toBe(true);
  await settled();
  await world.server.next().answer(messages(1, 3));
  await opening;
  expect(chat.history.historyLoading.value).toBe(false);
  // The first message has none before it and so gets a separator; the next two follow within
  // `foldTime` and get none.
  expect(keysOf(chat)).toBe('sep-m1 msg-m1 msg-m2 msg-m3');
  expect(world.readMarks).toEqual(['c']);
});

test('until the first page has come, only what the member writes shows', async () => {
  const chat = world.open();
  const deltas = deltasOf(chat);
  const opening = chat.history.ensureHistory();
  await settled();
  world.arrive(message('m4', 4));
  world.agentDoes('agent_a', { state: 'executing', busyChannelIds: ['c'] });
  await settled();
  // Neither the message nor the busy agent may make a row or a delta while the first page is still
  // on its way.
  expect([keysOf(chat), deltas]).toEqual(['', []]);

  chat.writing.send({ text: '在' });
  await settled();
  expect(keysOf(chat)).toContain('msg-local-');
  const [sent] = world.frames;
  // The client's id ties the server's copy to the message written here, whose first page is still
  // unanswered.
  world.arrive(message('m5', 5, { senderId: 'me', text: '在' }), sent?.clientMsgId);
  await settled();
  expect(keysOf(chat)).toContain('msg-m5');
  await world.server.next().answer(messages(1, 3));
  await opening;
  // A string given to toMatch is looked for as a part, so the five messages must be adjacent while
  // rows before and after them are left open.
  expect(keysOf(chat)).toMatch('msg-m1 msg-m2 msg-m3 msg-m4 msg-m5');
});

test('a chat that could not be loaded says so, and loads at the next try', async () => {
  const chat = world.open();
  const opening = chat.history.ensureHistory();
  await settled();
  await world.server.next().fail();
  await opening;
  expect(chat.history.historyFailed.value).toBe(true);
  // The failure is cleared as soon as the new try starts, before the server has answered it.
  const again = chat.history.ensureHistory();
  expect(chat.history.historyFailed.value).toBe(false);
  await settled();
  await world.server.next().answer([]);
  await again;
  expect([chat.history.historyFailed.value, chat.history.historyLoading.value]).toEqual([
    false,
    false,
  ]);
});

test('who is let into the group again has its messages, where they were refused before', async () => {
  const chat = world.open();
  const opening = chat.history.ensureHistory();
  await settled();
  // The member leaves while the request is pending, so its failure and the notice come together.
  world.channels.applyLeft('c');
  await world.server.next().fail();
  await opening;
  expect([chat.history.historyFailed.value, chat.notice.value.kind]).toEqual([true, 'left']);
  // The row coming back is enough to start the reading: nothing calls ensureHistory a second time.
  world.setRow({});
  await settled();
  await world.server.next().answer([message('m4', 4)]);
  await settled();
  expect([keysOf(chat), chat.history.historyFailed.value]).toEqual(['sep-m4 msg-m4', false]);
});

test('an open chat whose history was wiped is read anew, also after a failure', async () => {
  const chat = await world.openWith(messages(1, 3));
  world.messages.applyPurged(ClientMsgPurgedEnvelope.of({ channelId: 'c' }));
  await settled();
  // The wipe empties the rows and starts a new reading by itself, hence loading is true without a
  // call from the page.
  expect([keysOf(chat), chat.history.historyLoading.value]).toEqual(['', true]);
  await world.server.next().fail();
  await settled();
  expect(chat.history.historyFailed.value).toBe(true);
  // The retry after the failure hangs on a timer, which stands still until the faked clock is
  // moved.
  await vi.advanceTimersByTimeAsync(1000);
  await settled();
  await world.server.next().answer([message('m4', 4)]);
  await settled();
  expect([keysOf(chat), chat.history.historyFailed.value]).toEqual(['sep-m4 msg-m4', false]);
});

test('pages back until nothing is older', async () => {
  const chat = await world.openWith(messages(10, 12));
  const paging = chat.history.loadOlderIfNeeded();
  // A second call while a page is under way returns false at once, and the single answer below
  // serves the first call. The status row on top stands for the page that is loading.
  expect(await chat.history.loadOlderIfNeeded()).toBe(false);
  expect(keysOf(chat)).toBe('top-status sep-m10 msg-m10 msg-m11 msg-m12');
  await world.server.next().answer(messages(8, 9));
  expect(await paging).toBe(true);
  expect(keysOf(chat)).toBe('sep-m8 msg-m8 msg-m9 msg-m10 msg-m11 msg-m12');

  // An empty page proves that the start is reached: `top-end` takes the top, and later calls
  // return false without asking the server.
  const last = chat.history.loadOlderIfNeeded();
  await world.server.next().answer([]);
  expect(await last).toBe(false);
  expect(keysOf(chat)).toMatch(/^top-end sep-m8/);
  expect(await chat.history.loadOlderIfNeeded()).toBe(false);
  expect(world.server.asked).toEqual([]);

  // Reading the newest page again, as each reconnect does, brings nothing older.
  const refetch = world.messages.history.refetchHistory('c');
  await world.server.next().answer(messages(8, 13));
  await refetch;
  expect(keysOf(chat)).toMatch(/^top-end sep-m8/);
});

test('after a failed page the next one waits, unless the member asks for it', async () => {
  const chat = await world.openWith(messages(10, 12));
  const failing = chat.history.loadOlderIfNeeded();
  await world.server.next().fail();
  expect(await failing).toBe(false);
  expect([chat.history.olderState.value, chat.keys.value[0]]).toEqual(['failed', 'top-status']);
  // This moves the clock but fires no timers. At 2999 ms after the failure the automatic load is
  // still held back, whereas retryOlder asks at once.
  vi.setSystemTime(noon + 2999);
  await chat.history.loadOlderIfNeeded();
  expect(world.server.asked).toEqual([]);
  const retry = chat.history.retryOlder();
  await world.server.next().answer(messages(9, 9));
  expect(await retry).toBe(true);
});

test.each([
  ['a page', (paging: ReturnType<TestChat['server']['next']>) => paging.answer([])],
  ['a failure', (paging: ReturnType<TestChat['server']['next']>) => paging.fail()],
])('%s that lands after a switch of session changes nothing', async (_, land) => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({ hasOptions: true });
  const chat = await world.openWith(messages(10, 12));
  const paging = chat.history.loadOlderIfNeeded();
  // The old request is taken before the switch makes its own; otherwise the next call to `next()`
  // would hand out the wrong one.
  const older = world.server.next();
  await world.sessions.switchSession('c', 'p1');
  const switching = world.sessions.performSessionSwitch('c');
  await world.server.next().answer(messages(100, 149, { projectKey: 'p1' }));
  await switching;
  await land(older);
  // Page and failure end alike: the result is false and the state is idle, not `failed`, since the
  // request belongs to the session that was left.
  expect(await paging).toBe(false);
  expect(chat.history.olderState.value).toBe('idle');
  // The page from m100 to m149 holds 50 messages, a full one, so no `top-end` comes before the
  // separator.
  expect(chat.keys.value.slice(0, 2)).toEqual(['sep-m100', 'msg-m100']);
});

// A page of 50 is full and leaves open whether anything older exists; 49 is short, so the start is
// known without another request.
test.each([
  [49, true],
  [50, false],
])('the session of a project with %i messages shows its start: %s', async (count, isWhole) => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({
    hasOptions: true,
    effectiveProjectId: 'p1',
    effectiveProjectName: '官网',
  });
  const chat = await world.openWith(messages(1, count, { projectKey: 'p1' }));
  await settled();
  expect(chat.keys.value[0] === 'top-end').toBe(isWhole);
  expect(chat.sessionProjectName).toBe('官网');
});

test('a message of somebody else is told of once the rows are there', async () => {
  const chat = await world.openWith(messages(1, 3));
  const seen: unknown[] = [];
  chat.deltas.listen(({ type, messageId }) => {
    // Keys and index are read inside the listener, which shows that the rows are published before
    // the delta goes out.
    seen.push([type, messageId, chat.keys.value.at(-1), chat.firstChangedIndex]);
  });
  world.arrive(message('m4', 4));
  expect(seen).toEqual([]);
  await settled();
  // The keys sep-m1, msg-m1, msg-m2 and msg-m3 stay at 0 to 3, so the first changed index is 4.
  expect(seen).toEqual([['append', 'm4', 'msg-m4', 4]]);
});

test('a message of the member counts as new when it is written, not when the server has it', async () => {
  const chat = await world.openWith(messages(1, 3));
  const deltas = deltasOf(chat);
  chat.writing.saveDraft('hello');
  // Sending trims the text and clears the draft that was saved for it.
  const localId = chat.writing.send({ text: ' hello ' });
  await settled();
  expect(chat.messageRows.get(`msg-${localId}`)?.value).toMatchObject({
    senderKind: 'me',
    sendState: 'sending',
  });
  expect(chat.writing.initialDraft).toBe('');
  const { text, clientMsgId } = world.frames[0] ?? { text: '', clientMsgId: '' };
  world.arrive(message('m9', noon, { senderId: 'me', text }), clientMsgId);
  await settled();
  expect(textOf(chat, 'm9')).toBe('hello');
  // Three loaded messages and one own: the server's copy replaced the local row instead of adding
  // a fifth.
  expect(chat.messageRows.size).toBe(4);
  expect(deltas).toEqual([`append ${localId} mine`, 'patch m9']);
  // The key has changed to the server's id, but viewIdOf leads back to the local one, so a view
  // keyed by it is kept.
  expect(chat.viewIdOf('msg-m9')).toBe(`msg-${localId}`);
});

test('the messages of another session take no row of those that wait to be sent', async () => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({ hasOptions: true });
  const chat = await world.openWith(messages(1, 3));
  chat.writing.send({ text: '在吗' });
  await settled();
  const chosen = world.sessions.switchSession('c', 'p1');
  // The server does not answer the message.
  await vi.advanceTimersByTimeAsync(3000);
  // The choice can finish although the message never got its answer, because three seconds have
  // passed on the faked clock.
  await chosen;
  const switching = world.sessions.performSessionSwitch('c');
  const own = { projectKey: 'p1', senderId: 'me' };
  await world.server.next().answer(messages(10, 11, own));
  await switching;
  await settled();
  // The loaded messages are the member's own, as the waiting one is, so a wrong match would show
  // here: viewIdOf would give a local id for one of the keys.
  expect(chat.keys.value.map((key) => chat.viewIdOf(key))).toEqual(chat.keys.value);
});

test('a piece of a streaming answer touches one row', async () => {
  const answer = message('a', noon, {
    senderType: 'agent',
    senderId: 'agent_1',
    status: 'streaming',
  });
  // A message follows the streaming one, so its row is neither the last nor alone at the end.
  const chat = await world.openWith([...messages(1, 400), answer, message('b', noon + 1)]);
  await settled();
  const touched: string[] = [];
  // Going through messageRows makes the notifier of each row that has none yet, so all 402 rows
  // are listened to, not just those read before.
  for (const [key, row] of chat.messageRows) row.listen(() => touched.push(key));
  chat.keys.listen(() => touched.push('keys'));
  const deltas = deltasOf(chat);
  for (const seq of [1, 2, 3]) {
    world.write('a', seq, `-${seq}`);
    await settled();
  }
  expect(textOf(chat, 'a')).toBe('a-1-2-3');
  // Three pieces give three changes of one row; a change of the neighbour's row or a new key list
  // would add entries here.
  expect(touched).toEqual(['msg-a', 'msg-a', 'msg-a']);
  expect(deltas).toEqual(['patch a', 'patch a', 'patch a']);
});

test('while the app is away nothing is worked out; coming back tells of it once', async () => {
  const chat = await world.openWith(messages(1, 3));
  const deltas = deltasOf(chat);
  chat.setForeground(false);
  for (const n of [4, 5]) {
    world.arrive(message(`m${n}`, n));
    await settled();
  }
  // `size` counts the messages as of the last build, and there is none while the chat is in the
  // background.
  expect(chat.messageRows.size).toBe(3);
  chat.setForeground(true);
  await settled();
  expect(chat.messageRows.size).toBe(5);
  // Two messages came, but the return is told of as one reset instead of two appends.
  expect(deltas).toEqual(['reset']);
});

test('a chat whose page never came up reads nothing, and leaves the mark of a mention', async () => {
  world.make();
  world.messages.applyPurged(ClientMsgPurgedEnvelope.of({ channelId: 'c' }));
  world.arrive(message('m1', 1, { mentions: ['me'] }));
  // Neither controller is brought to the foreground or asked for history, so the wipe and the
  // mention must cause no request and no read mark.
  world.make();
  await settled();
  expect(world.channels.isMentioned('c')).toBe(true);
  expect(world.server.asked).toEqual([]);
});

test('what comes into a chat that something covers is read once that is gone', async () => {
  const chat = world.make();
  const loading = chat.history.ensureHistory();
  await settled();
  await world.server.next().answer(messages(1, 3));
  await loading;
  expect(world.readMarks).toEqual([]);
  chat.setForeground(true);
  // Loading alone leaves the chat unread. The mark comes within the call itself, since nothing is
  // awaited in between.
  expect(world.readMarks).toEqual(['c']);
});

test('a chat that was left far back opens at its newest messages, though its page was made twice', async () => {
  // This controller stays undisposed beside the second one for the same channel, and it must not
  // keep the place that the second one leaves.
  world.make();
  const chat = await world.openWith(messages(500, 549));
  const leave = chat.showOnTop();
  const locating = chat.history.locateToMessage('m100');
  // m100 lies outside m500 to m549, so the messages around it are fetched. As more follow them,
  // the chat now shows a window apart from the newest.
  await world.server.next().answer({ messages: messages(90, 110), hasMoreAfter: true });
  await locating;
  expect(chat.history.isWindowMode).toBe(true);
  leave();
  chat.dispose();
  expect(world.make().history.isWindowMode).toBe(false);
});

test('on the next day the time lines name the day', async () => {
  const chat = await world.openWith([message('m1', noon)]);
  expect(chat.separatorRows.get('sep-m1')?.value).toBe('12:00');
  // Twelve hours after noon is midnight, the start of the 16th, so the message at noon now belongs
  // to yesterday. The separator text is worked out again when setToday is called, not by the clock
  // alone.
  vi.setSystemTime(noon + 12 * 3_600_000);
  chat.setToday(Date.now());
  await settled();
  expect(chat.separatorRows.get('sep-m1')?.value).toBe('昨天 12:00');
});

test('goes to a message far back and on from there to the newest', async () => {
  const chat = await world.openWith(messages(500, 549));
  const deltas = deltasOf(chat);
  const locating = chat.history.locateToMessage('m100');
  await world.server.next().answer({ messages: messages(90, 110), hasMoreAfter: true });
  expect(await locating).toBe('located');
  expect(chat.history.isWindowMode).toBe(true);
  chat.setLocateHighlight('m100');
  await settled();
  expect(chat.messageRows.get('msg-m100')?.value.located).toBe(true);
  // The window from m90 to m110 holds 21 messages; the fifty newest have no rows meanwhile.
  expect(chat.messageRows.size).toBe(21);

  // What comes meanwhile is not in sight.
  world.arrive(message('m550', 550));
  await settled();
  // Appending m550 after m110 would hide the gap between them, so the window does not grow.
  expect(chat.messageRows.size).toBe(21);

  const older = chat.history.loadOlderIfNeeded();
  await world.server.next().answer([]);
  // The empty page marks the start of the window's past, so the second call is false without a
  // request that would need an answer.
  expect([await older, await chat.history.loadOlderIfNeeded()]).toEqual([false, false]);
  const newer = chat.history.loadNewerIfNeeded();
  await world.server.next().answer(messages(111, 160));
  expect(await newer).toBe(true);

  const returning = chat.history.returnToLatest();
  // The newest page includes m550, which came while the window was shown.
  await world.server.next().answer(messages(501, 550));
  await returning;
  expect(chat.keys.value.at(-1)).toBe('msg-m550');
  // No append or patch may appear among the deltas; the set leaves open how many resets there are.
  expect(new Set(deltas)).toEqual(new Set(['reset']));
});

test('of two messages to go to, only the last counts', async () => {
  const chat = await world.openWith(messages(500, 549));
  const first = chat.history.locateToMessage('m100');
  const second = chat.history.locateToMessage('m200');
  await world.server.next().answer({ messages: messages(90, 110), hasMoreAfter: true });
  await world.server.next().answer({ messages: messages(190, 210), hasMoreAfter: true });
  // Both requests get their answers, yet the earlier wish reports `superseded` and the window of
  // the later one stays.
  expect([await first, await second]).toEqual(['superseded', 'located']);
  // m201 lies within m190 to m210, so it is found in the window; a request here would stay
  // unanswered and the test would hang.
  expect(await chat.history.locateToMessage('m201')).toBe('located');
});

test('a message that is gone is not located', async () => {
  const chat = await world.openWith(messages(500, 549));
  const locating = chat.history.locateToMessage('m100');
  await world.server.next().answer({ messages: messages(90, 99), hasMoreAfter: true });
  // The answer ends at m99 and lacks the message itself, so the chat stays at its newest messages
  // rather than showing a window without the target.
  expect(await locating).toBe('failed');
  expect(chat.history.isWindowMode).toBe(false);
});

test.each([
  ['among the newest', 'm200', 'sep-m151'],
  ['far back', 'm100', 'sep-m90'],
])('a message %s of another session is located there', async (_, id, firstKey) => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({ hasOptions: true });
  const chat = await world.openWith(messages(500, 549));
  const ofProject = { projectKey: 'p1' };
  const around = { messages: messages(90, 110, ofProject), hasMoreAfter: true };
  const recent = { messages: messages(190, 200, ofProject), hasMoreAfter: false };
  const locating = chat.history.locateToMessage(id);
  // The first answer tells by its project key which session the message belongs to; the history of
  // that session is asked for next.
  await world.server.next().answer(id === 'm100' ? around : recent);
  await world.server.next().answer(messages(151, 200, ofProject));
  // The newest page, m151 to m200, contains m200 but not m100. The distant message thus needs the
  // messages around it once more, and the first key is sep-m90 rather than sep-m151.
  if (id === 'm100') await world.server.next().answer(around);
  expect(await locating).toBe('located');
  expect([world.sessions.scopeOf('c'), chat.keys.value[0]]).toEqual(['p1', firstKey]);
});

/** The member wishes for a message of another session, whose history is on its way then. */
async function wishForOtherSession() {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({ hasOptions: true });
  const chat = await world.openWith(messages(1, 3));
  const ofProject = messages(5, 6, { projectKey: 'p1' });
  // A function, so that a test can make the same wish again later.
  const wish = () => chat.history.locateToMessage('m5');
  const first = wish();
  await world.server.next().answer({ messages: ofProject, hasMoreAfter: false });
  // `first` must be wrapped in an object: an async function that returned the bare promise would
  // wait for it, and it cannot settle before the test has answered the session's request.
  return { ofProject, wish, first };
}

test('a message whose session did not load is located at the next wish', async () => {
  const { ofProject, wish, first } = await wishForOtherSession();
  await world.server.next().fail();
  expect(await first).toBe('failed');
  const second = wish();
  await settled();
  // One plain list of messages is enough for the second wish: the session is read again, but the
  // message is not searched for anew.
  await world.server.next().answer(ofProject);
  expect(await second).toBe('located');
});

test('who wishes for a message again, while its session is on the way, gets there', async () => {
  const { ofProject, wish, first } = await wishForOtherSession();
  const second = wish();
  // One answer serves both wishes, since the second joins the history that is already on its way.
  // Only the later one reports `located`.
  await world.server.next().answer(ofProject);
  expect([await first, await second]).toEqual(['superseded', 'located']);
});

test('a chat that is open before the list has come to it shows its session once it has', async () => {
  // With an empty list the chat has no row, so it cannot be known as a direct chat yet and opens
  // without a session.
  world.channels.setChannels([], new Set());
  world.selection = DmProjectSelection.of({ hasOptions: true, effectiveProjectId: 'p1' });
  const chat = await world.openWith(messages(1, 3));
  world.setRow({ channelType: 'dm', peerId: 'agent_1' });
  await settled();
  await world.server.next().answer(messages(5, 6, { projectKey: 'p1' }));
  expect([world.sessions.scopeOf('c'), chat.keys.value.at(-1)]).toEqual(['p1', 'msg-m6']);
  // A row that changes in its name alone must not start another reading of the session.
  world.setRow({ name: '阿启' });
  await settled();
  expect(world.server.asked).toEqual([]);
});

test('a chat whose session could not be had shows its messages, and asks for it again', async () => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({ hasOptions: true, effectiveProjectId: 'p1' });
  // This must be set before the chat opens, because the session is asked for during opening.
  world.selectionFails = true;
  const chat = await world.openWith(messages(1, 3));
  await settled();
  // A session that could not be determined is no failure of the history: the messages that did
  // load stay in sight.
  expect([chat.keys.value.at(-1), chat.history.historyFailed.value]).toEqual(['msg-m3', false]);
  world.selectionFails = false;
  await vi.advanceTimersByTimeAsync(1000);
  await settled();
  await world.server.next().answer(messages(5, 6, { projectKey: 'p1' }));
  expect([world.sessions.scopeOf('c'), chat.keys.value.at(-1)]).toEqual(['p1', 'msg-m6']);
});

test('a session that does not load says so, and is tried again', async () => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.selection = DmProjectSelection.of({ hasOptions: true });
  const chat = await world.openWith(messages(1, 3));
  const switching = chat.history.showSession('p1');
  await settled();
  // While the new session loads, the rows of the old one stay and are flagged as outdated.
  expect([chat.messageRows.size, chat.history.outdated.value]).toEqual([3, true]);
  await world.server.next().fail();
  expect([await switching, chat.history.outdated.value]).toEqual([false, false]);
  // After the failure the old rows are gone, so messages of one session are not left standing
  // under another; the flag is taken back as well.
  expect([chat.keys.value, chat.history.historyFailed.value]).toEqual([[], true]);
  await vi.advanceTimersByTimeAsync(1000);
  await settled();
  await world.server.next().answer(messages(5, 6, { projectKey: 'p1' }));
  expect(chat.history.historyFailed.value).toBe(false);
  expect(chat.keys.value.at(-1)).toBe('msg-m6');
});

test('who reads further up keeps the place when more than a page was missed', async () => {
  const chat = await world.openWith(messages(1, 50));
  chat.showOnTop();
  chat.history.noteReadingBack(true);
  world.messages.history.invalidateHistory();
  const refetch = world.messages.history.refetchHistory('c');
  // This page starts at m101 while the chat ends at m50, so m51 to m100 are missing in between.
  await world.server.next().answer(messages(101, 150));
  await refetch;
  await settled();
  // The member is reading further up, so the chat becomes a window that ends at m50 instead of
  // jumping to the new page.
  expect(chat.history.isWindowMode).toBe(true);
  expect(chat.keys.value.slice(-1)).toEqual(['msg-m50']);
  const newer = chat.history.loadNewerIfNeeded();
  await world.server.next().answer(messages(51, 100));
  expect(await newer).toBe(true);
  const last = chat.history.loadNewerIfNeeded();
  // The answer stops at m149. The count of 150 below shows that m150, known from the refetch, is
  // joined on when the window meets the newest messages.
  await world.server.next().answer(messages(101, 149));
  await last;
  await settled();
  expect([chat.history.isWindowMode, chat.messageRows.size]).toEqual([false, 150]);
});

test('a refused message leaves its chat where the list had it', async () => {
  const before = message('m3', 3);
  world.setRow({ lastMessage: before, lastActiveTs: 3 });
  const chat = await world.openWith([...messages(1, 2), before]);
  chat.writing.send({ text: '不行' });
  // Sending moves the chat to the present at once, before any answer; the refusal must therefore
  // restore both the last message and its time.
  expect(world.channels.channelOf('c')?.lastActiveTs).toBe(noon);
  world.messages.applyRejected(ClientMsgRejectedEnvelope.of({ channelId: 'c' }));
  expect(world.channels.channelOf('c')).toMatchObject({ lastMessage: before, lastActiveTs: 3 });
});

test('a reconnect reads the chat on top; one below catches up when that is closed', async () => {
  const chat = await world.openWith(messages(1, 3));
  chat.showOnTop();
  // The chat opened last is on top; the function that showOnTop returns takes it away again and
  // uncovers the one below.
  const closeAbove = world.open('d').showOnTop();
  const openId = () => world.resync.activeChannelSource?.();
  expect(openId()).toBe('d');
  // The history becomes stale while `c` is covered, so its reading is due when the chat above
  // closes.
  world.messages.history.invalidateHistory();
  closeAbove();
  expect(openId()).toBe('c');
  await settled();
  expect(world.server.next().args[0]).toBe('c');
});

test('a closed chat lets go of everything', async () => {
  const chat = await world.openWith(messages(1, 3));
  const loading = chat.history.loadOlderIfNeeded();
  const locating = chat.history.locateToMessage('m0');
  const deltas = deltasOf(chat);
  // Two requests are still open at this point. Their answers land in a closed chat and must cause
  // no delta.
  chat.dispose();
  await world.server.next().answer(messages(0, 0));
  await world.server.next().answer({ messages: [], hasMoreAfter: false });
  world.arrive(message('m4', 4));
  await settled();
  // The older page did arrive and still reports true, while the wish for a message ends as
  // `superseded`.
  expect([await loading, await locating]).toEqual([true, 'superseded']);
  expect(deltas).toEqual([]);
  // A listener left behind here would keep the closed controller working on every later change of
  // messages.
  expect(world.messages.changes.hasListeners).toBe(false);
});

test('after another model is chosen, the message that failed can be sent again once', async () => {
  world = new TestChat({ channelType: 'dm', peerId: 'agent_1' });
  world.myAgents.set({ agents: [GuideAgentLite.of({ id: 'agent_1' })], nextCursor: undefined }, []);
  const chat = await world.openWith([
    message('q', 1, { senderId: 'me', text: '写一首诗' }),
    message('e', 2, {
      senderId: 'agent_1',
      senderType: 'agent',
      text: '执行出错：积分余额不足，请充值后重试（INSUFFICIENT_CREDITS）',
    }),
  ]);
  const berr = () => chat.messageRows.get('msg-e')?.value.berr;
  await settled();
  expect(berr()).toEqual({ kind: 'user', isActive: true });
  // Nothing can be sent again before a model was chosen, and an id without a message gives `none`.
  expect(chat.billing.resendBerrTrigger('e')).toBeUndefined();
  expect(chat.billing.applyBerrSwitched('gone', 'M')).toBe('none');
  expect(chat.billing.applyBerrSwitched('e', 'M')).toBe('resend');
  expect(chat.billing.resendBerrTrigger('e')).toBeDefined();
  // The first call used up the permission, so a double tap cannot send the question twice; the
  // single frame below confirms it.
  expect(chat.billing.resendBerrTrigger('e')).toBeUndefined();
  expect(world.frames.map(({ text }) => text)).toEqual(['写一首诗']);
  await settled();
  expect(berr()?.disposal).toMatchObject({ kind: 'resent', modelName: 'M' });

  const { clientMsgId = '' } = world.frames[0] ?? {};
  // The refusal carries the client's id of the message sent again. By it the state goes back from
  // `resent` to `switched`, which allows another try.
  const refusal = { channelId: 'c', clientMsgId, code: 'MESSAGE_SEND_BUSY', reason: '' };
  world.messages.applyRejected(ClientMsgRejectedEnvelope.of(refusal));
  await settled();
  expect(berr()?.disposal).toMatchObject({ kind: 'switched', modelName: 'M' });
  const again = chat.billing.resendBerrTrigger('e') ?? '';
  world.messages.own.markSendFailed(again);
  // Failing and then discarding the second try has the same effect as a refusal: the choice of
  // model stays and the message can be sent again.
  chat.writing.discard(again);
  await settled();
  expect(berr()?.disposal?.kind).toBe('switched');

  // The agent speaks again: the error no longer stands.
  world.arrive(message('a', noon + 1, { senderId: 'agent_1', senderType: 'agent' }));
  await settled();
  expect(berr()?.isActive).toBe(false);
});

// 50 × 1024 × 1024 is 52_428_800. That size still goes as a picture; one byte more turns it into a
// file.
test.each([
  [52_428_800, 'image'],
  [52_428_801, 'file'],
])('a picture of %i bytes is sent as "%s"', async (size, msgType) => {
  const chat = await world.openWith([]);
  const file = { size, type: 'image/png', slice: () => file } as unknown as File;
  const localId = chat.writing.sendImage(
    { file, name: 'a.png', mime: 'image/png' },
    { text: 'look' },
  );
  await settled();
  const row = chat.messageRows.get(`msg-${localId}`)?.value;
  expect(row?.message).toMatchObject({ msgType, text: 'look', media: { name: 'a.png', size } });
});
