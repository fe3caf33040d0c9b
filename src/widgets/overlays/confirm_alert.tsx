import type { ReactNode } from 'react';
import type { PageEntry } from '../../motion/pages/page_stack';
import styles from './alert.module.css';
import { AlertButton, AlertCard, AlertText } from './alert_parts';

export interface ConfirmText {
  readonly title: string;
  /** A `<b>` in it emphasises a name. */
  readonly message: ReactNode;
  readonly confirmLabel: string;
  readonly cancelText?: string;
}

/** Asks before something happens; closed with true when the member agrees. */
export function ConfirmAlert({
  page,
  tone,
  title,
  message,
  confirmLabel,
  cancelText = '取消',
}: { page: PageEntry<boolean>; tone: 'primary' | 'danger' } & ConfirmText) {
  return (
    <AlertCard>
      <AlertText title={title} message={message} />
      <div className={styles.buttons}>
        <AlertButton label={cancelText} tone="neutral" autoFocus onClick={() => page.pop(false)} />
        <AlertButton label={confirmLabel} tone={tone} onClick={() => page.pop(true)} />
      </div>
    </AlertCard>
  );
}
