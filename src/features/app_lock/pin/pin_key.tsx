import type { CSSProperties, PointerEvent, ReactNode } from 'react';
import styles from './pin_keypad.module.css';

/** A key of the keypad. It acts as soon as the finger is down. */
export function PinKey({
  label,
  plain = false,
  hidden = false,
  onPress,
  children,
  ...key
}: {
  label: string;
  /** Without a disc while it is not pressed. */
  plain?: boolean;
  hidden?: boolean;
  onPress: () => void;
  children: ReactNode;
  style?: CSSProperties;
  'data-testid': string;
}) {
  const onPointerDown = (event: PointerEvent<HTMLButtonElement>) => {
    if (event.button !== 0) return;
    const { currentTarget: button, pointerId } = event;
    button.setPointerCapture(pointerId);
    button.dataset.pressed = '';
    onPress();
  };
  return (
    <button
      type="button"
      {...key}
      className={styles.key}
      aria-label={label}
      inert={hidden}
      data-plain={plain || undefined}
      data-hidden={hidden || undefined}
      onPointerDown={onPointerDown}
      onLostPointerCapture={(event) => delete event.currentTarget.dataset.pressed}
      // Without a finger: from a keyboard or a screen reader.
      onClick={(event) => event.detail === 0 && onPress()}
    >
      <span className={styles.disc}>{children}</span>
    </button>
  );
}
