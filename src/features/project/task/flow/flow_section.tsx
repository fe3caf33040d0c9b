import { type ReactNode, useId } from 'react';
import { TextSwap } from '../../../../motion/content_swap';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import styles from './flow_section.module.css';

/** A part of a task's or a mission's page: its heading says in a few words what is below. */
export function FlowSection({
  title,
  note,
  noteTestId,
  aside,
  testId,
  children,
}: {
  title: string;
  /** Beside the title, in less colour. */
  note?: string;
  noteTestId?: string;
  /** At the other end of the heading. */
  aside?: ReactNode;
  testId?: string;
  children: ReactNode;
}) {
  const heading = useId();
  return (
    <section className={styles.section} aria-labelledby={heading} data-testid={testId}>
      <div className={styles.head}>
        <h2 id={heading}>{title}</h2>
        <div className={styles.note} data-testid={noteTestId}>
          {note !== undefined && <TextSwap text={note} />}
        </div>
        {aside}
      </div>
      {children}
    </section>
  );
}

export function FlowCard({ children }: { children: ReactNode }) {
  return <div className={styles.card}>{children}</div>;
}

/** The only row of a card: says how things stand. */
export function FlowStateRow({
  text,
  icon,
  tone,
  spin = false,
  trailing,
}: {
  text: string;
  icon?: KelvoLineIconKind;
  tone?: 'warn' | 'fail';
  spin?: boolean;
  trailing?: ReactNode;
}) {
  return (
    <div className={styles.state} role="status">
      {spin && <KelvoSpinLoader size={16} />}
      {icon && (
        <span className={styles.icon} data-tone={tone}>
          <KelvoLineIcon kind={icon} size={16} />
        </span>
      )}
      <span className={styles.text}>{text}</span>
      {trailing}
    </div>
  );
}
