import { type RefObject, useEffect, useEffectEvent } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import type { RouteBarrier } from './motion_route';
import { isOutOfReach } from './out_of_reach';
import styles from './page_stack_view.module.css';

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
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    if (!dismissible) return;
    // On the document, so that the views on the panel have had their turn.
    const onKeyDown = (event: KeyboardEvent) => {
      // Escape also ends the writing of a Chinese word.
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      if (isOutOfReach(ref.current)) return;
      event.preventDefault();
      dismiss();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, [ref, dismissible]);

  return (
    <button
      ref={ref}
      type="button"
      className={styles.barrier}
      style={{ background: barrier.color }}
      tabIndex={-1}
      aria-label={barrier.label}
      disabled={!dismissible}
      onClick={onDismiss}
    />
  );
}
