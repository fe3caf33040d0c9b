/*
 * Draws one labelled input of the registration, and the line that shows an error. Unknown props go
 * straight to the input: they can override the defaults written before them, such as
 * `enterKeyHint`, but not the id, the class or the error state written after.
 */
import { type ComponentProps, type ReactNode, useId } from 'react';
import { ArriveFade } from '../../motion/arrive_fade';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import form from './form.module.css';
import styles from './register_form_row.module.css';

/** A field of the registration with its label in front. `flagged` marks it as the one to correct. */
export function RegisterFormRow({
  label,
  flagged,
  monospace = false,
  trailing,
  ...input
}: {
  label: string;
  /**
   * Marks the label for the eye and sets aria-invalid for assistive technology.
   */
  flagged: boolean;
  monospace?: boolean;
  trailing?: ReactNode;
} & ComponentProps<'input'>) {
  // Joins label and input, and stays unique with several rows on a page.
  const id = useId();
  return (
    <div className={styles.row}>
      <label htmlFor={id} className={styles.label} data-flagged={flagged || undefined}>
        {label}
      </label>
      <input
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="next"
        {...input}
        id={id}
        className={`${form.input} ${styles.input}`}
        data-monospace={monospace || undefined}
        aria-invalid={flagged}
      />
      {trailing}
    </div>
  );
}

/**
 * The text doubles as the token, so ArriveFade can tell one message from the next.
 */
export function RegisterErrorLine({ text }: { text: string }) {
  return (
    <ArriveFade token={text} className={styles.error}>
      <KelvoLineIcon kind="alert" size={14} />
      <span>{text}</span>
    </ArriveFade>
  );
}
