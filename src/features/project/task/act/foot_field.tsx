import type { ReactNode, Ref } from 'react';
import { firstCharacters } from '../../../../core/first_characters';
import type { ValueNotifier } from '../../../../core/notifier';
import { useValue } from '../../../../core/use_value';
import { useBusyGrace } from '../../../../motion/busy_grace';
import { Pressable } from '../../../../motion/pressable';
import { limitedText } from '../../../../widgets/forms/limited_text';
import { isEnter } from '../../../../widgets/keyboard/form_keyboard';
import { ProjectSendFace } from '../../needs_me/project_answer_face';
import styles from './task_foot.module.css';

/** Where the member writes in the foot: it grows with the text, and beside it is what to do with that. */
export function FootField({
  ref,
  text,
  label,
  hint,
  maxLength = Number.POSITIVE_INFINITY,
  locked = false,
  onEnter,
  onFocus,
  onBlur,
  children,
  'data-testid': testId,
}: {
  ref?: Ref<HTMLTextAreaElement>;
  text: ValueNotifier<string>;
  label: string;
  hint: string;
  /** In characters as people count them. */
  maxLength?: number;
  /** The keyboard stays, but the text cannot be changed. */
  locked?: boolean;
  /** Else the key begins a new line. */
  onEnter?: () => void;
  onFocus?: () => void;
  onBlur?: () => void;
  children?: ReactNode;
  'data-testid': string;
}) {
  return (
    <div className={styles.line}>
      <textarea
        ref={ref}
        className={styles.field}
        rows={1}
        value={useValue(text)}
        placeholder={hint}
        enterKeyHint={onEnter && 'send'}
        aria-label={label}
        aria-readonly={locked || undefined}
        data-locked={locked || undefined}
        data-testid={testId}
        {...limitedText(
          (typed) => firstCharacters(typed, maxLength),
          (typed) => {
            if (!locked) text.value = typed;
          },
        )}
        onFocus={onFocus}
        onBlur={({ currentTarget }) => {
          // From another window, the member comes back to it.
          if (currentTarget !== document.activeElement) onBlur?.();
        }}
        onKeyDown={(event) => {
          if (!onEnter || !isEnter(event) || event.shiftKey) return;
          event.preventDefault();
          onEnter();
        }}
      />
      {children}
    </div>
  );
}

export function FootSendButton({
  text,
  chosen = false,
  sending = false,
  label,
  onSend,
  'data-testid': testId,
}: {
  text: ValueNotifier<string>;
  /** There is something to send even without a text. */
  chosen?: boolean;
  sending?: boolean;
  label: string;
  onSend: () => void;
  'data-testid': string;
}) {
  const hasText = useValue(text).trim() !== '';
  return (
    <Pressable
      kind="send"
      className={styles.send}
      aria-label={label}
      data-testid={testId}
      onPointerDown={keepKeyboard}
      onClick={onSend}
    >
      <ProjectSendFace ready={!sending && (hasText || chosen)} busy={useBusyGrace(sending)} />
    </Pressable>
  );
}

/** For what is tapped while the member writes. */
export const keepKeyboard = (event: { preventDefault(): void }): void => event.preventDefault();
