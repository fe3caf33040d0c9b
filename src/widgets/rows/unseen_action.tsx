import type { ReactNode } from 'react';
import styles from './unseen_action.module.css';

/** What a swipe of the row would show, for screen readers and keys. It is seen while it has the focus. */
export function UnseenAction({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button type="button" className={styles.action} onClick={onClick}>
      {children}
    </button>
  );
}
