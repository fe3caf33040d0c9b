import { type FormEvent, useLayoutEffect, useRef } from 'react';
import { ArriveFade } from '../../motion/arrive_fade';
import { ExitHold } from '../../motion/exit_out';
import type { PageEntry } from '../../motion/pages/page_stack';
import styles from './alert.module.css';
import { type AlertAction, useAlertAction } from './alert_action';
import { AlertButton, AlertCard, AlertError, AlertText } from './alert_parts';
import { AnimatedHeight } from './animated_height';

/** `code` is written in capitals; a `text` comes selected, for it to be replaced. */
type KelvoAlertInputKind = 'code' | 'text';

interface AlertField {
  readonly kind: KelvoAlertInputKind;
  readonly placeholder?: string;
  readonly value?: string;
}

export interface ActionAlertText {
  readonly title: string;
  readonly body?: string;
  readonly confirmLabel: string;
  readonly cancelText?: string;
  /** Asks for a text, which the action gets. */
  readonly field?: AlertField;
}

/** Runs an action once the member agrees, and shows its error without closing. */
export function ActionAlert({
  page,
  action,
  title,
  body,
  confirmLabel,
  cancelText = '取消',
  field,
}: { page: PageEntry<boolean>; action: AlertAction } & ActionAlertText) {
  const input = useRef<HTMLInputElement>(null);
  const { busy, error, run, clearError } = useAlertAction(page, () => {
    input.current?.focus();
    input.current?.select();
  });
  const submit = () => {
    const text = input.current?.value ?? '';
    void run(() => action(field?.kind === 'code' ? text.toUpperCase() : text));
  };
  return (
    <AlertCard>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          submit();
        }}
      >
        <AlertText title={title} message={body} />
        {field && (
          <AlertInput ref={input} label={title} field={field} busy={busy} onEdit={clearError} />
        )}
        {field?.kind === 'text' ? (
          <AnimatedHeight className={styles.errorSlot}>
            <ExitHold value={error} shape="fade">
              {(message) => (
                <ArriveFade token={message}>
                  <AlertError message={message} />
                </ArriveFade>
              )}
            </ExitHold>
          </AnimatedHeight>
        ) : (
          error && <AlertError message={error} />
        )}
        <div className={styles.buttons}>
          <AlertButton
            label={cancelText}
            tone="neutral"
            dimmed={busy}
            autoFocus={!field}
            onClick={() => page.maybePop(false)}
          />
          <AlertButton label={confirmLabel} tone="primary" busy={busy} onClick={submit} />
        </div>
      </form>
    </AlertCard>
  );
}

function AlertInput({
  ref,
  label,
  field: { kind, placeholder, value = '' },
  busy,
  onEdit,
}: {
  ref: React.RefObject<HTMLInputElement | null>;
  label: string;
  field: AlertField;
  busy: boolean;
  onEdit: () => void;
}) {
  const isCode = kind === 'code';
  useLayoutEffect(() => {
    if (!isCode) ref.current?.select();
  }, [ref, isCode]);
  const edit = (event: FormEvent<HTMLInputElement>) => {
    const input = event.currentTarget;
    const capitals = input.value.toUpperCase();
    // A word that is still being written would be torn apart.
    if (isCode && !(event.nativeEvent as InputEvent).isComposing && input.value !== capitals) {
      const { selectionStart, selectionEnd } = input;
      input.value = capitals;
      input.setSelectionRange(selectionStart, selectionEnd);
    }
    onEdit();
  };
  return (
    <input
      ref={ref}
      className={styles.field}
      data-kind={kind}
      data-autofocus
      aria-label={label}
      placeholder={placeholder}
      defaultValue={value}
      readOnly={busy}
      enterKeyHint="done"
      onInput={edit}
      {...(isCode && {
        maxLength: 32,
        autoCapitalize: 'characters',
        autoCorrect: 'off',
        autoComplete: 'off',
        spellCheck: false,
      })}
    />
  );
}
