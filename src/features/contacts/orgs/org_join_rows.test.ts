/*
 * Checks how OrgJoinRows keeps its rows steady while answers are under way, refused or done. The
 * tests play the server by hand: they replace the pending list, settle each answer when they
 * choose, and compare the rows as short strings.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { type TestAnswer, testAnswer } from '../../../core/testing/test_answer';
import { OrgJoinRequestView } from '../../../protocol/organisation';
import { OrgJoinRows } from './org_join_rows';

function joinRows({ isAdmin = true } = {}) {
  const answers: TestAnswer<void>[] = [];
  let pending: readonly OrgJoinRequestView[] = [];
  const changes = new Emitter();
  const rows = new OrgJoinRows(
    {
      changes,
      isAdminOf: () => isAdmin,
      pendingOf: () => pending,
      // Every call leaves an unsettled promise in answers, so a test can look at the row while it
      // is busy and count the requests that were really sent.
      handleRequest: () => {
        const answer = testAnswer();
        answers.push(answer);
        return answer.promise;
      },
    },
    'org',
  );
  const server = (...ids: string[]) => {
    pending = ids.map((id) => OrgJoinRequestView.fromJson({ id }));
    changes.emit();
  };
  const shown = () =>
    rows.rows.value.map(({ request, busy, leaving }) =>
      [request.id, busy && 'busy', leaving && 'leaving'].filter(Boolean).join(' '),
    );
  // A new object does for a row, because answer looks up the current one by its request id.
  const row = (id: string) => ({ request: OrgJoinRequestView.fromJson({ id }), leaving: false });
  return { rows, server, shown, row, answers };
}

test('an answered request leaves from its place and does not come back', async () => {
  const { rows, server, shown, row, answers } = joinRows();
  server('a', 'b', 'c');
  const done = rows.answer(row('b'), 'approve');
  // The row is already busy, so the second tap is dropped without a request.
  expect(await rows.answer(row('b'), 'reject')).toBe(false);
  server('a', 'c', 'd', 'e');
  // The server no longer lists b, yet it stays while busy. The new d and e go above the rest in
  // reverse order, so a, b and c keep their order below.
  expect(shown()).toEqual(['e', 'd', 'a', 'b busy', 'c']);
  answers[0]?.resolve();
  expect(await done).toBe(true);
  // The list that was read before the answer still has it.
  server('a', 'b', 'c');
  expect(shown()).toEqual(['a', 'b leaving', 'c']);
  rows.gone('b');
  expect(shown()).toEqual(['a', 'c']);
});

test('a tap that comes while the rows close up lets nobody in', async () => {
  vi.useFakeTimers();
  const { rows, server, row, answers } = joinRows();
  server('a', 'b', 'c');
  const done = rows.answer(row('a'), 'approve');
  answers[0]?.resolve();
  await done;
  expect(await rows.answer(row('c'), 'approve')).toBe(false);
  rows.gone('a');
  // Together the two steps make exactly the 300 milliseconds of aimTime: at 299 a tap is still
  // dropped, at 300 it counts.
  vi.advanceTimersByTime(299);
  expect(await rows.answer(row('c'), 'approve')).toBe(false);
  vi.advanceTimersByTime(1);
  void rows.answer(row('c'), 'approve');
  // One request for a and one for c; the two early taps sent none.
  expect(answers).toHaveLength(2);
  vi.useRealTimers();
});

test('a refused answer leaves the request to be answered again, if it still waits', async () => {
  const { rows, server, shown, row, answers } = joinRows();
  server('a', 'b');
  // In the first round a is still listed after the refusal and stays. In the second the server has
  // dropped it meanwhile, so it goes once it is no longer busy.
  for (const [i, left] of [['a', 'b'], ['b']].entries()) {
    const done = rows.answer(row('a'), 'approve');
    server(...left);
    answers[i]?.reject(new Error('refused'));
    await expect(done).rejects.toThrow('refused');
    expect(shown()).toEqual(left);
  }
});

test('only those who administer the organisation see requests', () => {
  const { server, shown } = joinRows({ isAdmin: false });
  server('a');
  expect(shown()).toEqual([]);
});
