/*
 * Takes an app lock through start-up, PIN entry, time away, biometric prompts, sign-out and
 * changes made by another tab. `startLock` builds it over storage in memory, with a quick store
 * and mocked biometrics, and the tests compare `lock.value` with the record that is really stored.
 * The clock is faked, so time passes only when a test moves it. The order of the lifecycle calls
 * matters: time counts as away from `paused` on, not from `inactive`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import { AppLock } from './app_lock';
import type { AppLockRecord } from './app_lock_record';
import { AppLockStore } from './app_lock_store';
import type { AppLockBiometricResult } from './biometric_gateway';
import { appLockKey } from './stored_app_lock';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** Its hashes are the PINs themselves, as the real ones take their time. */
class QuickStore extends AppLockStore {
  override async create(memberId: string, pin: string): Promise<AppLockRecord> {
    return { memberId, salt: 's', hash: pin, biometric: false, failures: 0 };
  }
  override async rekey(record: AppLockRecord, pin: string) {
    // The member and the biometric choice outlive a change of PIN, while the failures start again
    // from 0.
    return { ...record, hash: pin, failures: 0 };
  }
  override async matches({ hash }: AppLockRecord, pin: string) {
    return hash === pin;
  }
  override isOutdated() {
    return false;
  }
}

const saved: AppLockRecord = {
  memberId: 'm1',
  salt: 's',
  hash: '1234',
  biometric: false,
  failures: 0,
};

/**
 * Nobody signed in is null, because passing undefined would bring in the default 'm1'. An
 * undefined record starts without a lock, and {} starts with the saved one, whose PIN is 1234.
 */
function startLock(record: Partial<AppLockRecord> | undefined, signedIn: string | null = 'm1') {
  const storage = new MemoryKeyValueStorage();
  const store = new QuickStore(storage, () => {});
  const held = record && { ...saved, ...record };
  // The lock is handed the record directly, and storage must hold the same one, since `stored()`
  // and the other-tab tests look there.
  if (held) storage.values.set(appLockKey, JSON.stringify(held));
  const biometrics = {
    status: async () => 'available' as const,
    kind: async () => 'android' as const,
    authenticate: vi.fn(async (): Promise<AppLockBiometricResult> => ({ ok: true })),
  };
  // Plays the app's part in a sign-out: the lock is told that the member is gone. `lock` is
  // declared further down, which works because this runs only later.
  const signOut = vi.fn(async () => lock.handleMember(undefined));
  const isSignInStored = vi.fn(async () => true);
  // The type is written out because `signOut` and `lock` refer to each other, so it could not be
  // inferred.
  const lock: AppLock = new AppLock({
    store,
    biometrics,
    signOut,
    isSignInStored,
    record: held,
    memberId: signedIn ?? undefined,
    lifecycle: 'resumed',
  });
  lock.handleLifecycle('resumed');
  // A missing record reads as null instead of breaking JSON.parse.
  const stored = () => JSON.parse(storage.values.get(appLockKey) ?? 'null');
  return { lock, signOut, isSignInStored, biometrics, stored, storage, store };
}

/** An open app with a lock. */
async function openApp(record: Partial<AppLockRecord> = {}) {
  const app = startLock(record);
  // Opens only while the record keeps the PIN 1234, so callers may override the other fields but
  // not the hash.
  await app.lock.verifyPin('1234');
  return app;
}

function goAway(lock: AppLock, ms: number) {
  lock.handleLifecycle('inactive');
  lock.handleLifecycle('paused');
  // The time passes after `paused`, as the wait would not count if the app were merely inactive.
  vi.advanceTimersByTime(ms);
  lock.handleLifecycle('resumed');
}

// With nobody signed in the record waits for its member. It goes when another member signs in, or
// when a sign-out had begun and the member is already gone.
test.each([
  ['its own member', {}, 'm1', { enabled: true, locked: true }, true],
  ['nobody', {}, null, { enabled: false, locked: false }, true],
  ['another member', {}, 'm2', { enabled: false, locked: false }, false],
  ['nobody, with a sign-out begun', { clearing: 'forgotPin' }, null, { locked: false }, false],
])('a stored lock at start-up, with %s signed in', async (_, record, signedIn, state, stays) => {
  const { lock, stored } = startLock(record, signedIn);
  expect(lock.value).toMatchObject(state);
  // Nothing has been awaited since the start, so the removal must already have happened.
  expect(stored() !== null).toBe(stays);
  expect(lock.takeSignOutReason()).toBe('clearing' in record ? record.clearing : undefined);
});

// A reason that is not known is ignored, but 5 failures have used up every attempt, so the second
// row signs out all the same, with the reason that follows from the count.
test.each([
  [{ clearing: 'forgotPin' }, 'forgotPin'],
  [{ clearing: 'nonsense', failures: 5 }, 'tooManyAttempts'],
])('a sign-out that was interrupted goes on at the next start', async (record, reason) => {
  const { lock, signOut, stored } = startLock(record);
  // The lock stays shut until the sign-out is through.
  expect(lock.value.locked).toBe(true);
  await vi.runAllTimersAsync();
  expect(signOut).toHaveBeenCalledOnce();
  expect(lock.value).toMatchObject({ enabled: false, locked: false });
  expect(stored()).toBeNull();
  expect(lock.takeSignOutReason()).toBe(reason);
  // The reason is handed out once; a second asking finds nothing.
  expect(lock.takeSignOutReason()).toBeUndefined();
});

// The limit belongs to the locking side: 30,000 ms lock, 29,999 do not.
test.each([
  [29_999, false],
  [30_000, true],
])('away for %i ms', async (ms, locked) => {
  const { lock } = await openApp();
  goAway(lock, ms);
  expect(lock.value).toMatchObject({ locked, covered: false, present: !locked });
});

test('a clock that was set back locks; another window in front only covers', async () => {
  const { lock } = await openApp();
  lock.handleLifecycle('inactive');
  expect(lock.value).toMatchObject({ covered: true, present: false, locked: false });
  // Three times the limit, yet it must not lock, because the app was never paused.
  vi.advanceTimersByTime(90_000);
  lock.handleLifecycle('resumed');
  expect(lock.value).toMatchObject({ covered: false, present: true, locked: false });

  lock.handleLifecycle('paused');
  // The time away comes out as -1 ms. That is below the limit, but it has to lock, or setting the
  // clock back would get round the limit.
  vi.setSystemTime(Date.now() - 1);
  lock.handleLifecycle('resumed');
  expect(lock.value.locked).toBe(true);
});

test('five wrong PINs sign the member out, after the last has been shown', async () => {
  const { lock, signOut, stored } = startLock({});
  for (const left of [4, 3, 2, 1]) {
    expect(await lock.verifyPin('0000')).toBe('wrong');
    expect(lock.value.attemptsLeft).toBe(left);
    // Each failure is already stored when the verdict arrives, so a restart gives no attempts
    // back: with 4 left, 1 is on record.
    expect(stored().failures).toBe(5 - left);
  }
  const verdicts: string[] = [];
  // Not awaited here: the promise settles only after the exit delay, which passes when the clock
  // is moved below.
  const last = lock.verifyPin('0000', { exitDelay: 240, onVerdict: (v) => verdicts.push(v) });
  await vi.advanceTimersByTimeAsync(239);
  expect(verdicts).toEqual(['exhausted']);
  expect(signOut).not.toHaveBeenCalled();
  // During the delay even the right PIN comes too late.
  expect(await lock.verifyPin('1234')).toBe('exhausted');
  await vi.advanceTimersByTimeAsync(1);
  expect(await last).toBe('exhausted');
  expect(lock.value).toMatchObject({ enabled: false, locked: false, attemptsLeft: 5 });
  expect(stored()).toBeNull();
  expect(lock.takeSignOutReason()).toBe('tooManyAttempts');
});

test('the right PIN forgives the wrong ones', async () => {
  const { lock, stored } = startLock({ failures: 3 });
  // 3 of the 5 attempts are used up in the stored record.
  expect(lock.value.attemptsLeft).toBe(2);
  expect(await lock.verifyPin('1234')).toBe('ok');
  expect(lock.value).toMatchObject({ locked: false, attemptsLeft: 5, present: true });
  expect(stored().failures).toBe(0);
});

test('it cannot be turned off, or its PIN changed, while it is locked', async () => {
  const { lock, stored } = startLock({});
  expect(await lock.disable()).toBe(false);
  // The old PIN is right; the answer is 'wrong' because the lock is shut.
  expect(await lock.changePin('1234', '5678')).toBe('wrong');
  await lock.verifyPin('1234');
  // Now the old PIN is accepted, but a new one of five digits is refused with the same verdict.
  expect(await lock.changePin('1234', '56789')).toBe('wrong');
  expect(await lock.changePin('1234', '5678')).toBe('ok');
  // The lock is open and still checks the PIN, so the old one shows that the change took hold.
  expect(await lock.verifyPin('1234')).toBe('wrong');
  expect(await lock.disable()).toBe(true);
  expect(lock.value.enabled).toBe(false);
  expect(stored()).toBeNull();
});

test('turned on, it does not lock; it is there again after signing out and in', async () => {
  const { lock, stored } = startLock(undefined);
  expect(await lock.enable('12345')).toBe(false);
  expect(await lock.enable('1234')).toBe(true);
  expect(lock.value).toMatchObject({ enabled: true, locked: false });
  // A plain sign-out only switches the lock off; its record stays for the same member.
  lock.handleMember(undefined);
  expect(lock.value.enabled).toBe(false);
  lock.handleMember('m1');
  // Whoever has just signed in is not asked for the PIN as well.
  expect(lock.value).toMatchObject({ enabled: true, locked: false });
  lock.handleMember(undefined);
  // Another member's sign-in removes the record for good.
  lock.handleMember('m2');
  expect(lock.value.enabled).toBe(false);
  expect(stored()).toBeNull();
});

test('each time the lock page comes up, the device asks once by itself', async () => {
  const { lock, biometrics } = startLock({ biometric: true });
  biometrics.authenticate.mockResolvedValue({ ok: false });
  expect(lock.value.appearance).toBe(1);
  // The prompt answers only to the current appearance, and once for each: 0 is out of date, the
  // first 1 asks, the second 1 is a repeat.
  await lock.promptFor(0);
  await lock.promptFor(1);
  await lock.promptFor(1);
  expect(biometrics.authenticate).toHaveBeenCalledOnce();
  // 10 ms are far below the limit, but the lock was still shut, so coming back counts as a new
  // appearance.
  goAway(lock, 10);
  expect(lock.value.appearance).toBe(2);
  biometrics.authenticate.mockResolvedValue({ ok: true });
  await lock.promptFor(2);
  expect(lock.value.locked).toBe(false);
});

test('a prompt that takes the app out of sight does not bring the next one', async () => {
  const { lock, biometrics } = startLock({ biometric: true });
  // The prompt itself sends the app to the background, as a system dialog can.
  biometrics.authenticate.mockImplementation(async () => {
    lock.handleLifecycle('paused');
    return { ok: false };
  });
  await lock.promptFor(1);
  expect(lock.value.covered).toBe(true);
  lock.handleLifecycle('resumed');
  // The appearance stays 1. If it rose, the page would prompt again, and each failed prompt would
  // bring on the next.
  expect(lock.value).toMatchObject({ locked: true, covered: false, appearance: 1 });
});

test('an open app locks when a failed prompt has kept it away too long', async () => {
  const { lock, biometrics } = await openApp();
  biometrics.authenticate.mockImplementation(async () => {
    lock.handleLifecycle('paused');
    // The whole limit passes within the prompt, so its failure must not excuse the time away.
    vi.advanceTimersByTime(30_000);
    lock.handleLifecycle('resumed');
    return { ok: false };
  });
  expect(await lock.setBiometricOn(true)).toBe(false);
  expect(lock.value.locked).toBe(true);
});

test('notifications wait while the app is out of sight', async () => {
  const { lock } = startLock({});
  const held: boolean[] = [];
  lock.bindHold((hold) => held.push(hold));
  await lock.verifyPin('1234');
  goAway(lock, 30_000);
  await lock.verifyPin('1234');
  // Held while shut, released by the PIN, held again on leaving and released by the second PIN.
  // Going inactive, paused and then locked adds only one entry.
  expect(held).toEqual([true, false, true, false]);
});

test('what another tab changes holds here too', async () => {
  const { lock, store, storage } = startLock(undefined);
  // The app leaves before there is a lock. The time away still counts from here once the other tab
  // has added one.
  lock.handleLifecycle('paused');
  await store.save(saved);
  await lock.handleOtherTab();
  expect(lock.value).toMatchObject({ enabled: true, covered: true, locked: false });
  vi.advanceTimersByTime(30_000);
  lock.handleLifecycle('resumed');
  expect(lock.value.locked).toBe(true);

  await store.save({ ...saved, hash: '5678', failures: 2 });
  await lock.handleOtherTab();
  expect(lock.value.attemptsLeft).toBe(3);
  // The PIN is compared with the hash that the other tab has saved, not with the one known at
  // first.
  expect(await lock.verifyPin('1234')).toBe('wrong');
  // The record goes while the sign-in is still stored, which means that the lock was turned off,
  // so this tab opens.
  storage.values.delete(appLockKey);
  await lock.handleOtherTab();
  expect(lock.value).toMatchObject({ enabled: false, locked: false, present: true });
});

// The first case is already locked when the news arrives; the second is open but paused, and has
// to lock even so.
test.each([
  ['on screen', (lock: AppLock) => goAway(lock, 30_000)],
  ['in the background', (lock: AppLock) => lock.handleLifecycle('paused')],
])('a lock %s stays when another tab has signed the member out', async (_, leave) => {
  const { lock, isSignInStored, storage } = await openApp();
  leave(lock);
  // This tells the case from a lock that was turned off: the record is gone and so is the sign-in.
  // The page must stay shut while this tab signs out too.
  isSignInStored.mockResolvedValue(false);
  storage.values.delete(appLockKey);
  await lock.handleOtherTab();
  vi.advanceTimersByTime(30_000);
  lock.handleLifecycle('resumed');
  expect(lock.value).toMatchObject({ locked: true, signingOut: true });
});

test('a failed write leaves everything as it was, and can be tried again', async () => {
  const { lock, storage } = startLock(undefined);
  // Only the first write fails, so the second attempt shows that the failure left nothing behind.
  vi.spyOn(storage, 'write').mockRejectedValueOnce(new Error('full'));
  await expect(lock.enable('1234')).rejects.toThrow('full');
  expect(lock.value.enabled).toBe(false);
  expect(await lock.enable('1234')).toBe(true);
});
