import type { ReactNode } from 'react';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import styles from './task_banner.module.css';

/** A card over the task that says what is going on. Screen readers hear it when it comes. */
export function TaskBanner({
  icon,
  tone,
  title,
  trailing,
  testId,
  children,
}: {
  icon: KelvoLineIconKind;
  /** `urgent`: the member is expected to do something. */
  tone?: 'urgent' | 'bad' | 'good';
  title: string;
  /** Beside the title. */
  trailing?: ReactNode;
  testId: string;
  children?: ReactNode;
}) {
  return (
    <div className={styles.banner} role="status" data-tone={tone} data-testid={testId}>
      <span className={styles.icon}>
        <KelvoLineIcon kind={icon} size={20} />
      </span>
      <div className={styles.content}>
        <div className={styles.head}>
          <h3>{title}</h3>
          {trailing && <div className={styles.trailing}>{trailing}</div>}
        </div>
        {children}
      </div>
    </div>
  );
}
