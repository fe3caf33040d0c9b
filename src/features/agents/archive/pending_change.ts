import { ValueNotifier } from '../../../core/notifier';
import { BusyGrace } from '../../../motion/busy_grace';

/** A setting on its way to the server: the value that it is to have, or undefined while it rests. */
export class PendingChange<T> extends ValueNotifier<T | undefined> {
  /** It takes long enough to be told. */
  readonly slow = new BusyGrace();

  constructor() {
    super(undefined);
  }

  get running(): boolean {
    return this.value !== undefined;
  }

  async run<R>(target: T, save: () => Promise<R>): Promise<R> {
    this.value = target;
    this.slow.start();
    try {
      return await save();
    } finally {
      this.slow.stop();
      this.value = undefined;
    }
  }

  override dispose(): void {
    this.slow.dispose();
    super.dispose();
  }
}
