/*
 * Plays out races between a list request and changes to its rows. Promises settled by hand fix the
 * order: what is noted while a request waits is replayed over its answer, and an unsaved change
 * also reaches requests that begin later.
 */
import { expect, test } from 'vitest';
import { LateAnswers } from './late_answers';
import { testAnswer } from './testing/test_answer';

interface Row {
  readonly id: string;
  readonly name: string;
}

const row = (id: string, name = 'old'): Row => ({ id, name });
const named = (name: string) => (old: Row | undefined) => old && { ...old, name };
const idOf = ({ id }: Row) => id;

test('what changed since the answer was asked for wins over it, and nothing older does', async () => {
  const late = new LateAnswers<Row>();
  const { promise, resolve } = testAnswer<readonly Row[]>();
  // No request is waiting yet, so this note is kept nowhere.
  late.note('a', named('before'));
  const asked = late.ask(promise);
  late.note('b', named('pushed'));
  late.note('b', named('pushed again'));
  late.note('c', () => undefined);
  late.note('d', () => row('d', 'came'));
  // The answer lacks this row, so the change gets undefined, returns it, and no row is added.
  late.note('not listed', named('x'));
  resolve([row('a'), row('b'), row('c')]);
  const { answer, since } = await asked;
  // The request is settled and its set of notes is no longer fed, so row a keeps its old name.
  late.note('a', named('after'));
  expect(since.upToDate(answer, idOf)).toEqual([
    row('a'),
    row('b', 'pushed again'),
    row('d', 'came'),
  ]);
  expect(since.rowOf('b', row('b'))).toEqual(row('b', 'pushed again'));
  expect([since.has('a'), since.has('b')]).toEqual([false, true]);
});

test('what the member set stands in all answers until the server has it, and is forgotten when refused', async () => {
  const late = new LateAnswers<Row>();
  const nameNow = async (answer: Promise<readonly Row[]>) => {
    const { answer: rows, since } = await late.ask(answer);
    return since.upToDate(rows, idOf).map(({ name }) => name);
  };
  const first = testAnswer();
  const saved = late.noteWhile(first.promise, 'a', named('set'));
  expect(await nameNow(Promise.resolve([row('a')]))).toEqual(['set']);
  first.resolve();
  await saved;
  // Once saved, the note is dropped, and a new answer counts as it came.
  expect(await nameNow(Promise.resolve([row('a')]))).toEqual(['old']);

  const second = testAnswer();
  const answer = testAnswer<readonly Row[]>();
  const refused = late.noteWhile(second.promise, 'a', named('refused'));
  const shown = nameNow(answer.promise);
  second.reject(new Error('no'));
  // The refusal must be handled before the answer arrives, since that is what takes the note back
  // out of the waiting request.
  await expect(refused).rejects.toThrow('no');
  answer.resolve([row('a')]);
  expect(await shown).toEqual(['old']);
});
