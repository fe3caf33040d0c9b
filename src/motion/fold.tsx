import { type ReactNode, useRef, useState } from 'react';
import { useTransitionEnd } from './element_motion';
import styles from './fold.module.css';
import { MotionMuteScope, useMotionReduce } from './motion_scope';

/**
 * Opens and closes a section. Closed, its content keeps its state but can be neither seen nor reached; with
 * `dropWhenClosed` it is removed.
 */
export function FoldReveal({
  open,
  dropWhenClosed = false,
  onOpened,
  className = '',
  children,
}: {
  open: boolean;
  dropWhenClosed?: boolean;
  /** Called once while it is given, when the section stands open. */
  onOpened?: () => void;
  className?: string;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const still = useMotionReduce();
  const [closed, setClosed] = useState(!open);
  if (open && closed) setClosed(false);
  useTransitionEnd(element, !open && !closed, () => setClosed(true));
  useTransitionEnd(element, open && onOpened !== undefined, () => onOpened?.());
  return (
    <div
      ref={element}
      className={`${styles.fold} ${className}`}
      data-open={open || undefined}
      data-still={still || undefined}
    >
      <div className={styles.content} data-muted={closed || undefined}>
        {!(closed && dropWhenClosed) && <MotionMuteScope mute={closed}>{children}</MotionMuteScope>}
      </div>
    </div>
  );
}

/** Turns a section's arrow with its fold, by `turns` of a full turn when open. */
export function FoldArrow({
  open,
  turns,
  children,
}: {
  open: boolean;
  turns: number;
  children: ReactNode;
}) {
  const still = useMotionReduce();
  return (
    <span
      className={styles.arrow}
      style={{ rotate: `${open ? turns : 0}turn` }}
      data-open={open || undefined}
      data-still={still || undefined}
    >
      {children}
    </span>
  );
}
