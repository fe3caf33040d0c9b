/*
 * Sets a group of rows under a heading, with a count, an action and a footer where they are given.
 * The heading also names the section for assistive technology.
 */
import { type ReactNode, useId } from 'react';
import { TextSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import styles from './section_frame.module.css';

/** A card of rows under a heading that counts them. */
export function SectionFrame({
  title,
  count,
  countAtEnd = false,
  action,
  footer,
  children,
}: {
  title: string;
  /**
   * Left out when undefined or empty. It is a string, so a text such as "0 位" does show.
   */
  count?: string;
  countAtEnd?: boolean;
  /** At the end of the heading. */
  action?: { readonly label: string; readonly run: () => void };
  footer?: string;
  children: ReactNode;
}) {
  // Each frame gets an id of its own, so several sections on one page keep their labels apart.
  const heading = useId();
  return (
    <section aria-labelledby={heading}>
      <div className={styles.head}>
        <h2 id={heading}>{title}</h2>
        {count && (
          <TextSwap text={count} className={`${styles.count} ${countAtEnd ? styles.atEnd : ''}`} />
        )}
        {action && (
          <Pressable kind="text" className={styles.action} onClick={action.run}>
            {action.label}
          </Pressable>
        )}
      </div>
      <KelvoGroupSection footer={footer}>{children}</KelvoGroupSection>
    </section>
  );
}
