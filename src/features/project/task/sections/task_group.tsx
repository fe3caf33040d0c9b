import { type ReactNode, useId } from 'react';
import { ContentSwap, TextSwap } from '../../../../motion/content_swap';
import styles from './task_group.module.css';

/** A card of rows whose heading counts them. */
export function TaskGroup({
  title,
  count,
  trailing,
  testId,
  children,
}: {
  title: string;
  count?: number;
  /** At the other end of the heading. */
  trailing?: string;
  /** The heading's parts add "-count" and "-dur" to it. */
  testId: string;
  children: ReactNode;
}) {
  const heading = useId();
  return (
    <section className={styles.section} aria-labelledby={heading}>
      <div className={styles.head}>
        <ContentSwap swapKey={`${title}:${count}`} className={styles.title}>
          <h2 id={heading}>
            {title}
            {count !== undefined && <span data-testid={`${testId}-count`}>{count}</span>}
          </h2>
        </ContentSwap>
        {trailing !== undefined && (
          <div className={styles.trailing} data-testid={`${testId}-dur`}>
            <TextSwap text={trailing} />
          </div>
        )}
      </div>
      <div className={styles.card}>{children}</div>
    </section>
  );
}
