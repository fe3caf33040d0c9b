/*
 * Checks that a timeline keeps one sorted list with each id once, however messages get in: one at
 * a time, as a page or through the constructor. Lists read earlier serve to show that changes
 * leave them alone.
 */
import { expect, test } from 'vitest';
import { ids, message } from '../testing/message_stand_ins';
import { Timeline } from './timeline';

test('messages stand by time, then by sequence, then by id, whatever order they come in', () => {
  const timeline = new Timeline();
  const local = message('local-c', 5);
  // At time 5 the sequence decides first, so z with 1 precedes a and b, which share 2 and fall
  // back to their ids.
  const list = [
    message('b', 5, { orderSeq: 2 }),
    message('a', 5, { orderSeq: 2 }),
    message('z', 5, { orderSeq: 1 }),
    local,
    message('y', 4, { orderSeq: 9 }),
  ];
  for (const one of list) timeline.put(one);
  expect(ids(timeline.messages)).toBe('y local-c z a b');
  expect(new Timeline(list).messages).toEqual(timeline.messages);
});

test('a new copy takes the place of the old one, or its own when its time is another', () => {
  const timeline = new Timeline([message('a', 1), message('b', 2), message('c', 3)]);
  const before = timeline.messages;
  timeline.put(message('b', 2, { text: 'new' }));
  expect(timeline.messages.map(({ text }) => text)).toEqual(['a', 'new', 'c']);
  // The time moves from 2 to 9, so b must leave its old place and pass c.
  timeline.put(message('b', 9));
  expect(ids(timeline.messages)).toBe('a c b');
  expect(ids(before)).toBe('a b c');
});

test('only what is missing is added, and nothing without an id', () => {
  const held = message('b', 2, { text: 'held' });
  const timeline = new Timeline([held]);
  // Of these four only one a counts: b is held and keeps its text, the second a is a duplicate,
  // and the last has no id.
  const page = [message('b', 2), message('a', 1), message('a', 1), message('', 3)];
  expect(timeline.addMissing(page)).toBe(1);
  expect(timeline.messages).toEqual([message('a', 1), held]);
  expect([timeline.remove('b'), timeline.remove('b')]).toEqual([true, false]);
});
