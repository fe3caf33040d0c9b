import { type ValueListenable, ValueNotifier } from '../../../core/notifier';
import * as TimeStampUtil from '../../../core/time_stamp_util';
import * as BackgroundWorkText from '../../../data/people/background_work_text';

interface RunningWork {
  startedAt: number;
  readonly text: ValueNotifier<string>;
}

const second = 1000;
const minute = 60_000;

/**
 * Tells how long each background work has run. One timer serves all rows of a conversation and wakes only when
 * one of the texts changes: each second in the first minute, then each minute.
 */
export class ChatBgWorkClock {
  readonly #works = new Map<string, RunningWork>();
  #timer?: ReturnType<typeof setTimeout>;

  /** The time of the row with this key, which counts from now on if it did not yet. */
  textOf(key: string, startedAt: number): ValueListenable<string> {
    const known = this.#works.get(key);
    if (known) return known.text;
    const text = this.#add(key, startedAt);
    this.#schedule();
    return text;
  }

  /** The works that run now, each with its start. */
  sync(startedAtByKey: ReadonlyMap<string, number>): void {
    // A row that is on its way out keeps the notifier with its last text.
    for (const key of this.#works.keys()) if (!startedAtByKey.has(key)) this.#works.delete(key);
    for (const [key, startedAt] of startedAtByKey) {
      const known = this.#works.get(key);
      if (known) known.startedAt = startedAt;
      else this.#add(key, startedAt);
    }
    this.#tick();
  }

  dispose(): void {
    clearTimeout(this.#timer);
    for (const { text } of this.#works.values()) text.dispose();
    this.#works.clear();
  }

  #add(key: string, startedAt: number): ValueNotifier<string> {
    const text = new ValueNotifier(textNow(startedAt));
    this.#works.set(key, { startedAt, text });
    return text;
  }

  #tick(): void {
    for (const { startedAt, text } of this.#works.values()) text.value = textNow(startedAt);
    this.#schedule();
  }

  #schedule(): void {
    clearTimeout(this.#timer);
    if (this.#works.size === 0) return;
    const waits = [...this.#works.values()].map(({ startedAt }) => {
      const age = ageOf(startedAt);
      const step = age < minute ? second : minute;
      return step - (age % step);
    });
    this.#timer = setTimeout(() => this.#tick(), Math.min(...waits));
  }
}

function textNow(startedAt: number): string {
  return BackgroundWorkText.duration(ageOf(startedAt));
}

/** The server's clock may be ahead. */
function ageOf(startedAt: number): number {
  return Math.max(0, TimeStampUtil.nowMs() - startedAt);
}
