import { type ReactNode, useId } from 'react';
import { TextSwap } from '../../motion/content_swap';
import styles from './group_section.module.css';

/** A rounded card of rows, with a heading above and a footnote below. */
export function KelvoGroupSection({
  title,
  titleTrailing,
  footer,
  below,
  animateText = false,
  'data-testid': testId,
  children,
}: {
  title?: string;
  /** At the other end of the heading. */
  titleTrailing?: string;
  footer?: ReactNode;
  below?: ReactNode;
  /** Swaps the heading's texts when they change. */
  animateText?: boolean;
  'data-testid'?: string;
  children: ReactNode;
}) {
  const heading = useId();
  const text = (value: string) => (animateText ? <TextSwap text={value} /> : value);
  return (
    <section className={styles.section} aria-labelledby={title && heading} data-testid={testId}>
      {title && (
        <div className={styles.heading}>
          <h2 id={heading} className={styles.title}>
            {text(title)}
          </h2>
          {titleTrailing && <div className={styles.trailing}>{text(titleTrailing)}</div>}
        </div>
      )}
      <div className={styles.card}>{children}</div>
      {footer && <div className={styles.footer}>{footer}</div>}
      {below}
    </section>
  );
}
