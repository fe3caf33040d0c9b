/*
 * Checks how the list of requests follows the server without moving rows at a bad time. The fake
 * repository holds `pending` and `loaded` and signals its changes, while answers to requests stay
 * open until a test settles them. Rows are compared as short texts in their order, so place and
 * marks are checked together.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { type TestAnswer, testAnswer } from '../../../core/testing/test_answer';
import { PendingApprovalView } from '../../../protocol/friend';
import { NewFriendsList } from './new_friends_list';

/**
 * Ids given here are pending before the list is made, so their rows are not fresh. Without ids
 * `loaded` stays false and the list has nothing to compare with yet.
 */
function listOf(...first: string[]) {
  const answers: TestAnswer<void>[] = [];
  const social = {
    changes: new Emitter(),
    pending: [] as readonly PendingApprovalView[],
    loaded: false,
    handleApproval: () => {
      const answer = testAnswer();
      answers.push(answer);
      return answer.promise;
    },
  };
  const server = (...ids: string[]) => {
    social.pending = ids.map((refId) => PendingApprovalView.fromJson({ refId }));
    social.loaded = true;
    social.changes.emit();
  };
  if (first.length > 0) server(...first);
  const list = new NewFriendsList(social);
  const row = (id: string) => {
    const found = list.rows.value.find(({ approval }) => approval.refId === id);
    if (!found) throw new Error(`no row ${id}`);
    return found;
  };
  // Writes a row as its id and the marks it bears, such as "d fresh" or "b approve".
  const shown = () =>
    list.rows.value.map(({ approval, fresh, leaving, busy, outcome }) =>
      [approval.refId, fresh && 'fresh', leaving && 'leaving', busy && 'busy', outcome]
        .filter(Boolean)
        .join(' '),
    );
  return { list, server, shown, row, answers };
}

test('an answered row stays with its result, and newer ones come above it', async () => {
  const { list, server, shown, row, answers } = listOf('a', 'b', 'c');
  const done = list.answer(row('b'), 'approve');
  // The news of it may be faster than the answer.
  server('d', 'a', 'c');
  // "b" is no longer pending but stays because it is busy, and "d" is held back until the answer
  // is through.
  expect(shown()).toEqual(['a', 'b busy', 'c']);
  answers[0]?.resolve();
  await done;
  expect(shown()).toEqual(['d fresh', 'a', 'b approve', 'c']);
  // The row already has an outcome, so this second answer never reaches the server.
  await list.answer(row('b'), 'reject');
  expect(answers).toHaveLength(1);
});

test('the requests of a further page come below', () => {
  const { server, shown } = listOf('a', 'b');
  // "new" has nothing before it and goes to the top; "c" goes right below "b", and "d" below "c".
  server('new', 'a', 'b', 'c', 'd');
  expect(shown()).toEqual(['new fresh', 'a', 'b', 'c fresh', 'd fresh']);
});

test('a refused answer can be given again, unless the request is gone', async () => {
  const { list, server, shown, row, answers } = listOf('a', 'b');
  // In the first turn "a" is still pending after the refusal and is plain again. In the second it
  // has been withdrawn, so it starts to leave.
  for (const [i, left] of [['a', 'b'], ['b']].entries()) {
    const done = list.answer(row('a'), 'reject');
    server(...left);
    answers[i]?.reject(new Error('refused'));
    await expect(done).rejects.toThrow('refused');
    expect(shown()).toEqual([i === 0 ? 'a' : 'a leaving', 'b']);
  }
  list.gone('a');
  expect(shown()).toEqual(['b']);
});

test('nothing comes under a finger, but what is withdrawn goes', () => {
  const { list, server, shown } = listOf('a', 'b');
  list.touched = true;
  // "a" is only marked and keeps its place, so nothing shifts under the finger.
  server('c', 'b');
  expect(shown()).toEqual(['a leaving', 'b']);
  list.touched = false;
  expect(shown()).toEqual(['c fresh', 'a leaving', 'b']);
  // A request that comes back before its row has gone loses the mark.
  server('c', 'a', 'b');
  expect(shown()).toEqual(['c fresh', 'a', 'b']);
  // Without animation the missing rows are dropped at once.
  list.animates = false;
  server('b');
  expect(shown()).toEqual(['b']);
});

test('the first list is just there', () => {
  const { list, server, shown } = listOf();
  // A touch holds nothing back while there was no list before, and the first rows do not count as
  // fresh.
  list.touched = true;
  server('a');
  expect(shown()).toEqual(['a']);
});
