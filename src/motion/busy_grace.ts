import { useEffect, useState } from 'react';
import { ValueNotifier } from '../core/notifier';
import { useValue } from '../core/use_value';
import * as MotionTokens from './motion_tokens';

/**
 * Delays a busy indicator: its value turns true only when work takes longer than 200 ms, while `busy` refuses
 * a second tap at once.
 */
export class BusyGrace extends ValueNotifier<boolean> {
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    super(false);
  }

  get busy(): boolean {
    return this.#timer !== undefined || this.value;
  }

  start(): void {
    if (this.busy) return;
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      this.value = true;
    }, MotionTokens.base);
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.value = false;
  }

  override dispose(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    super.dispose();
  }
}

/** Whether to show the indicator of work that runs while `busy` is true. */
export function useBusyGrace(busy: boolean): boolean {
  const [grace] = useState(() => new BusyGrace());
  useEffect(() => {
    if (!busy) return;
    grace.start();
    return () => grace.stop();
  }, [grace, busy]);
  return useValue(grace);
}
