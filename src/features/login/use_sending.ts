import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { useValue } from '../../core/use_value';
import { BusyGrace } from '../../motion/busy_grace';

/** Whether a form is on its way to the server; `slow` tells when that takes longer than a moment. */
export function useSending() {
  const [sending, setSending] = useState(false);
  const [grace] = useState(() => new BusyGrace());
  const slow = useValue(grace);
  useEffect(() => () => grace.stop(), [grace]);
  return {
    sending,
    slow,
    start() {
      setSending(true);
      grace.start();
    },
    /** The page is about to go and stays as it looks until then. */
    succeeded() {
      if (!grace.value) grace.stop();
    },
    /** The fields can be edited again at once: focus on a read-only one would bring up no keyboard. */
    failed() {
      grace.stop();
      flushSync(() => setSending(false));
    },
  };
}
