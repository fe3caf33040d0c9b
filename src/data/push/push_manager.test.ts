/*
 * Drives PushManager against a fake gateway under fake timers, so that retry delays, badge bursts
 * and repeated taps pass without real waiting. pushManager() builds the manager with its doubles
 * and hands back helpers that play the member signing in or out and the push service telling of a
 * notification. Signing in also sets the service up, so tests sign in before they send events. The
 * two tables check the parsing of events alone, without a manager.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Emitter, ValueNotifier } from '../../core/notifier';
import type { AppLifecycleState } from '../../platform/app_lifecycle';
import type { PushEvents } from './push_gateway';
import { PushManager } from './push_manager';
import { androidNotificationIdFromEvent, openTargetFromEvent } from './push_open_target';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function pushManager({ launchedBy }: { launchedBy?: object } = {}) {
  // Set when init() adds the handler; tap and receive do nothing before that.
  let events: PushEvents | undefined;
  const gateway = {
    addEventHandler: (given: PushEvents) => {
      events = given;
      return () => {};
    },
    setup: vi.fn(async () => {}),
    requestRequiredPermission: vi.fn(async () => {}),
    getRegistrationID: vi.fn(async () => 'r1'),
    getLaunchAppNotification: vi.fn(async (): Promise<unknown> => launchedBy),
    setBadge: vi.fn(async (_count: number) => {}),
    clearNotification: vi.fn(async (_id: number) => {}),
  };
  const lifecycle = { state: new ValueNotifier<AppLifecycleState>('resumed') };
  const unread = { changes: new Emitter(), badgeKnown: true, totalUnread: 3 };
  const reportDevice = vi.fn(async (_registrationId: string, _platform: string) => {});
  const member = { id: undefined as string | undefined };
  const manager = new PushManager({
    gateway,
    lifecycle,
    unread,
    reportDevice,
    currentMemberId: () => member.id,
  });
  return {
    manager,
    gateway,
    lifecycle,
    unread,
    reportDevice,
    async signIn(id: string) {
      // Changes before the manager is told, as handleLoggedIn reads it at once to write the badge.
      member.id = id;
      manager.handleLoggedIn();
      // Lets the gateway's resolved promises deliver the registration id and the launch
      // notification.
      await vi.advanceTimersByTimeAsync(0);
    },
    signOut() {
      member.id = undefined;
      manager.handleLoggedOut();
    },
    tap: (extras: object) => events?.onNotificationOpened({ extras }),
    receive: (id: unknown) =>
      events?.onNotificationReceived({ extras: { 'cn.jpush.android.NOTIFICATION_ID': id } }),
    // Emptying the record makes each reading show just the badges written since the one before.
    badges: () => gateway.setBadge.mock.calls.splice(0).map(([count]) => count),
  };
}

// A project opens only for kind 'needs', so a bare projectId yields nothing. A value beside the
// EXTRA entry beats one inside it unless it is empty: '' falls through to c9.
test.each([
  [
    { kind: 'needs', projectId: 'p1', taskId: 't1' },
    { projectId: 'p1', taskId: 't1' },
  ],
  [{ kind: 'needs', channelId: 'c1' }, { channelId: 'c1' }],
  [{ projectId: 'p1' }, undefined],
  [{ 'cn.jpush.android.EXTRA': '{"channelId":"c9"}' }, { channelId: 'c9' }],
  [{ 'cn.jpush.android.EXTRA': { channelId: 'c9' }, channelId: 'c1' }, { channelId: 'c1' }],
  [{ 'cn.jpush.android.EXTRA': { channelId: 'c9' }, channelId: '' }, { channelId: 'c9' }],
  [{ 'cn.jpush.android.EXTRA': '{"channelId":' }, undefined],
  ['no map', undefined],
])('a notification with %j opens %j', (extras, target) => {
  expect(openTargetFromEvent({ extras })).toEqual(target);
});

test.each([
  ['17', 17],
  [17, 17],
  ['x17', undefined],
  [1.5, undefined],
])('%j in the tray is number %j', (id, number) => {
  const event = { extras: { 'cn.jpush.android.NOTIFICATION_ID': id } };
  expect(androidNotificationIdFromEvent(event)).toBe(number);
});

describe('the device', () => {
  test('is registered once a member, and the link hears its id', async () => {
    const { manager, reportDevice, signIn, signOut } = pushManager();
    const heard = vi.fn();
    manager.attachRegistrationIdListener(heard);
    manager.init();
    await vi.advanceTimersByTimeAsync(0);
    expect(heard).toHaveBeenCalledWith('r1');
    // The id is known by now but no member is, and a report needs both.
    expect(reportDevice).not.toHaveBeenCalled();
    await signIn('m1');
    await signIn('m1');
    expect(reportDevice).toHaveBeenCalledExactlyOnceWith('r1', 'android');
    signOut();
    await signIn('m2');
    expect(reportDevice).toHaveBeenCalledTimes(2);
    manager.dispose();
  });

  test('is registered again for a sign-in that comes while the last one was registering', async () => {
    const { manager, reportDevice, signIn, signOut } = pushManager();
    const answers: (() => void)[] = [];
    reportDevice.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    await signIn('m1');
    signOut();
    await signIn('m1');
    // Sign-out forgets the report under way; otherwise m1:r1 would pass for one still being told,
    // and the second sign-in would send nothing.
    expect(answers).toHaveLength(2);
    // Belongs to attempt 1. When its callback runs the counter stands at 5, after two sign-outs
    // and two more reports, so it cannot mark the device as reported.
    answers[0]?.();
    signOut();
    await signIn('m1');
    expect(answers).toHaveLength(3);
    manager.dispose();
  });

  test('is tried five times, and anew when the app comes back', async () => {
    const { manager, lifecycle, reportDevice, signIn } = pushManager();
    reportDevice.mockRejectedValue(new Error('busy'));
    await signIn('m1');
    await vi.advanceTimersByTimeAsync(29_999);
    expect(reportDevice).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(600_000);
    // The first call and four retries 30 seconds apart; the fifth failure in a row sets no further
    // timer.
    expect(reportDevice).toHaveBeenCalledTimes(5);
    lifecycle.state.value = 'paused';
    lifecycle.state.value = 'resumed';
    await vi.advanceTimersByTimeAsync(30_000);
    // Coming back resets the failures and sends the sixth call at once. The seventh follows 30
    // seconds later, and its failure leaves a timer for dispose() to clear.
    expect(reportDevice).toHaveBeenCalledTimes(7);
    manager.dispose();
    expect(vi.getTimerCount()).toBe(0);
  });
});

test('the badge follows the unread total, in bursts while the member looks', async () => {
  const { manager, lifecycle, unread, signIn, signOut, badges } = pushManager();
  await signIn('m1');
  expect(badges()).toEqual([3]);
  for (const total of [4, 5]) {
    unread.totalUnread = total;
    unread.changes.emit();
  }
  expect(badges()).toEqual([]);
  vi.advanceTimersByTime(250);
  // The total is still 5, the number last written, so this change writes nothing.
  unread.changes.emit();
  vi.advanceTimersByTime(250);
  expect(badges()).toEqual([5]);

  lifecycle.state.value = 'paused';
  unread.totalUnread = -1;
  unread.changes.emit();
  // Behind, the write comes without the delay, and -1 is raised to 0.
  expect(badges()).toEqual([0]);
  lifecycle.state.value = 'resumed';
  // Written although it is 0 again, because coming back forgets the last number.
  expect(badges()).toEqual([0]);
  signOut();
  unread.totalUnread = 9;
  unread.changes.emit();
  vi.advanceTimersByTime(250);
  // This 0 comes from the sign-out; the 9 is dropped when the timer fires, as nobody is signed in.
  expect(badges()).toEqual([0]);
  manager.dispose();
});

describe('a tapped notification', () => {
  test('waits for the screens and for the lock, and the newest wins', async () => {
    const { manager, signIn, tap } = pushManager({ launchedBy: { extras: { channelId: 'c0' } } });
    const opened = vi.fn();
    await signIn('m1');
    manager.attachOpener(opened);
    expect(opened).toHaveBeenLastCalledWith({ channelId: 'c0' });
    manager.holdOpens(true);
    tap({ channelId: 'c1' });
    tap({ channelId: 'c2' });
    expect(opened).toHaveBeenCalledOnce();
    manager.holdOpens(false);
    // One target waits at a time, so c2 has replaced c1 and the release opens it alone.
    expect(opened).toHaveBeenCalledTimes(2);
    expect(opened).toHaveBeenLastCalledWith({ channelId: 'c2' });

    tap({ channelId: 'c2' });
    expect(opened).toHaveBeenCalledTimes(2);
    // A repeat is dropped while less than 3000 ms have passed, so at exactly 3000 the same target
    // opens again.
    vi.advanceTimersByTime(3000);
    tap({ channelId: 'c2' });
    expect(opened).toHaveBeenCalledTimes(3);
    manager.dispose();
  });

  test('does not open under the next sign-in', async () => {
    const { manager, signIn, signOut, tap } = pushManager();
    await signIn('m1');
    // With no opener attached the target waits, until the sign-out throws it away.
    tap({ channelId: 'c1' });
    signOut();
    await signIn('m2');
    const opened = vi.fn();
    manager.attachOpener(opened);
    expect(opened).not.toHaveBeenCalled();
    manager.dispose();
  });
});

test('a notification that comes while the app is in front leaves the tray', async () => {
  const { manager, gateway, lifecycle, signIn, receive } = pushManager();
  await signIn('m1');
  receive('17');
  lifecycle.state.value = 'paused';
  receive('18');
  // The text '17' is cleared as a number; 18 came while the app was paused and stays in the tray.
  expect(gateway.clearNotification.mock.calls).toEqual([[17]]);
  manager.dispose();
});
