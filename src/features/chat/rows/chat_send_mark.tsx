import { useEffect, useState } from 'react';
import type { SendState } from '../../../data/messages/unsent_messages';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { ExitHold } from '../../../motion/exit_out';
import { MotionBadge } from '../../../motion/motion_badge';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './chat_send_mark.module.css';

/** How long a try shows, though it may fail at once. */
const shortestTry = 800;

/** Beside a message on its way: a spinner when that takes long, a way to send it again when it failed. */
export function ChatSendMark({
  state: sendState,
  onRetry,
}: {
  /** Undefined once it has arrived. */
  state: SendState | undefined;
  /** Whether it was sent again. */
  onRetry: () => boolean;
}) {
  const [isTried, setTried] = useState(false);
  useEffect(() => {
    if (!isTried) return;
    const timer = setTimeout(setTried, shortestTry, false);
    return () => clearTimeout(timer);
  }, [isTried]);
  const state = isTried && sendState === 'failed' ? 'sending' : sendState;
  const spinning = useBusyGrace(state === 'sending') && state === 'sending';
  return (
    <div className={styles.mark}>
      <ExitHold value={spinning || undefined} shape="chip" className={styles.spinner}>
        {() => (
          <ArriveFade>
            <span data-testid="chat-send-spinner">
              <KelvoSpinLoader size={12} />
            </span>
          </ArriveFade>
        )}
      </ExitHold>
      <MotionBadge count={state === 'failed' ? 1 : 0} steady className={styles.badge}>
        {() => (
          <button
            type="button"
            className={styles.failed}
            onClick={() => setTried(onRetry())}
            aria-label="重新发送"
            data-testid="chat-send-failed"
          >
            !
          </button>
        )}
      </MotionBadge>
    </div>
  );
}
