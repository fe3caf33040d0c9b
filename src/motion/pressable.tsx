import type { ComponentProps, PointerEvent } from 'react';
import { useMotionReduce } from './motion_scope';
import styles from './pressable.module.css';

/**
 * What a press looks like: `chrome` fills the button with `--pressed`, `text` fades it, `send` and `object`
 * shrink it, the second barely.
 */
export type PressKind = 'chrome' | 'text' | 'send' | 'object';

/**
 * A button with the app's touch feedback. It has no look of its own, and with nothing to do it is disabled.
 * Its class may set `--pressed`.
 */
export function Pressable({
  kind,
  delayed,
  foreground,
  className = '',
  disabled,
  onPointerDown,
  ...button
}: {
  kind: PressKind;
  /** For rows that scroll: a touch that becomes a scroll never shows as a press. */
  delayed?: boolean;
  /** Fills in front of the content instead of behind it. */
  foreground?: boolean;
} & ComponentProps<'button'>) {
  const reduce = useMotionReduce();
  return (
    <button
      type="button"
      {...button}
      disabled={disabled || !(button.onClick || button.type === 'submit')}
      className={`${styles.pressable} ${styles[kind]} ${className}`}
      data-delayed={delayed || undefined}
      data-foreground={foreground || undefined}
      data-reduce={reduce || undefined}
      onPointerDown={(event) => {
        onPointerDown?.(event);
        showPress(event);
      }}
    />
  );
}

/** Marks the button until the pointer is lifted, taken over by a scroll, or leaves it. */
function showPress(event: PointerEvent<HTMLButtonElement>) {
  if (!event.isPrimary || event.button !== 0) return;
  const button = event.currentTarget;
  // A finger is held by the element it came down on, which then never hears that it left.
  if (button.hasPointerCapture(event.pointerId)) button.releasePointerCapture(event.pointerId);
  const ending = new AbortController();
  const release = () => {
    delete button.dataset.pressed;
    ending.abort();
  };
  button.dataset.pressed = '';
  button.addEventListener('pointerleave', release, { signal: ending.signal });
  // On the window, because a button that is disabled meanwhile hears nothing.
  window.addEventListener('pointerup', release, { signal: ending.signal, capture: true });
  window.addEventListener('pointercancel', release, { signal: ending.signal, capture: true });
}
