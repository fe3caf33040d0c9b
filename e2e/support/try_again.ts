import type { Locator } from 'playwright';
import type { Faults } from '../../server/faults';

/**
 * Taps a button that tries `call` again, and only then lets the server work: the app also tries by itself, and takes the
 * button away when it is quicker than the finger.
 */
export async function tryAgain(button: Locator, faults: Faults, call: string): Promise<void> {
  await button.waitFor();
  faults.clear();
  faults.stall(call);
  await button.tap({ timeout: 3000 }).catch(async (error) => {
    if (await button.isVisible()) throw error;
  });
  faults.clear();
}
