import type { Locator } from 'playwright';
import type { Faults } from '../../server/faults';

/**
 * Taps a button that tries `call` again, and only then lets the server work: the app also tries by itself, and would
 * sometimes be quicker than the finger.
 */
export async function tryAgain(button: Locator, faults: Faults, call: string): Promise<void> {
  faults.clear();
  faults.stall(call);
  await button.tap();
  faults.clear();
}
