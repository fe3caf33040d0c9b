import { type ComponentProps, type KeyboardEvent, useId, useState } from 'react';
import { firstCharacters } from '../../core/first_characters';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import { isEnter } from '../keyboard/form_keyboard';
import styles from './form_row.module.css';
import { limitedText } from './limited_text';

interface FormRowProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  label: string;
  /** Marks the field as the one to correct. */
  flagged: boolean;
  value: string;
  onValue: (value: string) => void;
  /** The return key was pressed. */
  onDone: () => void;
  /** In characters as people count them. */
  maxLength?: number;
  /** The same; how many there are is shown. */
  most?: number;
  /** The text is hidden; with `canReveal`, until the member wants to see it. */
  secret?: boolean;
  canReveal?: boolean;
  /** For words of machines, such as addresses. */
  mono?: boolean;
  /** What the number in the field counts. */
  unit?: string;
}

/** A line of text with its label in front. */
export function MeFormRow({
  label,
  flagged,
  value,
  onValue,
  onDone,
  most,
  maxLength = most,
  secret = false,
  canReveal = false,
  mono = false,
  unit,
  ...input
}: FormRowProps) {
  const id = useId();
  const [hidden, setHidden] = useState(secret);
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isEnter(event)) return;
    event.preventDefault();
    onDone();
  };
  const cut = (text: string) => (maxLength === undefined ? text : firstCharacters(text, maxLength));
  return (
    <div className={styles.row}>
      <label htmlFor={id} className={styles.label} data-flagged={flagged || undefined}>
        {label}
      </label>
      <input
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        {...input}
        id={id}
        type={hidden ? 'password' : 'text'}
        className={styles.input}
        data-mono={mono || undefined}
        aria-invalid={flagged}
        value={value}
        {...limitedText(cut, onValue)}
        onKeyDown={onKeyDown}
      />
      {unit && <span className={styles.unit}>{unit}</span>}
      {most !== undefined && (
        <span className={styles.count} aria-hidden>
          {[...value].length}/{most}
        </span>
      )}
      {canReveal && (
        <Pressable
          kind="text"
          className={styles.eye}
          aria-label={hidden ? '显示密码' : '隐藏密码'}
          // The field keeps the focus, and with it the keyboard.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => setHidden(!hidden)}
        >
          <KelvoLineIcon kind={hidden ? 'eye' : 'eyeOff'} size={20} />
        </Pressable>
      )}
    </div>
  );
}
