/*
 * Checks that `Answers` keeps the answers it gave, and swaps its function for another only when
 * one of those has changed.
 */
import { expect, test, vi } from 'vitest';
import { Answers } from './answers';
import { Emitter } from './notifier';

test('it tells only of answers that it gave and that are other ones now', () => {
  const names = new Map([
    ['a', { name: '阿启' }],
    ['b', { name: '小满' }],
  ]);
  const changes = new Emitter();
  // Each call builds a new object, so the `toBe` below can hold only when the kept answer is
  // handed back.
  const answers = new Answers((id) => ({ ...names.get(id) }), [changes]);
  const onChange = vi.fn();
  answers.listen(onChange);
  const first = answers.value('a');
  expect(answers.value('a')).toBe(first);

  names.set('b', { name: '大满' });
  changes.emit();
  expect(onChange).not.toHaveBeenCalled();

  const ask = answers.value;
  names.set('a', { name: '阿七' });
  changes.emit();
  expect(onChange).toHaveBeenCalledOnce();
  expect(answers.value).not.toBe(ask);
  expect(answers.value('a')).toEqual({ name: '阿七' });
  answers.dispose();
});
