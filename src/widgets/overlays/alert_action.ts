import { useState } from 'react';
import { usePopGuard } from '../../motion/pages/page_context';
import type { PageEntry } from '../../motion/pages/page_stack';

/** Answers what went wrong, as a text for the member; nothing when it worked. */
export type AlertAction = (text: string) => Promise<string | undefined>;

/**
 * Runs the action of an alert: the alert closes with true when it worked, and stays, with the error, when it did
 * not. Until then it cannot be left.
 */
export function useAlertAction(page: PageEntry<boolean>, onError?: () => void) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  usePopGuard(!busy);
  const run = async (action: () => Promise<string | undefined>) => {
    if (busy) return;
    setBusy(true);
    setError(undefined);
    let failure: string | undefined;
    try {
      failure = await action();
    } catch (thrown) {
      setBusy(false);
      throw thrown;
    }
    if (failure === undefined) return page.pop(true);
    setBusy(false);
    setError(failure);
    onError?.();
  };
  return { busy, error, run, clearError: () => setError(undefined) };
}
