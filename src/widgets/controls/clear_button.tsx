import type { RefObject } from 'react';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import styles from './clear_button.module.css';

/** Stands at the end of a field with text in it, and empties it. The focus stays there, and so does the keyboard. */
export function ClearButton({
  field,
  disabled,
  onClear,
  'data-testid': testId,
}: {
  field: RefObject<HTMLInputElement | null>;
  disabled?: boolean;
  onClear: () => void;
  'data-testid'?: string;
}) {
  return (
    <Pressable
      kind="text"
      className={styles.clear}
      aria-label="清除"
      disabled={disabled}
      onClick={() => {
        onClear();
        field.current?.focus();
      }}
      data-testid={testId}
    >
      <span>
        <KelvoLineIcon kind="x" size={11} />
      </span>
    </Pressable>
  );
}
