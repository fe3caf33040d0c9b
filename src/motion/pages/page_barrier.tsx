import type { RefObject } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import type { RouteBarrier } from './motion_route';
import styles from './page_stack_view.module.css';
import { useEscape } from './use_escape';

const always = new ValueNotifier(true);

/** Catches the touches beside a panel; a tap on it, or Escape, asks to close the panel. */
export function PageBarrier({
  ref,
  barrier,
  onDismiss,
}: {
  ref: RefObject<HTMLButtonElement | null>;
  barrier: RouteBarrier;
  onDismiss: () => void;
}) {
  const dismissible = useValue(barrier.dismissible ?? always);
  useEscape(ref, onDismiss, dismissible);
  return (
    <button
      ref={ref}
      type="button"
      className={styles.barrier}
      style={{ background: barrier.color }}
      tabIndex={-1}
      aria-label={barrier.label}
      disabled={!dismissible}
      // The focus stays with the panel, which may not close.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onDismiss}
    />
  );
}
