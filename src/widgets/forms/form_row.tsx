import { type ComponentProps, type KeyboardEvent, useId, useState } from 'react';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../icons/line_icon';
import styles from './form_row.module.css';

interface FormRowProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  label: string;
  /** Marks the field as the one to correct. */
  flagged: boolean;
  value: string;
  onValue: (value: string) => void;
  /** The return key was pressed. */
  onDone: () => void;
  /** In characters as the member sees them; how many there are is shown. */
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
  secret = false,
  canReveal = false,
  mono = false,
  unit,
  ...input
}: FormRowProps) {
  const id = useId();
  const [hidden, setHidden] = useState(secret);
  const onKeyDown = (event: KeyboardEvent) => {
    // The return key may also end a word that is being written.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onDone();
  };
  const cut = (text: string) => onValue(most === undefined ? text : firstCharacters(text, most));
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
        onChange={({ target, nativeEvent }) => {
          // A word that is still being written would be torn apart.
          if ((nativeEvent as InputEvent).isComposing) onValue(target.value);
          else cut(target.value);
        }}
        onCompositionEnd={({ currentTarget }) => cut(currentTarget.value)}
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

function firstCharacters(text: string, most: number): string {
  if (text.length <= most) return text;
  const characters = [...new Intl.Segmenter().segment(text)];
  return text.slice(0, characters[most]?.index);
}
