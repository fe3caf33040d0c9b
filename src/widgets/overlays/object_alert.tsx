/*
 * Draws a confirmation card whose send button does nothing until 300 ms after the card mounts.
 * Cancelling pops the page with false. Sending hands `run` to the action from `useAlertAction`,
 * whose `busy` and `error` then drive the buttons and the error line.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import type { PageEntry } from '../../motion/pages/page_stack';
import styles from './alert.module.css';
import { useAlertAction } from './alert_action';
import { AlertButton, AlertCard, AlertError } from './alert_parts';

/** The tap that opened the alert must not send as well. */
const guardTime = 300;

/** Shows what will be sent, and to whom, before it is. */
export function ObjectAlert({
  page,
  head,
  preview,
  run,
}: {
  page: PageEntry<boolean>;
  head: ReactNode;
  preview: ReactNode;
  run?: () => Promise<string | undefined>;
}) {
  const action = useAlertAction(page);
  // A ref, as nothing on screen depends on it: `send` reads it at the moment of the tap, and a tap
  // that comes too early is dropped, not kept for later.
  const ready = useRef(false);
  useEffect(() => {
    const timer = setTimeout(() => {
      ready.current = true;
    }, guardTime);
    return () => clearTimeout(timer);
  }, []);
  const send = () => {
    if (!ready.current) return;
    void action.run(async () => run?.());
  };
  return (
    <AlertCard paddingTop={20}>
      {head}
      {preview}
      {action.error && <AlertError message={action.error} />}
      <div className={styles.buttons}>
        <AlertButton
          label="取消"
          tone="neutral"
          dimmed={action.busy}
          onClick={() => page.maybePop(false)}
        />
        <AlertButton label="发送" tone="primary" busy={action.busy} onClick={send} />
      </div>
    </AlertCard>
  );
}
