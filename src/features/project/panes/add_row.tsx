/*
 * Renders a pressable row with a plus icon before its label, leaving what is added to `onClick`.
 */
import { Pressable } from '../../../motion/pressable';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import styles from './pane_rows.module.css';

/** Stands over a list that the member may add to. */
export function AddRow({
  label,
  onClick,
  'data-testid': testId,
}: {
  label: string;
  /**
   * Takes no arguments, so the caller's closure must know which list is meant.
   */
  onClick: () => void;
  'data-testid': string;
}) {
  return (
    <Pressable kind="chrome" delayed className={styles.add} data-testid={testId} onClick={onClick}>
      <span className={styles.plus}>
        <ChatIcon kind="plus" size={22} />
      </span>
      {label}
    </Pressable>
  );
}
