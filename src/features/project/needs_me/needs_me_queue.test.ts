/*
 * Drives a NeedsMeQueue through syncs, sends and timers, and checks the published items, mostly as
 * one line of text per state. Each test builds its own queue on mocked calls, while drafts, the
 * retrying reads and the queue itself are real. `show` plays the board, which repeats its whole
 * list of questions at every sync, and `gone` plays the screen reporting that a leaving card has
 * folded up. Time is faked, so both the moment an answer is shown and the retries move only when a
 * test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { testAnswer } from '../../../core/testing/test_answer';
import { SteadyReads } from '../../../data/link/steady_reads';
import { ProjectTaskInputView } from '../../../protocol/project_task_input';
import { sampleTask } from '../cards/sample_tasks';
import { ProjectAnswerDraft } from './answer_draft';
import { NeedsMeQueue, type ProjectNeedsMeAsk, type ProjectNeedsMeIo } from './needs_me_queue';

// The queue gets `Date.now` as its clock, so this local time is where the 09:05 in the expected
// answer lines comes from.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 0, 5, 9, 5) }));
afterEach(() => vi.useRealTimers());

/** A question that was asked at `since`. */
function ask(taskId: string, since: number, more: Partial<ProjectNeedsMeAsk> = {}) {
  // The queue tells questions of one task apart by `waitingSince` and the question text. The text
  // depends on the id alone here, so another `since` is enough to make another question: `ask('a',
  // 9)` after `ask('a', 1)`.
  const task = sampleTask({ taskId, waitingSince: since, waitingQuestion: `${taskId}？` });
  return { task, takeOver: false, coordinatorId: undefined, ...more };
}

/** An answer that ends with its question, as those that are kept for the task do. */
function newAnswer() {
  const draft = new ProjectAnswerDraft();
  let askedAt: number | undefined;
  return {
    draft,
    notesTaken: new Emitter<string>(),
    follow({ waitingSince }: ProjectNeedsMeAsk['task']) {
      // The queue calls `follow` for a new entry as well as for a changed question. Clearing only
      // on another `waitingSince` lets a draft survive when the same question is taken up again.
      if (askedAt !== waitingSince) draft.clear();
      askedAt = waitingSince;
    },
  };
}

function newQueue() {
  const reply = vi.fn<ProjectNeedsMeIo['reply']>(async () => {});
  const input = vi.fn<ProjectNeedsMeIo['input']>(async () => ProjectTaskInputView.of({}));
  const answers = new Map<string, ReturnType<typeof newAnswer>>();
  const answerOf = (taskId: string) => {
    // One answer per task id, whatever becomes of the queue's entry. Tests can therefore reach the
    // same draft and notes as the queue, even after the card has gone.
    const answer = answers.get(taskId) ?? newAnswer();
    answers.set(taskId, answer);
    return answer;
  };
  // With this default a rejected `reply` counts as not sent. Tests about lost confirmations
  // override it.
  const hasArrived = vi.fn<ProjectNeedsMeIo['hasArrived']>(async () => false);
  const queue = new NeedsMeQueue(
    { reply, hasArrived, input, answerOf, reads: new SteadyReads() },
    Date.now,
  );
  // `loaded` ends the queue's first phase with the first call. From the second call on, new
  // questions count as born and vanished ones leave visibly instead of being dropped.
  const show = (asks: readonly ProjectNeedsMeAsk[], paged: readonly string[] = []) =>
    queue.sync(asks, { loaded: true, pagedIds: new Set(paged) });
  const itemOf = (taskId: string) => {
    const item = queue.items.value.find((one) => one.ask.task.taskId === taskId);
    if (!item) throw new Error(`no question of ${taskId}`);
    return item;
  };
  /** The questions from top to bottom: the open one in brackets, leaving ones with a minus. */
  const looks = () =>
    queue.items.value
      .map(({ ask, isOpen, isLeaving }) => {
        const { taskId } = ask.task;
        return `${isLeaving ? '-' : ''}${isOpen ? `[${taskId}]` : taskId}`;
      })
      .join(' ');
  return { queue, reply, hasArrived, input, answerOf, show, itemOf, looks };
}

test('the oldest question is open at first; a new one takes its place unless the member answers', () => {
  const { queue, show, itemOf, looks } = newQueue();
  // Passed newest first on purpose: the queue sorts by waiting time, so a (1) comes before b (2)
  // and is opened.
  show([ask('b', 2), ask('a', 1)]);
  expect(looks()).toBe('[a] b');
  expect(itemOf('a').isBorn).toBe(false);

  const three = [ask('b', 2), ask('a', 1), ask('c', 3)];
  show(three);
  expect(looks()).toBe('a b [c]');
  expect(itemOf('c').isBorn).toBe(true);

  // The member has looked for these themselves.
  show([...three, ask('d', 4)], ['d']);
  expect(looks()).toBe('a b [c] d');
  expect(itemOf('d').isBorn).toBe(false);

  // Text makes the draft begun, which pins c: even the take-over f, which otherwise goes before
  // other arrivals, does not open. The blank text further down no longer counts as begun, so g can
  // take the place.
  itemOf('c').draft.text.value = '好';
  show([...three, ask('e', 5), ask('f', 6, { takeOver: true })]);
  expect(looks()).toBe('a b [c] -d e f');
  itemOf('c').draft.text.value = ' ';
  show([...three, ask('e', 5), ask('f', 6, { takeOver: true }), ask('g', 0, { takeOver: true })]);
  expect(looks()).toBe('[g] a b c -d e f');
  queue.open('b');
  expect(looks()).toBe('g a [b] c -d e f');
  // Focus alone holds the card open, before anything is typed.
  itemOf('b').draft.hasFocus = true;
  show([...three, ask('h', 9)]);
  expect(looks()).toContain('[b]');
});

test('what the member writes never gets to another question, and stays until they have seen why', () => {
  const { queue, reply, answerOf, show, itemOf, looks } = newQueue();
  const written = (taskId: string) => itemOf(taskId).draft.text.value;
  show([ask('a', 1), ask('b', 2)]);
  itemOf('a').draft.text.value = '好';
  queue.open('b');
  show([ask('b', 2), ask('a', 1)]);
  queue.open('a');
  expect(written('a')).toBe('好');
  // The same task asks something else.
  show([ask('a', 9), ask('b', 2)]);
  // The settled entry keeps its old ask, waiting since 1, so it stays above b (2). Taking over the
  // new ask at once would move it below b and put the old words under another question.
  expect(looks()).toBe('[a] b');
  expect([itemOf('a'), written('a')]).toMatchObject([{ question: 'a？', isSettled: true }, '好']);
  queue.acknowledge('a');
  expect(looks()).toBe('-[a] [b]');
  // Until this call the leaving card blocks the new question of its task. Removing the entry lets
  // the next update create a fresh one, with the draft that `follow` has cleared.
  queue.gone('a');
  expect([itemOf('a').isSettled, written('a')]).toEqual([false, '']);

  // Somebody else answers, while a third question waits for its turn.
  queue.open('b');
  itemOf('b').draft.text.value = '行';
  show([ask('a', 9), ask('c', 10)]);
  expect(looks()).toBe('[b] a c');
  // The page of the task has use for the words.
  answerOf('b').draft.clear();
  // Settling keeps a copy of the draft, so clearing the shared one does not touch the words on the
  // card.
  expect([itemOf('b').isSettled, written('b')]).toEqual([true, '行']);
  void queue.send('b');
  // No await is needed: `send` runs synchronously up to the call of `reply`, so a wrong call would
  // already be recorded.
  expect(reply).not.toHaveBeenCalled();
  // Whoever goes on has seen it.
  queue.open('c');
  expect(looks()).toBe('-[b] a [c]');
});

test('a question that is settled elsewhere leaves, looking as it did, and may come back before it has left', () => {
  const { queue, show, looks } = newQueue();
  show([ask('a', 9), ask('b', 2)]);
  show([ask('a', 9)]);
  expect(looks()).toBe('-[b] [a]');
  // The entry is still there in its leaving phase and goes back to live. It counts as an arrival,
  // so it is opened again in place of a.
  show([ask('a', 9), ask('b', 2)]);
  expect(looks()).toBe('[b] a');
  show([ask('a', 9)]);
  queue.gone('b');
  expect(looks()).toBe('[a]');
});

test('an answer is sent once, shows for a moment and then leaves', async () => {
  const { queue, reply, show, itemOf, looks } = newQueue();
  const options = { options: ['红', '蓝'], recommended: undefined };
  const colour = ask('a', 1);
  const asks = [{ ...colour, task: { ...colour.task, inputOptions: options } }, ask('b', 2)];
  show(asks);
  // The task has options and none is chosen yet, so the draft yields no answer and `send` returns
  // quietly.
  await queue.send('a');
  expect(reply).not.toHaveBeenCalled();

  const { draft } = itemOf('a');
  draft.option.value = 1;
  draft.text.value = ' 深一点 ';
  // The board hears of the answer before the member does.
  reply.mockImplementation(async () => show([ask('b', 2)]));
  // The first call marks the draft as sending before it reaches `reply`, so the second returns at
  // once. The board drops a during that same call, and the card stays because an entry on its way
  // is skipped by the update.
  const sending = [queue.send('a'), queue.send('a')];
  expect(looks()).toBe('[a] b');
  await Promise.all(sending);
  expect(reply.mock.calls).toEqual([['a', { optionIndex: 1, text: '深一点' }]]);
  // Option index 1 gives the letter B (65 + 1) and the second label; the text goes out trimmed.
  expect(itemOf('a').sent).toEqual(['你 09:05 选了 B：蓝', '补一句：深一点']);
  expect(looks()).toBe('[a] b');

  await vi.advanceTimersByTimeAsync(1600);
  expect(looks()).toBe('-[a] [b]');
  queue.gone('a');
  expect(looks()).toBe('[b]');
});

test('answering goes on with the next one below, and moves none that the member has opened', async () => {
  const { queue, show, itemOf, looks } = newQueue();
  // The board keeps listing all four throughout. Answered ones stay away because the queue
  // remembers their signatures.
  show([ask('a', 1), ask('b', 2), ask('c', 3), ask('d', 4)]);
  const send = (taskId: string) => {
    itemOf(taskId).draft.text.value = '好';
    return queue.send(taskId);
  };
  queue.open('b');
  await send('b');
  await vi.advanceTimersByTimeAsync(1600);
  expect(looks()).toBe('a -[b] [c] d');
  queue.gone('b');

  await send('c');
  queue.open('d');
  await vi.advanceTimersByTimeAsync(1600);
  // Cards above the open one do not fold, as that would shift d while it is being read. c has been
  // shown long enough but waits; once d's own answer has been seen too, both leave together.
  expect(looks()).toBe('a [c] [d]');
  await send('d');
  expect(looks()).toBe('a [c] [d]');
  await vi.advanceTimersByTimeAsync(1600);
  // Nothing live is left below d, so the search starts again from the top and finds a.
  expect(looks()).toBe('[a] -[c] -[d]');
});

test('an answered question stays away until its task asks another', async () => {
  const { queue, show, itemOf, looks } = newQueue();
  show([ask('a', 1)]);
  itemOf('a').draft.text.value = '好';
  await queue.send('a');
  show([ask('a', 5)]);
  // The answer is still to be seen.
  expect(itemOf('a').sent).toEqual(['你 09:05 答了：好']);
  show([ask('a', 1)]);
  await vi.advanceTimersByTimeAsync(1600);
  queue.gone('a');
  show([ask('a', 5)]);
  expect(looks()).toBe('[a]');
  expect(itemOf('a')).toMatchObject({ sent: undefined, isBorn: true });
});

test('an answer that does not go out changes nothing', async () => {
  const { queue, reply, show, itemOf } = newQueue();
  show([ask('a', 1)]);
  itemOf('a').draft.text.value = '好';
  reply.mockRejectedValueOnce(new Error('no network'));
  await expect(queue.send('a')).rejects.toThrow('no network');
  expect(itemOf('a')).toMatchObject({ sent: undefined, isOpen: true });
  expect(itemOf('a').draft.text.value).toBe('好');
  await queue.send('a');
  expect(itemOf('a').sent).toEqual(['你 09:05 答了：好']);
});

test.each<[finds: string, isOwn: boolean, next: ProjectNeedsMeAsk[], goesFirst: boolean]>([
  ['its own answer when the question has gone', true, [], false],
  ['its own answer when the question goes before the failure', true, [], true],
  ['its own answer when the board has not heard of it', true, [ask('a', 1)], true],
  ['its own answer when the task asks something else', true, [ask('a', 9)], false],
  ['that somebody else was faster', false, [], false],
])(
  'an answer whose confirmation was lost: the member finds %s',
  async (_, isOwn, next, goesFirst) => {
    const { queue, reply, hasArrived, show, itemOf } = newQueue();
    show([ask('a', 1)]);
    itemOf('a').draft.text.value = '好';
    hasArrived.mockResolvedValue(isOwn);
    // The first look fails while the question still stands, so `send` rejects and the answer is
    // remembered as unconfirmed. The sync that follows makes the queue look once more, and that
    // gets `isOwn`.
    if (!goesFirst) hasArrived.mockRejectedValueOnce(new Error('no network'));
    reply.mockImplementationOnce(async () => {
      if (goesFirst) show(next);
      throw new Error('no network');
    });
    if (goesFirst) await queue.send('a');
    else await expect(queue.send('a')).rejects.toThrow('no network');
    if (!goesFirst) show(next);
    // That second look runs detached from `send`; advancing by zero lets its promises finish.
    await vi.advanceTimersByTimeAsync(0);
    const { sent, isSettled, draft } = itemOf('a');
    expect([sent, isSettled, draft.text.value]).toEqual(
      isOwn ? [['你 09:05 答了：好'], false, ''] : [undefined, true, '好'],
    );
  },
);

test.each([
  ['before the answer fails', 0],
  ['while it is asked what became of it', 1],
  ['after the member has read that it failed', 2],
])(
  'an answer of which nobody knows for long is not called useless, when its question goes %s',
  async (_, newsAt) => {
    const { queue, reply, hasArrived, show, itemOf } = newQueue();
    show([ask('a', 1)]);
    itemOf('a').draft.text.value = '好';
    const wasSettled = vi.fn();
    // Listens to every published list, since a card that was called settled for just an instant
    // would not show in the final state.
    queue.items.listen((items) => items.some(({ isSettled }) => isSettled) && wasSettled());
    const [answered, found] = [testAnswer<void>(), testAnswer<boolean>()];
    reply.mockReturnValueOnce(answered.promise);
    hasArrived.mockReturnValueOnce(found.promise).mockRejectedValueOnce(new Error('no network'));
    hasArrived.mockRejectedValueOnce(new Error('no network')).mockResolvedValue(true);
    const sending = queue.send('a').catch(() => {});
    const steps = [
      () => answered.reject(new Error('no network')),
      () => found.reject(new Error('no network')),
    ];
    // Puts the disappearance of the question before, between or after the two failures, as
    // `newsAt` is 0, 1 or 2.
    steps.splice(newsAt, 0, () => show([]));
    for (const step of steps) {
      step();
      await vi.advanceTimersByTimeAsync(0);
    }
    expect(itemOf('a').sent).toBeUndefined();
    // Once the question is gone, failed looks are repeated by the steady reads on the fake clock.
    // `sending` is awaited only afterwards, because in the first two cases it depends on those
    // retries and would hang.
    await vi.advanceTimersByTimeAsync(3000);
    await sending;
    expect(itemOf('a').sent).toEqual([expect.stringContaining('答了：好')]);
    expect(wasSettled).not.toHaveBeenCalled();
  },
);

test('on a line that stays silent, the member soon reads that an answer did not go out', async () => {
  const { queue, reply, hasArrived, show, itemOf } = newQueue();
  show([ask('a', 1)]);
  itemOf('a').draft.text.value = '好';
  reply.mockRejectedValueOnce(new Error('no network'));
  // A look that never ends is given up after a while. As the question still stands, that counts as
  // not arrived, and the member may send again.
  hasArrived.mockReturnValueOnce(new Promise(() => {}));
  const told = vi.fn();
  queue.send('a').catch(told);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toHaveBeenCalledOnce();
  expect(itemOf('a').draft.sending.value).toBe(false);
});

test('what was written for a settled question leaves once it has gone out as a note', () => {
  const { queue, answerOf, show, itemOf, looks } = newQueue();
  show([ask('a', 1)]);
  // The trailing blank is trimmed before the words are looked for in a note, so a note that merely
  // contains 蓝 matches.
  itemOf('a').draft.text.value = '蓝 ';
  show([]);
  answerOf('a').notesTaken.emit('快点');
  expect(itemOf('a').isSettled).toBe(true);
  answerOf('a').notesTaken.emit('快点\n蓝');
  expect(looks()).toBe('-[a]');
  queue.gone('a');
  // Leaving also ends the listening for notes; otherwise listeners would pile up on an answer that
  // outlives the card.
  expect([looks(), answerOf('a').notesTaken.hasListeners]).toEqual(['', false]);
});

test('only the open question loads its full text', async () => {
  const { queue, input, show, itemOf } = newQueue();
  const signals: AbortSignal[] = [];
  // Ignores the abort signal on purpose: the text for a still arrives, and the queue must drop it
  // because that load is no longer the current one.
  input.mockImplementation(async (taskId, signal) => {
    signals.push(signal);
    await new Promise((resolve) => setTimeout(resolve, 100));
    return ProjectTaskInputView.of({ waiting: true, question: `全文 ${taskId}` });
  });
  show([ask('a', 1), ask('b', 2)]);
  queue.open('b');
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false]);
  await vi.advanceTimersByTimeAsync(100);
  expect([itemOf('a').question, itemOf('b').question]).toEqual(['a？', '全文 b']);
  // Another question of the same task.
  show([ask('a', 1), ask('b', 3)]);
  // A new question discards the loaded text, so the short one shows until the second load for b is
  // done.
  expect(itemOf('b').question).toBe('b？');
  expect(input.mock.calls.map(([taskId]) => taskId)).toEqual(['a', 'b', 'b']);
});
