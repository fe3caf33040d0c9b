import { ValueNotifier } from '../../../core/notifier';

/**
 * `accept`: the PIN was taken, and the panel is about to go. `next`: the same for the first of several.
 * `reject`: it was wrong.
 */
export type AppLockPinOutcome = 'accept' | 'next' | 'reject';

export interface PinEntryState {
  readonly entered: string;
  /** `busy`: four digits wait for their outcome. `rejected`: they are shown to be wrong, for a moment. */
  readonly phase: 'open' | 'busy' | 'rejected';
  /** How many digits have been pressed, and which place the last one took. */
  readonly presses: number;
  readonly lastIndex: number;
  readonly rejections: number;
}

const submitDelay = 100;
const rejectTime = 240;

/** Takes four digits at a time, and gives them to `onFilled`. */
export class PinEntry {
  readonly state = new ValueNotifier<PinEntryState>({
    entered: '',
    phase: 'open',
    presses: 0,
    lastIndex: -1,
    rejections: 0,
  });
  readonly #onFilled: (pin: string) => Promise<AppLockPinOutcome>;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #disposed = false;

  constructor(onFilled: (pin: string) => Promise<AppLockPinOutcome>) {
    this.#onFilled = onFilled;
  }

  press(digit: string): void {
    const { phase, entered, presses } = this.state.value;
    if (phase === 'busy') return;
    clearTimeout(this.#timer);
    const next = (phase === 'rejected' ? '' : entered) + digit;
    const filled = next.length === 4;
    this.#set({
      entered: next,
      phase: filled ? 'busy' : 'open',
      presses: presses + 1,
      lastIndex: next.length - 1,
    });
    if (filled) this.#timer = setTimeout(() => void this.#submit(next), submitDelay);
  }

  delete(): void {
    const { phase, entered } = this.state.value;
    if (phase === 'open') this.#set({ entered: entered.slice(0, -1) });
  }

  dispose(): void {
    this.#disposed = true;
    clearTimeout(this.#timer);
    this.state.dispose();
  }

  async #submit(pin: string): Promise<void> {
    // When it could not be checked, the member may try again.
    const outcome = await this.#onFilled(pin).catch((error) => {
      console.warn('[app-lock] the PIN could not be checked', error);
      return 'next' as const;
    });
    if (this.#disposed || outcome === 'accept') return;
    if (outcome === 'next') return this.#clear();
    this.#set({ phase: 'rejected', rejections: this.state.value.rejections + 1 });
    this.#timer = setTimeout(() => this.#clear(), rejectTime);
  }

  #clear(): void {
    this.#set({ entered: '', phase: 'open' });
  }

  #set(change: Partial<PinEntryState>): void {
    this.state.value = { ...this.state.value, ...change };
  }
}
