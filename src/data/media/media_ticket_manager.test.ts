/*
 * Drives the ticket manager with fake time, a lifecycle state that the tests set by hand, and a
 * ticket source that numbers its answers. The current ticket is read back out of a signed address,
 * so the tests see only what callers would see. Covered are the signing rules, the renewal timer,
 * the pause in the background and answers that come too late.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import type { AppLifecycleState } from '../../platform/app_lifecycle';
import { MediaTicketManager } from './media_ticket_manager';

/**
 * The async variant also lets promise callbacks run, so `minutes(0)` is enough to deliver an
 * answer that is already there.
 */
const minutes = (n: number) => vi.advanceTimersByTimeAsync(n * 60_000);

let state: ValueNotifier<AppLifecycleState>;
let tickets: MediaTicketManager;
/** Gives T1, T2 and so on. */
const fetchTicket = vi.fn<() => Promise<string | undefined>>();

beforeEach(() => {
  vi.useFakeTimers();
  let count = 0;
  fetchTicket.mockReset().mockImplementation(async () => `T${++count}`);
  state = new ValueNotifier<AppLifecycleState>('resumed');
  tickets = new MediaTicketManager({
    server: 'https://api.test',
    lifecycle: { state },
    fetchTicket,
  });
});
afterEach(() => {
  tickets.stop();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

/**
 * Undefined while there is no ticket, because the address then has no "mt=" to split at.
 */
const current = () => tickets.sign('/a').split('mt=')[1];

// What stands before "@" is user information, not the host: such an address gets the ticket only
// when its upload path is moved to our server. A "?" behind "#" starts no query.
test.each([
  ['/uploads/a.png', 'https://api.test/uploads/a.png?mt=a%2Fb%26c'],
  ['/uploads/a.png?w=1', 'https://api.test/uploads/a.png?w=1&mt=a%2Fb%26c'],
  ['/a.mp4#t=1?', 'https://api.test/a.mp4?mt=a%2Fb%26c#t=1?'],
  ['HTTPS://API.test/a', 'HTTPS://API.test/a?mt=a%2Fb%26c'],
  ['//evil.test/uploads/a', 'https://api.test//evil.test/uploads/a?mt=a%2Fb%26c'],
  ['https://files.test/uploads/a.png?w=1', 'https://api.test/uploads/a.png?w=1&mt=a%2Fb%26c'],
  ['https://api.test@evil.test/uploads/a', 'https://api.test/uploads/a?mt=a%2Fb%26c'],
  ['https://evil.test/uploads/../a', 'https://evil.test/uploads/../a'],
  ['https://evil.test/a', 'https://evil.test/a'],
  ['https://api.test@evil.test/a', 'https://api.test@evil.test/a'],
  ['https://api.test.evil.test/a', 'https://api.test.evil.test/a'],
  ['http://api.test/a', 'http://api.test/a'],
  ['file://local-1', 'file://local-1'],
  ['', ''],
])('%j is signed as %j', async (url, signed) => {
  expect(tickets.sign('/a')).toBe('https://api.test/a');
  fetchTicket.mockResolvedValue('a/b&c');
  await tickets.refreshNow();
  expect(tickets.sign(url)).toBe(signed);
});

test('in use, the ticket is renewed every eight minutes', async () => {
  tickets.start();
  tickets.start();
  await minutes(7.9);
  expect(current()).toBe('T1');
  await minutes(0.1);
  expect(current()).toBe('T2');
  // The rejection replaces one numbered answer without raising the count, so the next success is
  // T3; the timer goes on after the failure.
  fetchTicket.mockRejectedValueOnce(new Error('offline'));
  await minutes(8);
  expect(current()).toBe('T2');
  await minutes(8);
  expect(current()).toBe('T3');
});

test('a clock that is set back does not make an old ticket a new one', async () => {
  tickets.start();
  await minutes(7);
  // At the eighth minute the wall clock shows an age of 7 - 5 + 1 = 3 minutes; the steady one
  // shows 8, and the larger counts.
  vi.setSystemTime(Date.now() - 5 * 60_000);
  await minutes(1);
  expect(current()).toBe('T2');
});

test('in the background it is left alone, and renewed on return when it is old', async () => {
  tickets.start();
  await minutes(1);
  state.value = 'paused';
  await minutes(2);
  // This state does not count as background. The ticket is 3 minutes old, so the timer is set for
  // the remaining 5.
  state.value = 'inactive';
  await minutes(4.9);
  expect(current()).toBe('T1');
  await minutes(0.1);
  expect(current()).toBe('T2');
  state.value = 'paused';
  await minutes(60);
  expect(current()).toBe('T2');
  state.value = 'resumed';
  await minutes(0);
  expect(current()).toBe('T3');
});

test('one request serves all who want a new ticket; one of an earlier sign-in is dropped', async () => {
  const answers: ((ticket: string) => void)[] = [];
  fetchTicket.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  tickets.start();
  void tickets.refreshNow();
  expect(answers).toHaveLength(1);
  // Stopping forgets the pending request, so the next start makes a second one; the first answer
  // then belongs to an earlier epoch and must not overwrite the newer ticket.
  tickets.stop();
  tickets.start();
  answers[1]?.('new');
  await minutes(0);
  answers[0]?.('old');
  await minutes(0);
  expect(current()).toBe('new');
  tickets.stop();
  expect(current()).toBeUndefined();
});
