import { expect, test, vi } from 'vitest';
import { ChatHandover } from './chat_handover';

const chatAt = (offset: number) => {
  const letGo = vi.fn();
  return { flushDraft: vi.fn(), readOffset: () => offset, hold: vi.fn(() => letGo), letGo };
};

test('the next page begins where the last one was, however often it is made', () => {
  const handover = new ChatHandover();
  const chat = chatAt(120);
  handover.registerActive('c', chat);
  handover.capture('d');
  handover.capture('c');
  expect(chat.flushDraft).toHaveBeenCalledOnce();
  // Asked twice below, since reading a place must not use it up. Capturing 'd', which has no open
  // page, leaves nothing behind.
  const places = () => ['d', 'c'].map((id) => handover.placeOf(id));
  expect([places(), places()]).toEqual([
    [undefined, 120],
    [undefined, 120],
  ]);
  expect(chat.hold).toHaveBeenCalledOnce();
  expect(chat.letGo).not.toHaveBeenCalled();
  handover.registerActive('c', chatAt(120));
  expect(places()).toEqual([undefined, undefined]);
  expect(chat.letGo).toHaveBeenCalledOnce();
});

test('a chat at its newest message leaves no place', () => {
  const handover = new ChatHandover();
  handover.registerActive('c', chatAt(0));
  handover.capture('c');
  expect(handover.placeOf('c')).toBeUndefined();
});

test('the end of an old page leaves the new one of the same chat', () => {
  const handover = new ChatHandover();
  const endOld = handover.registerActive('c', chatAt(1));
  handover.registerActive('c', chatAt(2));
  // The old end finds another object under 'c' and deletes nothing. If it deleted by id alone, the
  // capture would find no page.
  endOld();
  handover.capture('c');
  expect(handover.placeOf('c')).toBe(2);
});

test('a shell may leave while it is told', () => {
  const handover = new ChatHandover();
  const told: string[] = [];
  // The callback can use endFirst because attaching does not call it: the constant is set before
  // the first notification.
  const endFirst = handover.attachHomeShell(() => {
    told.push('first');
    endFirst();
  });
  handover.attachHomeShell(() => told.push('second'));
  handover.notifyExpandedToChat();
  handover.notifyExpandedToChat();
  expect(told).toEqual(['first', 'second', 'second']);
  expect(handover.hasHomeShell).toBe(true);
});
