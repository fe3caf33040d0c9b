import { type Unsubscribe, ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import { type AppLifecycleState, inBackground } from '../../platform/app_lifecycle';
import type { AppLockRecord, AppLockSignOut } from './app_lock_record';
import {
  type AppLockState,
  type AppLockVerify,
  attemptsAfter,
  mostFailures,
} from './app_lock_state';
import type { AppLockStore } from './app_lock_store';
import { isGraceOver, type Moment, thisMoment } from './away_time';
import type { AppLockBiometric, AppLockBiometricGateway } from './biometric_gateway';

interface AppLockSetup {
  store: Pick<AppLockStore, keyof AppLockStore>;
  biometrics: Pick<AppLockBiometricGateway, 'status' | 'authenticate' | 'kind'>;
  signOut(): Promise<void>;
  /** False once another tab has ended the sign-in, which is the same for all. */
  isSignInStored(): Promise<boolean>;
  record: AppLockRecord | undefined;
  memberId: string | undefined;
  lifecycle: AppLifecycleState;
}

const pinPattern = /^\d{4}$/;

/**
 * Keeps the app's content from everybody but the member who has set a PIN: locked from the start, and again after
 * 30 s in the background. Five wrong PINs, or a forgotten one, sign the member out and turn the lock off.
 */
export class AppLock extends ValueNotifier<AppLockState> {
  /** The device's biometric prompt is up. */
  readonly prompting = new ValueNotifier(false);
  /** Whether the lock page is on screen, which it still is while it leaves. Its view tells. */
  readonly lockShown: ValueNotifier<boolean>;
  readonly #setup: AppLockSetup;
  #record: AppLockRecord | undefined;
  #memberId: string | undefined;
  #lifecycle: AppLifecycleState;
  #left: Moment | undefined;
  #leftWhilePrompting: Moment | undefined;
  /** The app has started locked and has not been in front yet. */
  #startedLocked = false;
  /** A sign-out is under way, or about to be. */
  #busy = false;
  #lastPrompted = 0;
  #signOutReason: AppLockSignOut | undefined;

  constructor(setup: AppLockSetup) {
    const { record, memberId, lifecycle } = setup;
    const active = record !== undefined && record.memberId === memberId;
    super(
      {
        enabled: active,
        locked: active,
        signingOut: false,
        covered: false,
        present: !active && !inBackground(lifecycle),
        biometricOn: active && record.biometric,
        biometric: 'unsupported',
        biometricKind: 'face',
        attemptsLeft: attemptsAfter(active ? record.failures : 0),
        appearance: 0,
      },
      sameValue,
    );
    this.lockShown = new ValueNotifier(active);
    this.#setup = setup;
    this.#record = record;
    this.#memberId = memberId;
    this.#lifecycle = lifecycle;
    if (!active) {
      // The app may have been closed while the lock signed the member out.
      if (memberId === undefined) this.#signOutReason = signOutOf(record?.clearing);
      this.#dropStrayRecord();
      return;
    }
    this.#startedLocked = true;
    this.#refreshSoon();
    const reason = signOutOf(record.clearing);
    if (reason || record.failures >= mostFailures) {
      queueMicrotask(() => void this.#exhaust(reason ?? 'tooManyAttempts').catch(warn));
    }
  }

  get #active(): AppLockRecord | undefined {
    const record = this.#record;
    return record && record.memberId === this.#memberId ? record : undefined;
  }

  /** Turns the lock on; the app stays open. */
  async enable(pin: string): Promise<boolean> {
    const memberId = this.#memberId;
    if (memberId === undefined || this.#active || !pinPattern.test(pin)) return false;
    await this.refreshBiometric();
    const record = await this.#setup.store.create(memberId, pin);
    if (memberId !== this.#memberId) return false;
    await this.#save(record);
    this.#set({ enabled: true, biometricOn: false, attemptsLeft: mostFailures });
    return true;
  }

  async disable(): Promise<boolean> {
    if (!this.#active || this.value.locked || this.#busy) return false;
    await this.#setup.store.clear();
    this.#record = undefined;
    this.#set({ enabled: false, covered: false, biometricOn: false, attemptsLeft: mostFailures });
    return true;
  }

  /** A wrong old PIN counts like one on the lock page. */
  async changePin(oldPin: string, newPin: string): Promise<AppLockVerify> {
    if (!this.#active || this.value.locked || !pinPattern.test(newPin)) return 'wrong';
    const verdict = await this.verifyPin(oldPin);
    const record = this.#active;
    if (verdict === 'ok' && record) await this.#save(await this.#setup.store.rekey(record, newPin));
    return verdict;
  }

  /**
   * The right PIN unlocks. `onVerdict` hears the verdict before `exitDelay` and the sign-out that may follow it.
   */
  async verifyPin(
    pin: string,
    {
      exitDelay = 0,
      onVerdict,
    }: { exitDelay?: number; onVerdict?: (v: AppLockVerify) => void } = {},
  ): Promise<AppLockVerify> {
    const { store } = this.#setup;
    if (this.#busy) return 'exhausted';
    const checked = this.#active;
    if (!checked) return 'wrong';
    if (checked.failures < mostFailures) {
      const right = await store.matches(checked, pin);
      const record = this.#active;
      if (!record) return 'wrong';
      if (right) {
        if (store.isOutdated(record)) await this.#save(await store.rekey(record, pin));
        await this.#clearFailures();
        onVerdict?.('ok');
        this.#release();
        return 'ok';
      }
      const failures = record.failures + 1;
      await this.#save({ ...record, failures });
      this.#set({ attemptsLeft: attemptsAfter(failures) });
      const verdict = failures < mostFailures ? 'wrong' : 'exhausted';
      onVerdict?.(verdict);
      if (verdict === 'wrong') return verdict;
      if (exitDelay > 0) {
        this.#busy = true;
        await new Promise((resolve) => setTimeout(resolve, exitDelay));
        this.#busy = false;
      }
    }
    await this.#exhaust('tooManyAttempts');
    return 'exhausted';
  }

  /** Signs the member out, who then needs the account's password. */
  async forgotPin(): Promise<void> {
    if (this.#active) await this.#exhaust('forgotPin');
  }

  /** Turning it on asks for a finger or a face. Returns the setting as it is then. */
  async setBiometricOn(on: boolean): Promise<boolean> {
    if (!this.#active || this.value.locked) return this.value.biometricOn;
    if (on && !(await this.#verifyBiometric({ anew: true }))) return this.value.biometricOn;
    const record = this.#active;
    if (!record) return false;
    await this.#save({ ...record, biometric: on });
    this.#set({ biometricOn: on });
    return on;
  }

  /** True when a finger or a face has shown that it is the member, which also unlocks. */
  async authenticateBiometric(): Promise<boolean> {
    const { biometricOn, signingOut } = this.value;
    if (!this.#active || !biometricOn || signingOut) return false;
    if (!(await this.#verifyBiometric()) || !this.#active) return false;
    await this.#clearFailures();
    this.#release();
    return true;
  }

  /** The prompt that comes by itself, once for each appearance of the lock page. */
  async promptFor(appearance: number): Promise<void> {
    if (appearance !== this.value.appearance || appearance === this.#lastPrompted) return;
    if (!this.value.locked) return;
    this.#lastPrompted = appearance;
    if (!this.value.biometricOn || this.prompting.value) return;
    const status = await this.refreshBiometric();
    if (status !== 'available' || !this.value.locked || this.#lifecycle !== 'resumed') return;
    await this.authenticateBiometric();
  }

  async refreshBiometric(): Promise<AppLockBiometric> {
    const biometric = await this.#setup.biometrics.status();
    const biometricKind = await this.#setup.biometrics.kind();
    this.#set({ biometric, biometricKind });
    return biometric;
  }

  /** Why the lock has signed the member out; told once. */
  takeSignOutReason(): AppLockSignOut | undefined {
    const reason = this.#signOutReason;
    this.#signOutReason = undefined;
    return reason;
  }

  /** Tells `hold` whenever the app's content goes out of sight, or comes back. */
  bindHold(hold: (held: boolean) => void): Unsubscribe {
    let held = false;
    const update = () => {
      const { locked, covered } = this.value;
      if (held === (locked || covered)) return;
      held = !held;
      hold(held);
    };
    update();
    return this.listen(update);
  }

  handleLifecycle(lifecycle: AppLifecycleState): void {
    this.#lifecycle = lifecycle;
    if (this.prompting.value) {
      // The prompt itself may take the app out of the foreground.
      if (this.#active && inBackground(lifecycle)) this.#leftWhilePrompting ??= thisMoment();
      return;
    }
    if (!this.#active) {
      this.#set({ covered: false, present: this.#presentIf(this.value.locked) });
    } else if (lifecycle === 'resumed') {
      this.#comeBack();
    } else {
      if (inBackground(lifecycle)) this.#left ??= thisMoment();
      this.#set({ covered: true, present: false });
    }
  }

  #comeBack(): void {
    const left = this.#left;
    const first = this.#startedLocked;
    this.#left = undefined;
    this.#startedLocked = false;
    const late = left !== undefined && isGraceOver(left);
    const { appearance, locked: wasLocked } = this.value;
    const locked = wasLocked || late;
    const appears = locked && (first || late || (left !== undefined && !left.byPrompt));
    this.#set({
      locked,
      covered: false,
      present: this.#presentIf(locked),
      appearance: appears ? appearance + 1 : appearance,
    });
  }

  /** The signed-in member, or undefined, is another one now. */
  handleMember(memberId: string | undefined): void {
    if (memberId === this.#memberId) return;
    this.#memberId = memberId;
    this.#left = undefined;
    this.#startedLocked = false;
    this.#set({ covered: false, present: this.#presentIf(this.value.locked) });
    if (memberId === undefined) {
      // The record stays: the same member finds the lock on after signing in again.
      this.#release();
      this.#followRecord();
      return;
    }
    this.#signOutReason = undefined;
    this.#dropStrayRecord();
    const record = this.#active;
    if (record && record.failures !== 0) {
      this.#record = { ...record, failures: 0 };
      this.#setup.store.save(this.#record).catch(warn);
    }
    this.#followRecord();
    if (record) this.#refreshSoon();
  }

  /** Another tab of the app has changed the lock, which is the same for all. */
  async handleOtherTab(): Promise<void> {
    const record = await this.#setup.store.read(this.#memberId);
    if (this.#busy) return;
    const wasActive = this.#active !== undefined;
    if (wasActive && !record && !(await this.#setup.isSignInStored())) {
      // That tab has signed the member out. This one begins anew, and keeps its lock until then.
      this.#set({ signingOut: true });
      return;
    }
    this.#record = record;
    if (!this.#active) this.#release();
    else if (!wasActive) this.#refreshSoon();
    this.#followRecord();
    // Covers a tab in the background, for which the time begins now.
    this.handleLifecycle(this.#lifecycle);
  }

  override dispose(): void {
    this.prompting.dispose();
    this.lockShown.dispose();
    super.dispose();
  }

  async #exhaust(reason: AppLockSignOut): Promise<void> {
    if (this.#busy) return;
    this.#busy = true;
    this.#set({ signingOut: true });
    this.#signOutReason = reason;
    const { store, signOut } = this.#setup;
    try {
      // Whatever interrupts it, the next start goes on from here.
      if (this.#record && !this.#record.clearing) {
        await this.#save({ ...this.#record, clearing: reason });
      }
      await signOut();
      await store.clear().then(() => {
        this.#record = undefined;
      }, warn);
      this.#set({ enabled: false, biometricOn: false, attemptsLeft: mostFailures });
    } finally {
      this.#busy = false;
      this.#set({ signingOut: false });
    }
  }

  async #verifyBiometric({ anew = false } = {}): Promise<boolean> {
    if (this.prompting.value) return false;
    this.#leftWhilePrompting = undefined;
    this.prompting.value = true;
    const { ok, biometric } = await this.#setup.biometrics.authenticate({ anew }).finally(() => {
      this.prompting.value = false;
    });
    if (biometric) this.#set({ biometric });
    const left = this.#leftWhilePrompting;
    this.#leftWhilePrompting = undefined;
    if (!this.#active) return ok;
    if (inBackground(this.#lifecycle)) {
      this.#left ??= { ...(left ?? thisMoment()), byPrompt: true };
      this.#set({ covered: true, present: false });
    } else if (left && !ok && isGraceOver(left)) {
      this.#set({ locked: true, present: false });
    }
    return ok;
  }

  async #clearFailures(): Promise<void> {
    if (this.#record && this.#record.failures !== 0) {
      await this.#save({ ...this.#record, failures: 0 });
    }
    this.#set({ attemptsLeft: mostFailures });
  }

  async #save(record: AppLockRecord): Promise<void> {
    await this.#setup.store.save(record);
    this.#record = record;
  }

  /** A record of somebody else, or of a lock that should be gone, is of no use. */
  #dropStrayRecord(): void {
    if (!this.#record) return;
    const isOther = this.#memberId !== undefined && !this.#active;
    if (!isOther && !this.#record.clearing) return;
    this.#record = undefined;
    this.#setup.store.clear().catch(warn);
  }

  #followRecord(): void {
    const record = this.#active;
    this.#set({
      enabled: record !== undefined,
      biometricOn: record?.biometric ?? false,
      attemptsLeft: attemptsAfter(record?.failures ?? 0),
    });
  }

  #refreshSoon(): void {
    this.refreshBiometric().catch(warn);
  }

  #release(): void {
    if (this.value.locked) this.#set({ locked: false, present: this.#presentIf(false) });
  }

  #presentIf(locked: boolean): boolean {
    return !locked && !inBackground(this.#lifecycle);
  }

  #set(change: Partial<AppLockState>): void {
    this.value = { ...this.value, ...change };
  }
}

function signOutOf(clearing: string | undefined): AppLockSignOut | undefined {
  return clearing === 'tooManyAttempts' || clearing === 'forgotPin' ? clearing : undefined;
}

function warn(error: unknown): void {
  console.warn('[app-lock]', error);
}
