/*
 * Runs a DecisionStore against a faked client, sender and device storage, together with a real
 * ChannelRepository, and checks the rows, the counts and the drafts that come out. The variables
 * below are shared by the helpers and set anew before each test, which then starts on a page that
 * has already read three open decisions, a, b and d, in channel 'c'. A test plays the server by
 * changing `open` and `total`, which the store notices only when it reads the list again, or by
 * pushing an update. The clock is faked, so waiting dismissals move on only when a test advances
 * it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { ChannelSummary } from '../../protocol/channel';
import {
  ChatDecisionDismissResult,
  ChatDecisionList,
  ChatDecisionView,
} from '../../protocol/decision';
import { ClientDecisionUpdateEnvelope } from '../../protocol/server_envelopes';
import { ChannelRepository } from './channel_repository';
import { DecisionStore } from './decision_store';

/**
 * Taken from the store's own constructor, so the mocks stop compiling when the signature of `send`
 * changes.
 */
type Sender = ConstructorParameters<typeof DecisionStore>[0]['send'];

/**
 * `values` is spread last and wins over the defaults. The message id follows from the id, so 'a'
 * is raised by 'm-a', which the answers are expected to reply to.
 */
const decision = (id: string, values: Partial<ChatDecisionView> = {}) =>
  ChatDecisionView.of({
    id,
    channelId: 'c',
    messageId: `m-${id}`,
    askerId: 'bot',
    state: 'open',
    options: ['Yes', 'No'],
    ...values,
  });

/**
 * Replaced when a test starts another page; the helpers read the variable at each call and so
 * follow the newest one.
 */
let store: DecisionStore;
/**
 * Handed to every page that a test starts, so its counts carry over from one page to the next.
 */
let channels: ChannelRepository;
/** What the server lists and counts. */
let open: ChatDecisionView[];
/**
 * Undefined makes the list complete, with `open.length` as its total; a number above that length
 * makes it cut short.
 */
let total: number | undefined;
let listDecisions: ReturnType<typeof vi.fn<() => Promise<ChatDecisionList>>>;
let dismissDecision: ReturnType<typeof vi.fn<() => Promise<ChatDecisionDismissResult>>>;
let send: ReturnType<typeof vi.fn<Sender>>;
/**
 * Counts the sends to number the ids, 'c-1', 'c-2' and so on; one test also tells the first try
 * from the later ones by it.
 */
let frames = 0;
/** What the device keeps for the next page. */
let kept: Map<string, string>;

/** A page that starts now. */
const startPage = () =>
  new DecisionStore({
    client: { listDecisions, dismissDecision },
    channels,
    send,
    kept: {
      // The drafts put an empty text to remove an entry, so `kept.size` is 0 only when no draft is
      // left behind.
      put: (id, text) => void (text ? kept.set(id, text) : kept.delete(id)),
      // A copy as of this call, so that what is put afterwards does not change what the starting
      // page reads.
      load: async () => new Map(kept),
    },
  });
/**
 * Built when it is called, so a reply resolved late with `list()` holds what `open` is by then.
 */
const list = () => ChatDecisionList.of({ decisions: open, openTotal: total ?? open.length });
/**
 * Holds frozen rows as well as open ones; without a bucket it sees the plain chat alone.
 */
const shown = (bucket?: string) => store.rowsOf('c', bucket).map((row) => row.decision.id);
const rowOf = (id: string) => store.rowsOf('c', undefined).find((row) => row.decision.id === id);
/**
 * Takes the first option, 'Yes'. Picking the same decision a second time takes the choice back.
 */
const pick = (...ids: string[]) => {
  for (const decisionId of ids) store.drafts.pick({ channelId: 'c', decisionId, choice: 0 });
};
const write = (decisionId: string, text: string) =>
  store.drafts.setText({ channelId: 'c', decisionId, text });
const answer = (decisionId: string) =>
  store.answer({ channelId: 'c', decisionId, mentionAsker: false });
const answerAll = (focusId?: string) =>
  store.answerBatch({ channelId: 'c', bucket: undefined, mentionAsker: true, focusId });
/**
 * `openDecisions` is the server's new count for the channel. `open` is left as it is, so a later
 * read still lists the decision unless the test changes that too.
 */
const update = (id: string, state: string, openDecisions = 0) =>
  store.applyUpdate(
    ClientDecisionUpdateEnvelope.of({ decision: decision(id, { state }), openDecisions }),
  );
/**
 * A promise that the test resolves by hand, to let other things happen while a request is on its
 * way.
 */
const later = <T>() => {
  // The executor below runs at once, so this placeholder is already replaced when the function
  // returns.
  let resolve: (value: T) => void = () => {};
  const promise = new Promise<T>((done) => {
    resolve = done;
  });
  return { promise, resolve };
};

beforeEach(async () => {
  // The batch ids are expected to carry this starting time, as in 'b-5000-0-'.
  vi.useFakeTimers({ now: 5000 });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  open = [decision('a'), decision('b'), decision('d')];
  total = undefined;
  listDecisions = vi.fn(async () => list());
  dismissDecision = vi.fn(async () => ChatDecisionDismissResult.of({ openDecisions: 2 }));
  // The id is reported before the result, so the store knows it even when the try fails. A given
  // id is used again; otherwise the counter makes a new one.
  send = vi.fn<Sender>(async ({ onClientMsgId, reuseClientMsgId }) => {
    frames += 1;
    onClientMsgId(reuseClientMsgId ?? `c-${frames}`);
    return { offline: false, serverId: 's' };
  });
  frames = 0;
  channels = new ChannelRepository(() => 'me');
  // The count must be above zero, or `ensureLoaded` finds nothing to wait for and does not read
  // the list.
  channels.setChannels([ChannelSummary.of({ id: 'c', openDecisions: 3 })], new Set());
  kept = new Map();
  store = startPage();
  // This is the first call of `listDecisions`; tests that count calls start from one.
  await store.ensureLoaded('c');
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('the list', () => {
  test('is in the order of asking, one session at a time', async () => {
    open = [
      decision('late', { createdAt: 9 }),
      decision('second', { createdAt: 1, idx: 2 }),
      decision('first', { createdAt: 1 }),
      decision('p2', { projectKey: 'p', createdAt: 4 }),
      decision('p1', { projectKey: 'p', createdAt: 3 }),
      decision('q', { projectKey: 'q', createdAt: 2 }),
    ];
    await store.fetch('c');
    // 'first' and 'second' share createdAt 1 and the reply holds 'second' ahead of 'first', so
    // sorting by time alone would leave them the wrong way round.
    expect(shown()).toEqual(['first', 'second', 'late']);
    expect(shown('p')).toEqual(['p1', 'p2']);
    // 'q' comes first because its earliest time is 2, against min(4, 3) = 3 for 'p', although 'p'
    // has more waiting.
    expect(store.otherBucketsOf('c', undefined)).toEqual([
      { bucket: 'q', count: 1, earliest: 2 },
      { bucket: 'p', count: 2, earliest: 3 },
    ]);
  });

  test('keeps what happened while it was read, whatever the answer says', async () => {
    const reply = later<ChatDecisionList>();
    listDecisions.mockReturnValueOnce(reply.promise);
    const fetching = store.fetch('c');
    update('a', 'withdrawn', 3);
    update('new', 'open', 3);
    pick('b');
    await answer('b');
    // The reply still lists a, b and d. It must not bring back a, which was withdrawn, or b, which
    // was answered, nor drop 'new', which it does not know.
    reply.resolve(list());
    await fetching;
    expect(shown()).toEqual(['d', 'new']);
    expect(channels.openDecisionsOf('c')).toBe(3);
  });

  test('freezes a row that is gone when it has a draft, until the member has seen it', async () => {
    // The draft makes the difference: a and b both vanish from the next list, which is complete
    // with 1 of 1, but only a is frozen.
    pick('a');
    open = [decision('d')];
    await store.fetch('c');
    expect(shown()).toEqual(['a', 'd']);
    expect(rowOf('a')?.frozenState).toBe('gone');
    expect(await answer('a')).toBe(false);

    // Nothing else is left to read, yet the draft must stay in sight.
    open = [];
    // With a count of 0, only the draft still makes the channel worth reading. Without it
    // `ensureLoaded` would drop the stale book, and the frozen row with it.
    channels.applyOpenDecisions('c', 0);
    store.onReconnected('c');
    // `onReconnected` does not hand back the promise of its read, so this lets that read finish.
    await vi.advanceTimersByTimeAsync(0);
    expect(shown()).toEqual(['a']);
    store.drafts.acknowledge('c', 'a');
    expect(shown()).toEqual([]);
    expect(store.drafts.hasDraft('a')).toBe(false);
  });

  test('that was cut short loses rows without a word, and is read on when there is room', async () => {
    open = Array.from({ length: 100 }, (_, i) => decision(`x${i}`));
    total = 130;
    await store.fetch('c');
    expect(listDecisions).toHaveBeenCalledTimes(2);
    // 'other' is not among the listed rows, so 100 remain. That is the list limit, and reading
    // again would bring no more.
    update('other', 'answered', 129);
    expect(listDecisions).toHaveBeenCalledTimes(2);
    // Now 99 rows remain, below the limit of 100 and below the 128 that wait, so the list is read
    // again.
    update('x0', 'answered', 128);
    expect(listDecisions).toHaveBeenCalledTimes(3);
  });

  // Each case gives the error, the load state and the text to show. A refusal shows the server's
  // own words, while a 404 leaves no error text.
  test.each<[string, unknown, string, string | undefined]>([
    [
      'no network',
      KelvoApiError.noReply(),
      'failed',
      '网络超时，列表没拉下来。入口上的件数是上次同步的。',
    ],
    ['a refusal', new KelvoApiError({ status: 500, error: '忙' }), 'failed', '忙'],
    [
      'a server without decisions',
      new KelvoApiError({ status: 404, error: 'x' }),
      'unsupported',
      undefined,
    ],
  ])(
    'that can not be read for %s says so, and is not asked for again by itself',
    async (_, error, load, text) => {
      channels.setChannels([ChannelSummary.of({ id: 'other', openDecisions: 1 })], new Set());
      listDecisions.mockRejectedValueOnce(error);
      await store.ensureLoaded('other');
      expect([store.loadOf('other'), store.loadErrorOf('other')]).toEqual([load, text]);
      // Only the first read is set to fail. If this call read again it would succeed, and the
      // state would turn to 'loaded'.
      await store.ensureLoaded('other');
      expect(store.loadOf('other')).toBe(load);
      await store.fetch('other');
      expect(store.loadOf('other')).toBe('loaded');
    },
  );

  test('that was there stays when reading it again fails', async () => {
    store.onReconnected();
    expect(store.needsRefresh('c')).toBe(true);
    listDecisions.mockRejectedValueOnce(KelvoApiError.noReply());
    await store.ensureLoaded('c');
    expect(shown()).toEqual(['a', 'b', 'd']);
    expect([store.loadOf('c'), store.loadErrorOf('c')]).toEqual(['loaded', undefined]);
    // The book is still stale, but the failed try is noted, which keeps the refresh from being
    // asked for over and over.
    expect(store.needsRefresh('c')).toBe(false);
  });

  test('a frozen decision that is opened again is an ordinary row', () => {
    pick('a');
    update('a', 'dismissed', 2);
    expect(rowOf('a')?.frozenState).toBe('dismissed');
    update('a', 'open', 3);
    expect(rowOf('a')?.frozenState).toBeUndefined();
  });
});

describe('an answer', () => {
  test('takes its row away, and its end is no news', async () => {
    pick('a');
    const sending = answer('a');
    // Checked before anything is awaited: the row has to be marked at once, since that is what
    // turns away the second answer below.
    expect(rowOf('a')?.sending).toBe(true);
    expect(await answer('a')).toBe(false);
    expect(await sending).toBe(true);
    expect(send).toHaveBeenCalledOnce();
    expect(send.mock.calls[0]?.[0]).toMatchObject({ text: 'Yes', replyToId: 'm-a' });
    update('a', 'answered', 2);
    expect(shown()).toEqual(['b', 'd']);
  });

  test('that failed stays, and is sent again under its id until the text is another', async () => {
    pick('a');
    send.mockImplementation(async ({ onClientMsgId, reuseClientMsgId }) => {
      frames += 1;
      onClientMsgId(reuseClientMsgId ?? `c-${frames}`);
      return { offline: true };
    });
    expect(await answer('a')).toBe(false);
    expect(rowOf('a')).toMatchObject({ sending: false, retryable: true, offline: true });
    await answer('a');
    write('a', 'please');
    await answer('a');
    // The first try has no id to reuse. The second repeats the same text under 'c-1', and the
    // third has another text and so starts without one.
    expect(send.mock.calls.map(([sent]) => sent.reuseClientMsgId)).toEqual([
      undefined,
      'c-1',
      undefined,
    ]);
  });

  // An answer given elsewhere counts as success and takes the row away; a withdrawal leaves the
  // draft behind as a frozen row.
  test.each([
    ['answered', true, []],
    ['withdrawn', false, ['a']],
  ])('that failed while the decision was %s elsewhere', async (state, result, frozen) => {
    open = [decision('a')];
    await store.fetch('c');
    pick('a');
    const outcome = later<{ offline: boolean }>();
    send.mockReturnValueOnce(outcome.promise);
    const sending = answer('a');
    // While the answer is on its way, the update only notes how the decision closed. The row stays
    // until the send has ended.
    update('a', state);
    expect(rowOf('a')).toMatchObject({ sending: true, closing: true });
    outcome.resolve({ offline: false });
    expect(await sending).toBe(result);
    expect(shown()).toEqual(frozen);
    expect(store.drafts.isFrozen('a')).toBe(!result);
  });

  test('that failed after the list lost its row still shows what the member wrote', async () => {
    write('a', 'long words');
    const outcome = later<{ offline: boolean }>();
    send.mockReturnValueOnce(outcome.promise);
    const sending = answer('a');
    // The empty list is complete, yet the merge keeps a row that is being sent and notes 'gone',
    // which becomes its frozen state once the send fails.
    open = [];
    await store.fetch('c');
    expect(shown()).toEqual(['a']);
    outcome.resolve({ offline: false });
    await sending;
    expect(rowOf('a')?.frozenState).toBe('gone');
    expect(store.drafts.draftOf('a').text).toBe('long words');
  });

  test.each([
    ['takes its row away', '', ['b', 'd']],
    ['leaves what was written since', 'write', ['a', 'b', 'd']],
    ['is ignored once another was sent', 'write and send', ['a', 'b', 'd']],
  ])('that is taken after all %s', async (_, since, expected) => {
    const late = later<string>();
    pick('a');
    send.mockImplementation(async ({ onClientMsgId }) => {
      frames += 1;
      onClientMsgId(`c-${frames}`);
      // The first try fails for now, but its server id may still arrive through `lateServerId`; a
      // second try simply fails.
      return frames === 1 ? { offline: false, lateServerId: late.promise } : { offline: true };
    });
    await answer('a');
    if (since) write('a', 'more');
    if (since.endsWith('send')) await answer('a');
    late.resolve('s');
    await vi.advanceTimersByTimeAsync(0);
    expect(shown()).toEqual(expected);
    // Both cases with new text show the same rows, so this tells them apart. Text written since is
    // frozen, as its decision is now answered; after a second try, the late id of the first
    // changes nothing.
    expect(store.drafts.isFrozen('a')).toBe(since === 'write');
  });
});

describe('what was not sent when the page went', () => {
  const draftOf = (id: string) => store.drafts.draftOf(id);
  // The new page shares only the channels and the kept texts with the old one. Reading the list
  // also waits for the stored drafts, so they are there afterwards.
  const reload = async () => {
    store = startPage();
    await store.ensureLoaded('c');
  };

  test('is there again, and is sent under the id of its last try', async () => {
    send.mockImplementationOnce(async ({ onClientMsgId }) => {
      onClientMsgId('c-0');
      return { offline: true };
    });
    pick('a', 'b');
    // Takes the choice of b back, which leaves no draft and removes its stored entry.
    pick('b');
    write('a', '马上');
    await answer('a');
    await reload();
    expect([draftOf('a'), store.drafts.hasDraft('b')]).toEqual([
      { choice: 0, text: '马上' },
      false,
    ]);
    expect(await answer('a')).toBe(true);
    // The text is the option's label, a line break and what was written. The id comes from
    // storage, as the new page has made no try of its own.
    expect(send.mock.lastCall?.[0]).toMatchObject({ text: 'Yes\n马上', reuseClientMsgId: 'c-0' });
    expect(kept.size).toBe(0);
  });

  test.each<[string, () => unknown]>([
    ['was closed meanwhile, though nothing else waits', () => store.ensureLoaded('c')],
    ['is closed before its list is read', () => update('a', 'answered')],
    [
      'is closed while its list is read',
      async () => {
        const reply = later<ChatDecisionList>();
        listDecisions.mockReturnValueOnce(reply.promise);
        const fetching = store.fetch('c');
        // With 0 of 200 listed the reply is incomplete and cannot prove that a is closed, so this
        // update alone has to remove the draft.
        update('a', 'withdrawn', 200);
        reply.resolve(ChatDecisionList.of({ decisions: open, openTotal: 200 }));
        await fetching;
      },
    ],
  ])('goes when its decision %s', async (_, close) => {
    write('a', '马上');
    open = [];
    channels.applyOpenDecisions('c', 0);
    store = startPage();
    // The count is 0, so the stored draft is the only reason to read the channel; it has to be
    // loaded before the first case asks.
    await store.drafts.loaded;
    await close();
    expect([shown(), kept.size]).toEqual([[], 0]);
  });

  test('waits while the list that came does not hold all', async () => {
    write('a', '马上');
    open = [decision('b')];
    // One decision of 200 is listed, so the absence of a says nothing about whether it is closed.
    total = 200;
    await reload();
    expect(draftOf('a').text).toBe('马上');
  });

  test('goes with a dismissal, unless that is taken back', async () => {
    write('a', '马上');
    store.dismiss({ channelId: 'c', decisionId: 'a' });
    // A read during the wait must spare the draft, or there would be nothing to give back on undo.
    await store.fetch('c');
    store.undoDismiss('a');
    expect(draftOf('a').text).toBe('马上');
    store.dismiss({ channelId: 'c', decisionId: 'a' });
    // The news of it may be faster than the answer.
    dismissDecision.mockImplementationOnce(async () => {
      update('a', 'dismissed', 2);
      return ChatDecisionDismissResult.of({ openDecisions: 2 });
    });
    await vi.advanceTimersByTimeAsync(5000);
    expect(kept.size).toBe(0);
  });
});

describe('a batch', () => {
  test('goes in runs of at most a hundred; a run of one is none', async () => {
    open = Array.from({ length: 201 }, (_, i) => decision(`x${i}`));
    await store.fetch('c');
    pick(...open.map((row) => row.id));
    expect(await answerAll()).toEqual({ failedIds: [], focusId: undefined });
    const sent = send.mock.calls.map(([frame]) => frame);
    // 201 answers make runs of 100, 100 and 1; the last goes out as a single answer without batch
    // fields.
    expect(sent.map((frame) => frame.batchTotal)).toEqual([...Array(200).fill(100), undefined]);
    const batchIds = [...new Set(sent.map((frame) => frame.batchId))];
    expect(batchIds).toEqual([
      expect.stringMatching(/^b-5000-0-[0-9a-z]{5}$/),
      expect.stringMatching(/^b-5000-1-[0-9a-z]{5}$/),
      undefined,
    ]);
    expect(send.mock.calls[0]?.[0].mentions).toEqual(['bot']);
  });

  test('sends what is ready, and reports what failed on the rows', async () => {
    pick('a', 'b');
    send.mockResolvedValueOnce({ offline: false, reason: '太长' });
    const sending = answerAll();
    expect(await answer('d')).toBe(false);
    // The first batch is still running, so a second one sends nothing and reports no failures.
    expect(await answerAll()).toEqual({ failedIds: [], focusId: undefined });
    expect(await sending).toEqual({ failedIds: ['a'], focusId: 'a' });
    // b was sent and is gone, a came back with its error, and d had no draft and so took no part.
    expect(shown()).toEqual(['a', 'd']);
    expect(rowOf('a')?.error).toBe('已发出 1 件，这件没发出去：太长。所选和草稿都在。');
  });

  test('a sender that breaks leaves the rows to be sent again', async () => {
    pick('a', 'b');
    send.mockRejectedValueOnce(new Error('bug'));
    expect((await answerAll()).failedIds).toEqual(['a']);
    // The row must not be left marked as sending after the sender threw, or this answer would be
    // refused.
    expect(await answer('a')).toBe(true);
  });
});

describe('a dismissal', () => {
  const dismiss = (onCommit?: () => void) =>
    store.dismiss({ channelId: 'c', decisionId: 'a', onCommit });

  test('can be undone for five seconds', async () => {
    dismiss();
    expect([shown(), channels.openDecisionsOf('c')]).toEqual([['b', 'd'], 2]);
    // The server does not know yet: neither its list nor its count may bring the row back.
    await store.fetch('c');
    // The reply counts 3, and the one dismissal still held back is taken off, which gives 2.
    expect([shown(), channels.openDecisionsOf('c')]).toEqual([['b', 'd'], 2]);
    // One millisecond short of the five seconds, the last moment at which undo must still work.
    vi.advanceTimersByTime(4999);
    expect(store.undoDismiss('a')).toBe(true);
    expect([shown(), channels.openDecisionsOf('c')]).toEqual([['a', 'b', 'd'], 3]);
    await vi.advanceTimersByTimeAsync(9999);
    expect(dismissDecision).not.toHaveBeenCalled();
  });

  test('is committed then, or at once when the app goes away', async () => {
    const onCommit = vi.fn();
    dismiss(onCommit);
    store.flushDismisses('elsewhere');
    expect(onCommit).not.toHaveBeenCalled();
    store.flushDismisses();
    expect(onCommit).toHaveBeenCalledOnce();
    expect(store.undoDismiss('a')).toBe(false);
    // The flush has already committed it, so the time running out must not send it a second time.
    await vi.advanceTimersByTimeAsync(9999);
    expect(dismissDecision).toHaveBeenCalledOnce();
    expect([shown(), channels.openDecisionsOf('c')]).toEqual([['b', 'd'], 2]);
  });

  test('that fails brings the row back with the reason', async () => {
    dismissDecision.mockRejectedValueOnce(KelvoApiError.noReply());
    dismiss();
    await vi.advanceTimersByTimeAsync(5000);
    expect(rowOf('a')).toMatchObject({ error: '没忽略成：网络没连上', retryable: false });
    expect(channels.openDecisionsOf('c')).toBe(3);
  });

  test('of a decision that closes meanwhile needs no word to the server', async () => {
    dismiss();
    // The update drops the waiting dismissal; otherwise it would still be sent when the five
    // seconds are over.
    update('a', 'answered', 2);
    await vi.advanceTimersByTimeAsync(9999);
    expect(dismissDecision).not.toHaveBeenCalled();
    expect([shown(), channels.openDecisionsOf('c')]).toEqual([['b', 'd'], 2]);
  });
});

test('what began under one sign-in never touches the next', async () => {
  const reply = later<ChatDecisionList>();
  const outcome = later<{ offline: boolean; serverId: string }>();
  store.dismiss({ channelId: 'c', decisionId: 'd' });
  pick('a', 'b');
  // Every send of the batch gets this same pending promise, so the batch is still under way at the
  // sign-out.
  send.mockReturnValue(outcome.promise);
  const batch = answerAll();
  listDecisions.mockReturnValueOnce(reply.promise);
  const fetching = store.fetch('c');
  store.clearOnLogout();

  await store.ensureLoaded('c');
  pick('a');
  // This answer never ends, so the row can only stop sending if a result of the old batch wrongly
  // reaches it.
  send.mockReturnValue(new Promise(() => {}));
  void answer('a');
  // The old reply is an empty list. It belongs to a book that has been replaced, so it must not
  // clear the three rows read since.
  reply.resolve(ChatDecisionList.of({}));
  outcome.resolve({ offline: false, serverId: 's' });
  await fetching;
  expect(await batch).toEqual({ failedIds: [], focusId: undefined });
  await vi.advanceTimersByTimeAsync(9999);
  // d is listed again because signing out discards a waiting dismissal without committing it.
  expect(shown()).toEqual(['a', 'b', 'd']);
  expect(rowOf('a')?.sending).toBe(true);
  expect(dismissDecision).not.toHaveBeenCalled();
});
