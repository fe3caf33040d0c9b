/*
 * Shows how many decisions a message still waits for, as a badge that opens them when pressed. The
 * number comes from the shared decision store and follows its changes.
 */
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { MotionBadge } from '../../../motion/motion_badge';
import { Pressable } from '../../../motion/pressable';
import { KelvoDecisionMark } from '../../../widgets/controls/decision_mark';
import styles from './message_decisions.module.css';

/** Hangs from a message that asks the member to decide something. */
export function MessageDecisions({
  channelId,
  messageId,
  onOpen,
}: {
  channelId: string;
  messageId: string;
  onOpen: () => void;
}) {
  const decisions = useProvider(DataProviders.decisionStore);
  // Subscribes to the revision of the whole channel but reads the count of this one message, so a
  // change elsewhere in the channel merely repeats the count.
  const open = useRead(decisions.revisionOf(channelId), () =>
    decisions.countForMessage(channelId, messageId),
  );
  return (
    <MotionBadge count={open} className={styles.place}>
      {(count) => (
        <Pressable
          kind="chrome"
          className={styles.button}
          onClick={onOpen}
          data-testid={`decision-mark-${messageId}`}
        >
          <KelvoDecisionMark count={count} size="bubble" />
        </Pressable>
      )}
    </MotionBadge>
  );
}
