import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../../core/notifier';
import { nowMs } from '../../../core/time_stamp_util';

const second = 1000;
const minute = 60_000;

/** Work that goes on, in epoch milliseconds and milliseconds. */
export interface WorkSpan {
  /** When the present stretch began. */
  readonly workedAt: number;
  /** What was worked before it. */
  readonly baseMs?: number;
  /** Past it, what is over is counted anew, from seconds on. */
  readonly limitMs?: number;
}

/**
 * The times that move on a screen. Whoever shows one listens to it; all of them share one timer, which wakes exactly
 * when one of the shown times changes: each second in its first minute, then each minute. The device's clock may be
 * set at any time, and be far from the server's.
 */
export class ProjectWorkClock {
  readonly #now: () => number;
  readonly #shown = new Set<Pick<ShownTime<unknown>, 'update' | 'changesAt'>>();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #wakesAt = Number.POSITIVE_INFINITY;
  #disposed = false;

  constructor(now: () => number = nowMs) {
    this.#now = now;
  }

  nowMs(): number {
    return this.#now();
  }

  /** How long work has gone on, in whole seconds or minutes. */
  elapsed(span: WorkSpan): ValueListenable<number> {
    return this.#time({
      valueAt: (now) => elapsedAt(span, now),
      untilChange: (now) => untilElapsedChange(span, now),
    });
  }

  /** Whether a moment has come. */
  reached(at: number): ValueListenable<boolean> {
    return this.#time({
      valueAt: (now) => now >= at,
      untilChange: (now) => (now < at ? at - now : undefined),
    });
  }

  /** Looks at the clock again, and waits for the next change. */
  update(): void {
    this.#rest();
    for (const time of [...this.#shown]) time.update();
    this.#wakeBy(Math.min(...[...this.#shown].map(({ changesAt }) => changesAt)));
  }

  dispose(): void {
    this.#disposed = true;
    this.#rest();
  }

  #time<T>(rule: TimeRule<T>): ValueListenable<T> {
    const time: ShownTime<T> = new ShownTime(rule, this.#now, (isWatched) => {
      if (isWatched) {
        this.#shown.add(time);
        this.#wakeBy(time.changesAt);
      } else {
        this.#shown.delete(time);
        if (this.#shown.size === 0) this.#rest();
      }
    });
    return time;
  }

  /** Sets the timer only where it would be late: hundreds of times are shown at once, and each setting takes a while. */
  #wakeBy(at: number): void {
    if (at >= this.#wakesAt || this.#disposed) return;
    this.#rest();
    this.#wakesAt = at;
    this.#timer = setTimeout(() => this.update(), Math.min(at - this.#now(), minute));
  }

  #rest(): void {
    clearTimeout(this.#timer);
    this.#wakesAt = Number.POSITIVE_INFINITY;
  }
}

interface TimeRule<T> {
  valueAt(now: number): T;
  /** Nothing when it never changes again. */
  untilChange(now: number): number | undefined;
}

/** One moving time, for everybody who shows it. */
class ShownTime<T> implements ValueListenable<T> {
  readonly #rule: TimeRule<T>;
  readonly #now: () => number;
  readonly #onWatched: (isWatched: boolean) => void;
  readonly #value: ValueNotifier<T>;
  #changesAt = Number.POSITIVE_INFINITY;

  constructor(rule: TimeRule<T>, now: () => number, onWatched: (isWatched: boolean) => void) {
    this.#rule = rule;
    this.#now = now;
    this.#onWatched = onWatched;
    this.#value = new ValueNotifier(rule.valueAt(now()));
  }

  get value(): T {
    return this.#value.value;
  }

  /** Perhaps already past: the value is due then. */
  get changesAt(): number {
    return this.#changesAt;
  }

  update(): void {
    const now = this.#now();
    this.#changesAt = now + (this.#rule.untilChange(now) ?? Number.POSITIVE_INFINITY);
    this.#value.value = this.#rule.valueAt(now);
  }

  listen(listener: (next: T, previous: T) => void): Unsubscribe {
    const isFirst = !this.#value.hasListeners;
    const stop = this.#value.listen(listener);
    if (isFirst) {
      this.update();
      this.#onWatched(true);
    }
    return () => {
      const wasWatched = this.#value.hasListeners;
      stop();
      if (wasWatched && !this.#value.hasListeners) this.#onWatched(false);
    };
  }
}

export function elapsedAt({ workedAt, baseMs = 0, limitMs }: WorkSpan, now: number): number {
  const elapsed = Math.max(0, now + baseMs - workedAt);
  if (limitMs === undefined || elapsed <= limitMs) return whole(elapsed);
  return limitMs + whole(elapsed - limitMs);
}

function untilElapsedChange({ workedAt, baseMs = 0, limitMs }: WorkSpan, now: number): number {
  const elapsed = now + baseMs - workedAt;
  // It begins only later.
  if (elapsed < 0) return second - elapsed;
  if (limitMs === undefined) return untilNextStep(elapsed);
  if (elapsed >= limitMs) return untilNextStep(elapsed - limitMs);
  return Math.min(untilNextStep(elapsed), limitMs - elapsed);
}

function untilNextStep(ms: number): number {
  const step = stepOf(ms);
  return step - (ms % step);
}

function whole(ms: number): number {
  return ms - (ms % stepOf(ms));
}

function stepOf(ms: number): number {
  return ms >= minute ? minute : second;
}
