/*
 * Runs a `ChatSessionStore` together with a real `MessageRepository`, to check which session of a
 * direct chat is on show, what counts as unread elsewhere and how overlapping choices end.
 * Selection calls are mocks that answer from `session`, while message pages wait in `server` until
 * `answerPage` replies to the oldest one. A choice takes two steps: `switchSession` settles it
 * with the server, and `performSessionSwitch` loads the messages. Many tests hold one reply back,
 * let something newer happen and then release it, so the order of their lines matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { testAnswer } from '../../core/testing/test_answer';
import { DmProjectSelection, ProjectBucketSummary } from '../../protocol/dm_project';
import { ClientMsgNewEnvelope } from '../../protocol/server_envelopes';
import { SteadyReads } from '../link/steady_reads';
import { ids, message, StandInCalls, StandInPreviews, settled } from '../testing/message_stand_ins';
import { ChatSessionStore } from './chat_session_store';
import { MessageRepository } from './message_repository';

/** The member "me" with a direct chat "c"; the server's selection is `session.selection`. */
function setUp(peerId = 'agent_a') {
  const previews = new StandInPreviews();
  const server = new StandInCalls();
  const messages = new MessageRepository(previews, server.calls);
  // The mocks read this when they are called, so a test changes what the server has by assigning
  // to it.
  const session = { selection: at('a'), buckets: [] as readonly ProjectBucketSummary[] };
  const calls = {
    getChannelProjectSelection: vi.fn(async () => session.selection),
    putChannelProjectSelection: vi.fn(async (_: string, projectId: string) => at(projectId)),
    fetchChannelProjectSummary: vi.fn(async () => session.buckets),
    pageChannelProjectOptions: async () => ({ items: [], nextCursor: undefined }),
  };
  const store = new ChatSessionStore({
    memberId: () => 'me',
    calls,
    myAgents: { guideChannelIds: new Set() },
    channels: {
      channelOf: () => ({ channelType: 'dm', peerId }),
      touchLastMessage: (channelId, last) => previews.touchLastMessage(channelId, last),
    },
    messages: messages.history,
    ownMessages: messages.own,
    presence: { agentStatusOf: () => undefined },
    contacts: { isAgentMember: () => undefined },
    reads: new SteadyReads(),
  });
  // The store is built with parts of the repository, so the repository can get its hooks only
  // afterwards.
  messages.attachSessionHooks(store);
  const shown = () => ids(messages.messagesOf('c'));
  const receive = (id: string, projectKey?: string, senderId = 'agent_a') =>
    messages.applyServerMessage(
      ClientMsgNewEnvelope.of({
        channelId: 'c',
        message: message(id, 10, { projectKey, senderId }),
      }),
    );

  /** Opens the chat; the page of its session holds one message, named after it. */
  async function activate(): Promise<void> {
    // Kept and not awaited yet, because the page it asks for is only answered below. `settled`
    // gives the selection time to arrive and the page request time to go out.
    const activated = store.activate('c');
    await settled();
    await answerPage();
    await activated;
  }
  async function answerPage(): Promise<void> {
    const page = server.next();
    // The session asked for names the message, so `shown` reveals whose page was taken. For a chat
    // without sessions that gives "page of undefined".
    const scope = page.args[1] as string | undefined;
    // The session without a project is called "none" in a request, but its messages carry no key
    // at all.
    const projectKey = scope === 'none' ? undefined : scope;
    await page.answer([message(`page of ${scope}`, 1, { projectKey })]);
  }
  return {
    previews,
    server,
    messages,
    session,
    calls,
    store,
    shown,
    receive,
    activate,
    answerPage,
  };
}

function at(projectId: string): DmProjectSelection {
  const plain = projectId === 'none';
  return DmProjectSelection.of({
    hasOptions: true,
    selected: projectId,
    effectiveProjectId: plain ? undefined : projectId,
    effectiveProjectName: plain ? undefined : `项目 ${projectId}`,
  });
}

/**
 * A bucket without a key is the session without a project; the store counts it under "none".
 */
const bucket = (projectKey: string | undefined, unreadCount: number) =>
  ProjectBucketSummary.of({ projectKey, unreadCount, lastTs: 5 });

test('a chat with an agent shows the session that the server names', async () => {
  const { store, session, calls, shown, activate } = setUp();
  // The 9 unread of "a" are missing from the result below, since "a" is the session on show; only
  // the 2 of "none" remain.
  session.buckets = [bucket('a', 9), bucket(undefined, 2)];
  await activate();
  expect([store.scopeOf('c'), store.projectNameOf('c'), shown()]).toEqual([
    'a',
    '项目 a',
    'page of a',
  ]);
  expect(store.dmSessionOf('c')?.unread).toEqual(new Map([['none', 2]]));
  // A loaded session is only asked for again.
  await store.activate('c');
  // Once for each `activate`. The second one finished without a page being answered.
  expect(calls.getChannelProjectSelection).toHaveBeenCalledTimes(2);
});

// In the first case the server does name a session, but the peer is no agent; in the second the
// peer is an agent, but the selection is empty.
test.each([
  ['a person', 'u', at('a')],
  ['an agent without projects', 'agent_a', DmProjectSelection.of({})],
])('a chat with %s has no sessions', async (_, peerId, selection) => {
  const { store, session, shown, receive, activate } = setUp(peerId);
  session.selection = selection;
  await activate();
  // Shown despite its project key, as nothing is sorted by session here.
  receive('live', 'p');
  expect([store.scopeOf('c'), shown()]).toEqual([undefined, 'page of undefined live']);
});

test('what arrives for another session is counted there', async () => {
  const { previews, store, shown, receive, activate } = setUp();
  await activate();
  const heard: string[] = [];
  store.foreignMessages.listen((channelId) => heard.push(channelId));
  receive('b1', 'b');
  receive('b2', 'b');
  // The member's own message without a project belongs to "none". It becomes the preview and makes
  // a bucket, but is neither announced nor counted as unread.
  receive('mine', undefined, 'me');
  expect([shown(), heard, previews.last.get('c')?.id]).toEqual(['page of a', ['c', 'c'], 'mine']);
  const { buckets, unread } = store.dmSessionOf('c') ?? {};
  expect(buckets?.map(({ projectKey }) => projectKey)).toEqual([undefined, 'b']);
  expect(unread).toEqual(new Map([['b', 2]]));
});

test('a switch shows the other session, with nothing unread in it', async () => {
  const { store, calls, shown, receive, activate, answerPage } = setUp();
  await activate();
  receive('b1', 'b');
  // "a" is on show already, so the answer is false and the server is not asked.
  expect(await store.switchSession('c', 'a')).toBe(false);
  expect(calls.putChannelProjectSelection).not.toHaveBeenCalled();

  const switched = store.switchSession('c', 'b');
  expect([await switched, store.otherSessionUnread('c')]).toEqual([true, false]);
  const loaded = store.performSessionSwitch('c');
  // Arrives while the page of "b" is on its way and must still be there after the page is taken.
  receive('b2', 'b');
  await answerPage();
  expect([await loaded, shown()]).toEqual([true, 'page of b b2']);
});

test('a chat that was left during a switch has the messages of its session when it is opened again', async () => {
  const { store, session, shown, activate } = setUp();
  // `switchSession` alone loads no messages, and no `performSessionSwitch` follows, so the chat is
  // left with the page of "a" under the scope "b".
  await activate();
  // Nobody is there any more who would load them.
  await store.switchSession('c', 'b');
  session.selection = at('b');
  await activate();
  expect([store.scopeOf('c'), shown()]).toEqual(['b', 'page of b']);
});

test('of two quick switches the last one fills the chat', async () => {
  const { store, server, shown, activate, answerPage } = setUp();
  await activate();
  await store.switchSession('c', 'b');
  const first = store.performSessionSwitch('c');
  await store.switchSession('c', 'none');
  const second = store.performSessionSwitch('c');
  // Answers the page of "b", which the second switch has made obsolete: the chat keeps showing "a"
  // until the page of "none" comes. The first load still resolves with true.
  await answerPage();
  expect(shown()).toBe('page of a');
  await answerPage();
  expect([await first, await second, shown()]).toEqual([true, true, 'page of none']);
  expect(server.asked).toEqual([]);
});

test('the last choice wins, also while the server refuses the first one', async () => {
  const { store, calls, activate } = setUp();
  await activate();
  const put = calls.putChannelProjectSelection;
  let refuse = () => {};
  // Holds the first choice open until `refuse` is called; later choices get the usual answer.
  put.mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = () => reject(new Error('refused'));
    }),
  );
  const first = store.switchSession('c', 'b').catch(() => 'refused');
  await settled();
  // Both wait behind "b". When that one is refused, only the newest is sent: "none" gives false
  // without a request, and "d" goes through.
  const others = [store.switchSession('c', 'none'), store.switchSession('c', 'd')];
  // Taken while the choice is open, because `chosenSession` gives undefined once it is settled.
  const chosen = store.chosenSession('c');
  await settled();
  expect(put).toHaveBeenCalledOnce();
  refuse();
  expect(await Promise.all([first, ...others])).toEqual(['refused', false, true]);
  expect(put.mock.calls.slice(1)).toEqual([['c', 'd']]);
  expect([store.scopeOf('c'), await chosen?.shown, store.chosenSession('c')]).toEqual([
    'd',
    true,
    undefined,
  ]);
});

test('a choice whose answer was lost shows the session that the server has', async () => {
  const { store, session, calls, activate } = setUp();
  await activate();
  // The request fails without a reply, which leaves open whether the server took the choice. The
  // store has to read the selection to find out.
  const lose = () =>
    calls.putChannelProjectSelection.mockRejectedValueOnce(KelvoApiError.noReply());
  lose();
  session.selection = at('b');
  const switched = store.switchSession('c', 'b');
  const chosen = store.chosenSession('c');
  expect([await switched, await chosen?.shown, store.scopeOf('c')]).toEqual([true, true, 'b']);
  // This time the server still has "b" when "none" is lost, so the choice is rejected and the
  // scope stays.
  lose();
  await expect(store.switchSession('c', 'none')).rejects.toThrow();
  expect(store.scopeOf('c')).toBe('b');
});

test('on a line that stays silent a choice fails soon, and the chat still follows what came of it', async () => {
  const { store, calls, session, shown, activate, answerPage } = setUp();
  await activate();
  // Only `setTimeout` is mocked, so the other timing functions keep running for real.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const late = testAnswer<DmProjectSelection>();
  calls.putChannelProjectSelection.mockRejectedValueOnce(KelvoApiError.noReply());
  // The read that should clear up the lost choice stays silent as well, until `late` is resolved
  // further down.
  calls.getChannelProjectSelection.mockReturnValueOnce(late.promise);
  const told = vi.fn();
  store.switchSession('c', 'b').catch(told);
  await vi.advanceTimersByTimeAsync(9000);
  expect(told).not.toHaveBeenCalled();
  // For a read that begins after the first nine seconds. The choice is reported as failed by the
  // tenth, exactly once.
  calls.getChannelProjectSelection.mockRejectedValueOnce(KelvoApiError.noReply());
  await vi.advanceTimersByTimeAsync(1000);
  expect(told).toHaveBeenCalledOnce();
  session.selection = at('b');
  // The member has been told of a failure, yet this late answer shows that the server took "b", so
  // the chat moves there and loads its page.
  late.resolve(session.selection);
  await vi.advanceTimersByTimeAsync(1000);
  await answerPage();
  expect([store.scopeOf('c'), shown()]).toEqual(['b', 'page of b']);
});

test('a switch waits for the answer to what was just sent, but not for long', async () => {
  const { store, messages, calls, activate } = setUp();
  await activate();
  const put = calls.putChannelProjectSelection;
  const send = (clientMsgId: string) => {
    const echo = message(`local-${clientMsgId}`, 5, { senderId: 'me' });
    messages.own.appendLocalMessage(echo, { clientMsgId });
    // Handing over and going out are noted separately. The returned function notes the second, so
    // a test can leave a message between the two.
    messages.own.noteHandedOver(echo.id);
    return () => messages.own.noteWentOut(echo.id);
  };
  send('x')();
  const switched = store.switchSession('c', 'b');
  await settled();
  expect(put).not.toHaveBeenCalled();
  const sent = message('sent', 6, { senderId: 'me', projectKey: 'a' });
  // The `clientMsgId` ties this to the local message "x" and so ends the wait of the switch.
  messages.applyServerMessage(
    ClientMsgNewEnvelope.of({ channelId: 'c', message: sent, clientMsgId: 'x' }),
  );
  expect([await switched, store.scopeOf('c')]).toEqual([true, 'b']);

  vi.useFakeTimers();
  const leave = send('without an answer');
  void store.switchSession('c', 'none');
  await vi.advanceTimersByTimeAsync(6000);
  // Still only the call for "b": six seconds do not release the switch while the message is merely
  // handed over. Once it has gone out, three more are enough without any answer.
  expect(put).toHaveBeenCalledOnce();
  leave();
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  expect(put).toHaveBeenCalledTimes(2);
});

test('what was written for one choice is with the server before the next one', async () => {
  const { store, messages, calls, activate } = setUp();
  await activate();
  const put = calls.putChannelProjectSelection;
  let answer = (_: DmProjectSelection) => {};
  put.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  void store.switchSession('c', 'b');
  await settled();
  const session = store.chosenSession('c');
  const echo = message('local-x', 5, { senderId: 'me' });
  // The message belongs to the choice of "b", which the server has not confirmed, and is handed
  // over only when that session is shown.
  messages.own.appendLocalMessage(echo, { clientMsgId: 'x', session });
  void session?.shown.then(() => messages.own.noteHandedOver(echo.id));
  const switched = store.switchSession('c', 'd');
  answer(at('b'));
  await settled();
  // "b" is confirmed, but "d" must wait for the server's copy of the message, or that message
  // could end up in the wrong session.
  expect(put).toHaveBeenCalledOnce();
  const sent = message('sent', 6, { senderId: 'me', projectKey: 'b' });
  messages.applyServerMessage(
    ClientMsgNewEnvelope.of({ channelId: 'c', message: sent, clientMsgId: 'x' }),
  );
  expect([await switched, store.scopeOf('c')]).toEqual([true, 'd']);
});

test('a switch that is asked for before the session is known waits for it, also if that fails', async () => {
  const { store, session } = setUp();
  session.buckets = [bucket(undefined, 2)];
  void store.activate('c');
  // The selection asked for by `activate` has not arrived yet. The switch still succeeds, and the
  // unread count of "none" is not lost over it.
  expect(await store.switchSession('c', 'b')).toBe(true);
  expect([store.scopeOf('c'), store.dmSessionOf('c')?.unread.get('none')]).toEqual(['b', 2]);

  const other = setUp();
  // Here every read of the selection fails. The rejection of `activate` is caught so that it does
  // not fail the test, and the switch goes through all the same.
  other.calls.getChannelProjectSelection.mockRejectedValue(new Error('cut'));
  other.store.activate('c').catch(() => {});
  expect(await other.store.switchSession('c', 'b')).toBe(true);
});

test('what is sent again goes to its own session, also while it is not known which one the chat shows', async () => {
  const { store, calls } = setUp();
  const put = calls.putChannelProjectSelection;
  put.mockRejectedValueOnce(new Error('refused'));
  // No `activate` came before, so the session on show is unknown. A refusal makes `shown` resolve
  // with false instead of rejecting, and the same choice can be made again.
  expect(await store.chooseAgain('c', 'b')?.shown).toBe(false);
  expect(await store.chooseAgain('c', 'b')?.shown).toBe(true);
  expect([store.scopeOf('c'), put.mock.calls.length]).toEqual(['b', 2]);
  // Whatever is on show now is where it stands.
  expect(store.chooseAgain('c', 'a')).toBeUndefined();
});

test('an answer that is older than a switch does not undo it', async () => {
  const { store, calls, activate } = setUp();
  await activate();
  let answer = (_: DmProjectSelection) => {};
  calls.getChannelProjectSelection.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  void store.activate('c');
  // The read begun by `activate` is still open when "b" is chosen, so its answer "a" is outdated
  // when it comes.
  await store.switchSession('c', 'b');
  answer(at('a'));
  await settled();
  expect(store.scopeOf('c')).toBe('b');
});

test('the chat follows what the member writes to a session that was chosen on another device', async () => {
  const { store, messages, session, shown, activate, answerPage } = setUp();
  await activate();
  // Changed only at the server, as another device would do; the store still believes in "a".
  session.selection = at('b');
  messages.own.appendLocalMessage(message('local-x', 5, { senderId: 'me' }), { clientMsgId: 'x' });
  const sent = message('sent', 6, { senderId: 'me', projectKey: 'b' });
  messages.applyServerMessage(
    ClientMsgNewEnvelope.of({ channelId: 'c', message: sent, clientMsgId: 'x' }),
  );
  // The member's own message stays visible at once, even though its key "b" is not the session on
  // show. It then also survives the change to the page of "b".
  expect(shown()).toBe('page of a sent');
  await settled();
  await answerPage();
  expect([store.scopeOf('c'), shown()]).toEqual(['b', 'page of b sent']);
});

test('of two answers about the session the one that was asked for later counts', async () => {
  const { store, calls, session, receive, activate, answerPage } = setUp();
  await activate();
  let answer = (_: DmProjectSelection) => {};
  calls.getChannelProjectSelection.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  void store.followServer('c');
  session.selection = at('b');
  // A message of the member that was not written here makes the store ask for the selection again.
  // That second read gives "b" while the first is still open.
  receive('from elsewhere', 'b', 'me');
  await settled();
  await answerPage();
  answer(at('a'));
  await settled();
  expect(store.scopeOf('c')).toBe('b');
});

test('what was asked before a sign-out changes nothing after it', async () => {
  const { store, server, messages, session, activate } = setUp();
  await activate();
  session.buckets = [bucket('b', 1)];
  // Four calls are under way when both stores are cleared. `Promise.all` also requires that none
  // of them rejects, and the empty `server.asked` shows that no page is requested afterwards.
  const late = [store.activate('c'), store.switchSession('c', 'b'), store.refreshBuckets('c')];
  late.push(store.followServer('c'));
  store.clearOnLogout();
  messages.clearOnLogout();
  await Promise.all(late);
  expect([store.dmSessionOf('c'), server.asked]).toEqual([undefined, []]);
});
