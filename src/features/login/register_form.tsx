/*
 * Checks a new member's entries, registers them and reports any problem beside the fields.
 * Submitting runs in stages: the local check, then the promo code, then the registration itself,
 * and the first failure ends it and moves the focus. Trouble with the code goes to the promo
 * controller, all other trouble into `problem`, which drives the flags and the error line. Name
 * and account are also saved in `registration` while typing, so they survive the page; the
 * passwords are not.
 */
import { type FormEvent, type ReactNode, useRef, useState } from 'react';
import { firstCharacters } from '../../core/first_characters';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { FoldReveal } from '../../motion/fold';
import { Pressable } from '../../motion/pressable';
import { limitedText } from '../../widgets/forms/limited_text';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { enterGoesOn } from '../../widgets/keyboard/form_keyboard';
import { useToast } from '../../widgets/overlays/overlay_context';
import { KelvoGroupDivided } from '../../widgets/rows/group_divided';
import form from './form.module.css';
import styles from './register_form.module.css';
import { RegisterErrorLine, RegisterFormRow } from './register_form_row';
import { showRegisterGift } from './register_gift';
import {
  problemIn,
  problemOf,
  type RegisterEntry,
  type RegisterField,
  type RegisterProblem,
} from './register_problem';
import { type RegisterPromoController, refusalOf } from './register_promo_controller';
import { RegisterPromoField } from './register_promo_field';
import type { Registration } from './registration';
import { SubmitButton } from './submit_button';
import type { useSending } from './use_sending';

/**
 * Applied through firstCharacters and not maxLength, which counts UTF-16 units and would take one
 * emoji for two or more.
 */
const longestName = 24;

/** Registers a new member and signs in. The app leaves the page by itself once that has worked. */
export function RegisterForm({
  attempt,
  registration,
  promo,
}: {
  /**
   * The parent owns the sending state; the form reads it and reports start, success and failure to
   * it.
   */
  attempt: ReturnType<typeof useSending>;
  registration: Registration;
  promo: RegisterPromoController;
}) {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const toast = useToast();
  // Serves to find fields by name, and also tells after an await whether the form is still
  // mounted.
  const fields = useRef<HTMLFormElement>(null);
  const [problem, setProblem] = useState<RegisterProblem>();
  // Applies to the first password field alone; the confirmation stays hidden.
  const [showPassword, setShowPassword] = useState(false);
  const { sending, slow } = attempt;

  // Without a field the selector looks for the name "undefined" and finds nothing, so the focus
  // stays where it is.
  const focus = (field: RegisterField | 'promoCode' | undefined) => {
    fields.current?.querySelector<HTMLInputElement>(`[name="${field}"]`)?.focus();
  };
  // Every field of the problem is flagged, but only the first gets the focus.
  const fail = (problem: RegisterProblem) => {
    setProblem(problem);
    focus(problem.fields[0]);
  };

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (sending) return;
    // Taken before the first await, while currentTarget is still set. What is sent later is this
    // snapshot.
    const entry = readEntry(event.currentTarget);
    const found = problemIn(entry);
    // Leaves before attempt.start, so a local mistake never shows as sending and needs no call to
    // failed.
    if (found) return fail(found);
    setProblem(undefined);
    attempt.start();
    // Settled before the registration is sent, so a code that doesn't pass creates no account.
    const passes = await promo.passes();
    // The app may have moved on meanwhile.
    if (!fields.current) return;
    if (!passes) {
      // Every exit after the start must report its outcome, or the fields would stay read-only.
      // The exception is the one above, where the form has gone.
      attempt.failed();
      return focus('promoCode');
    }
    try {
      const { name, account, password } = entry;
      await registration.register({ name, account, password, promoCode: promo.code });
    } catch (failure) {
      attempt.failed();
      // The code can pass the check and still be refused by the registration. Such a refusal is
      // handed to the promo controller, while any other failure becomes a problem of this form.
      const refusal = refusalOf(failure);
      if (!refusal) return fail(problemOf(failure));
      promo.reject(refusal);
      return focus('promoCode');
    }
    attempt.succeeded();
    // Remembers whose gift this is. The notice comes later, and if the token has changed by then,
    // through signing out for example, isCurrent turns false. It isn't awaited, so it holds
    // nothing up.
    const { token } = auth.value;
    void showRegisterGift({ client, toast, isCurrent: () => auth.value.token === token });
  };

  // The shared props of a field. The name matters most: readEntry and focus both find the input by
  // it.
  const row = (field: RegisterField) => ({
    name: field,
    flagged: problem?.fields.includes(field) ?? false,
    readOnly: sending,
    // Clears the whole problem, so two fields flagged together lose their marks together and the
    // error folds away.
    onInput: () => setProblem(undefined),
    'data-testid': `register-${field}`,
  });
  return (
    <form ref={fields} noValidate onSubmit={submit} onKeyDown={enterGoesOn}>
      <Section footer="登录与被搜索时使用，注册后不可修改">
        <RegisterFormRow
          {...row('name')}
          label="姓名"
          placeholder="显示名称"
          {...limitedText(
            (text) => firstCharacters(text, longestName),
            (name) => registration.enter({ name }),
          )}
          defaultValue={registration.entered.name}
          autoComplete="name"
          data-autofocus
        />
        <KelvoGroupDivided>
          <RegisterFormRow
            {...row('account')}
            label="账号"
            placeholder="英文开头，英文数字 3-32 位"
            maxLength={32}
            defaultValue={registration.entered.account}
            onChange={({ target }) => registration.enter({ account: target.value })}
            autoComplete="username"
          />
        </KelvoGroupDivided>
      </Section>
      <Section>
        <RegisterFormRow
          {...row('password')}
          label="密码"
          placeholder="至少 6 位"
          type={showPassword ? 'text' : 'password'}
          autoComplete="new-password"
          trailing={<Eye open={showPassword} onClick={() => setShowPassword(!showPassword)} />}
        />
        <KelvoGroupDivided>
          <RegisterFormRow
            {...row('confirm')}
            label="确认密码"
            placeholder="再次输入密码"
            type="password"
            autoComplete="new-password"
          />
        </KelvoGroupDivided>
      </Section>
      <RegisterPromoField promo={promo} readOnly={sending} />
      <ErrorFold text={problem?.message} />
      <div className={styles.submit}>
        <SubmitButton
          label="注册并登录"
          slowLabel="正在注册…"
          sending={sending}
          slow={slow}
          testId="register-submit"
        />
      </div>
    </form>
  );
}

/**
 * Trims name and account but leaves both passwords as typed. A field missing from the form would
 * come out as the text "null", so the names here and in the rows must agree.
 */
function readEntry(form: HTMLFormElement): RegisterEntry {
  const entry = new FormData(form);
  const text = (field: RegisterField) => String(entry.get(field));
  return {
    name: text('name').trim(),
    account: text('account').trim(),
    password: text('password'),
    confirm: text('confirm'),
  };
}

function Section({ footer, children }: { footer?: string; children: ReactNode }) {
  return (
    <div className={styles.section}>
      <div className={form.box}>{children}</div>
      {footer && <p className={styles.footer}>{footer}</p>}
    </div>
  );
}

/**
 * Label and icon name what a press will do, not the present state: while the password is visible
 * they offer to hide it.
 */
function Eye({ open, onClick }: { open: boolean; onClick: () => void }) {
  return (
    <Pressable
      kind="text"
      className={styles.eye}
      aria-label={open ? '隐藏密码' : '显示密码'}
      data-testid="register-eye"
      // The field keeps the focus, and with it the keyboard.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      <KelvoLineIcon kind={open ? 'eyeOff' : 'eye'} size={20} />
    </Pressable>
  );
}

/** Folds away with the text that it had. */
function ErrorFold({ text }: { text: string | undefined }) {
  // When `text` goes from a message to undefined, `shown` still holds that message while the fold
  // closes. Setting it during render lets a new message replace the old one before anything is
  // painted, and the comparison ends the repeat.
  const [shown, setShown] = useState('');
  if (text !== undefined && text !== shown) setShown(text);
  return (
    <div role="alert">
      <FoldReveal open={text !== undefined}>
        <div className={styles.error}>
          <RegisterErrorLine text={shown} />
        </div>
      </FoldReveal>
    </div>
  );
}
