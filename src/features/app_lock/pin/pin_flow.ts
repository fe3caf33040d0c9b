import { ValueNotifier } from '../../../core/notifier';
import type { AppLock } from '../../../data/app_lock/app_lock';
import type { AppLockPinOutcome } from './pin_entry';

/** `verify` proves who it is; the others end with a new PIN. */
export type AppLockPinFlow = 'create' | 'change' | 'verify';

export interface PinFlowState {
  readonly step: number;
  /** The step before was a later one. */
  readonly back: boolean;
  /** The two entries of a new PIN differ, or the PIN was wrong and leaves so many attempts. */
  readonly problem?: 'mismatch' | { readonly attemptsLeft: number };
}

/** The steps in which a member creates, changes or proves the PIN. */
export class PinFlow {
  readonly state = new ValueNotifier<PinFlowState>({ step: 0, back: false });
  readonly #kind: AppLockPinFlow;
  readonly #lock: Pick<AppLock, 'value' | 'verifyPin' | 'changePin'>;
  readonly #close: (pin?: string) => void;
  #oldPin = '';
  #firstPin: string | undefined;

  /** `close` gets the PIN that was proved, or the new one; without one, nothing has come of it. */
  constructor(
    kind: AppLockPinFlow,
    lock: Pick<AppLock, 'value' | 'verifyPin' | 'changePin'>,
    close: (pin?: string) => void,
  ) {
    this.#kind = kind;
    this.#lock = lock;
    this.#close = close;
  }

  readonly fill = (pin: string): Promise<AppLockPinOutcome> => {
    const asksOldPin = this.#kind !== 'create' && this.state.value.step === 0;
    return asksOldPin ? this.#proveOldPin(pin) : this.#enterNewPin(pin);
  };

  dispose(): void {
    this.state.dispose();
  }

  async #proveOldPin(pin: string): Promise<AppLockPinOutcome> {
    const verdict = await this.#lock.verifyPin(pin);
    if (verdict === 'wrong') {
      const { attemptsLeft } = this.#lock.value;
      this.state.value = { step: 0, back: false, problem: { attemptsLeft } };
      return 'reject';
    }
    // The last wrong one has signed the member out.
    if (verdict === 'exhausted' || !this.#lock.value.enabled) {
      this.#close();
      return 'accept';
    }
    if (this.#kind === 'verify') {
      this.#close(pin);
      return 'accept';
    }
    this.#oldPin = pin;
    this.state.value = { step: 1, back: false };
    return 'next';
  }

  async #enterNewPin(pin: string): Promise<AppLockPinOutcome> {
    const { step } = this.state.value;
    const firstPin = this.#firstPin;
    if (firstPin === undefined) {
      this.#firstPin = pin;
      this.state.value = { step: step + 1, back: false };
      return 'next';
    }
    if (pin !== firstPin) {
      this.#firstPin = undefined;
      this.state.value = { step: step - 1, back: true, problem: 'mismatch' };
      return 'reject';
    }
    const isChanged =
      this.#kind === 'create' || (await this.#lock.changePin(this.#oldPin, pin)) === 'ok';
    this.#close(isChanged ? pin : undefined);
    return 'accept';
  }
}
