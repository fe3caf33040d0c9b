import { ValueNotifier } from '../../../core/notifier';

const calmTime = 400;

/**
 * The default line, in percent. What the member chooses holds at once and is sent a moment later, one request at a
 * time; when the server refuses, the line goes back to what it last confirmed. The member may leave meanwhile.
 */
export class CompactLine extends ValueNotifier<number> {
  readonly #save: (percent: number) => Promise<number>;
  readonly #onRefused: () => void;
  #confirmed: number;
  /** Chosen, but not sent yet. */
  #waiting: number | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #saving = false;
  #disposed = false;

  constructor({
    percent,
    save,
    onRefused,
  }: {
    percent: number;
    /** Resolves with the line that the server now holds. */
    save: (percent: number) => Promise<number>;
    onRefused: () => void;
  }) {
    super(percent);
    this.#confirmed = percent;
    this.#save = save;
    this.#onRefused = onRefused;
  }

  choose(percent: number): void {
    this.value = percent;
    this.#waiting = percent;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      this.#send();
    }, calmTime);
  }

  /** The member is choosing again: what they chose before need not be sent. */
  hold(): void {
    this.#stopTimer();
    this.#waiting = undefined;
  }

  /** The member is leaving: a choice that still waits is sent now. */
  settle(): void {
    this.#stopTimer();
    this.#send();
  }

  override dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.settle();
    super.dispose();
  }

  #send(): void {
    const percent = this.#waiting;
    if (this.#saving || percent === undefined) return;
    this.#waiting = undefined;
    if (percent !== this.#confirmed) void this.#sendNow(percent);
  }

  async #sendNow(percent: number): Promise<void> {
    this.#saving = true;
    try {
      this.#confirmed = await this.#save(percent);
      if (this.#waiting === undefined) this.value = this.#confirmed;
    } catch {
      if (!this.#disposed) {
        this.hold();
        this.value = this.#confirmed;
        this.#onRefused();
      }
    }
    this.#saving = false;
    if (this.#timer === undefined) this.#send();
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
