/*
 * Collects account and password, sends them through the auth store and shows what went wrong. The
 * inputs are uncontrolled: their values live in the DOM and are read from the form on submit,
 * while React state holds only the progress and the error. The three blocks of the form are
 * revealed in turn by the intro passed in. The form also owns the state of the registration, which
 * it hands to the page it pushes.
 */
import { type FormEvent, useRef, useState } from 'react';
import * as FailText from '../../core/fail_text';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { ArriveFade } from '../../motion/arrive_fade';
import { ContentSwap } from '../../motion/content_swap';
import { ExitHold } from '../../motion/exit_out';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { usePageStack } from '../../motion/pages/page_context';
import { Pressable } from '../../motion/pressable';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { enterGoesOn } from '../../widgets/keyboard/form_keyboard';
import { KelvoGroupDivided } from '../../widgets/rows/group_divided';
import form from './form.module.css';
import styles from './login_form.module.css';
import type { LoginIntro } from './login_intro';
import { LoginIntroReveal } from './login_intro_views';
import { RegisterPage } from './register_page';
import { RegisterPromoController } from './register_promo_controller';
import { Registration } from './registration';
import { SubmitButton } from './submit_button';
import { useSending } from './use_sending';

/** Signs in with account and password. The app leaves the page by itself once that has worked. */
export function LoginForm({ intro }: { intro: LoginIntro }) {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const pages = usePageStack();
  // Who comes back to the registration goes on with what they entered.
  const [registration] = useState(() => new Registration(auth));
  // Created here and not on the registration page, so the same controller is handed over each time
  // that page is pushed.
  const promo = useOwned(() => new RegisterPromoController(client.checkPromoCode));
  const password = useRef<HTMLInputElement>(null);
  // `sending` and `slow` are for display; the rest, kept as `attempt`, reports how the request
  // goes.
  const { sending, slow, ...attempt } = useSending();
  const [error, setError] = useState<string>();

  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // One login at a time: a submit during a running request is dropped.
    if (sending) return;
    // Read before the first await, because React clears currentTarget once the event has been
    // dispatched.
    const entry = new FormData(event.currentTarget);
    setError(undefined);
    attempt.start();
    try {
      // Spaces around the account are dropped, as in " anna " becoming "anna". The password goes
      // out exactly as typed, since a space may belong to it.
      await auth.login(String(entry.get('account')).trim(), String(entry.get('password')));
      attempt.succeeded();
    } catch (failure) {
      // Ends the sending state first, which makes the fields editable and the buttons usable
      // again.
      attempt.failed();
      // Failures without words of their own get the general sentence.
      setError(FailText.wordsOf(failure) ?? '登录失败，请稍后重试');
      // Focused and selected, so the next key replaces the rejected password. The account stays as
      // entered.
      password.current?.focus();
      password.current?.select();
    }
  };

  // Both objects outlive the pushed page, so leaving the registration and opening it again
  // continues with the same entries and promo code.
  const register = () =>
    pages.push(MotionRoutes.push(() => <RegisterPage registration={registration} promo={promo} />));
  return (
    <form noValidate onSubmit={submit} onKeyDown={enterGoesOn}>
      <LoginIntroReveal intro={intro} part="fields" className={form.box}>
        <input
          className={`${form.input} ${styles.field}`}
          name="account"
          aria-label="账号"
          placeholder="账号"
          autoComplete="username"
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint="next"
          readOnly={sending}
        />
        <KelvoGroupDivided>
          <input
            ref={password}
            className={`${form.input} ${styles.field}`}
            name="password"
            type="password"
            aria-label="密码"
            placeholder="密码"
            autoComplete="current-password"
            enterKeyHint="done"
            readOnly={sending}
          />
        </KelvoGroupDivided>
      </LoginIntroReveal>
      <LoginIntroReveal intro={intro} part="error" className={styles.errorSlot}>
        <div role="alert">
          <ExitHold value={error} shape="fade">
            {(message) => (
              <ArriveFade className={styles.error}>
                <KelvoLineIcon kind="alert" size={16} />
                <ContentSwap swapKey={message}>
                  <div className={styles.message}>{message}</div>
                </ContentSwap>
              </ArriveFade>
            )}
          </ExitHold>
        </div>
      </LoginIntroReveal>
      <LoginIntroReveal intro={intro} part="buttons">
        <SubmitButton label="登录" slowLabel="登录中…" sending={sending} slow={slow} />
        <Pressable
          kind="text"
          className={styles.register}
          disabled={sending}
          data-testid="login-to-register"
          onClick={() => void register()}
        >
          没有账号？注册新账号
        </Pressable>
      </LoginIntroReveal>
    </form>
  );
}
