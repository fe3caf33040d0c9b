import { KelvoApiError } from '../../core/kelvo_api_error';
import { ValueNotifier } from '../../core/notifier';
import * as MotionTokens from '../../motion/motion_tokens';

/** Milliseconds that the registration waits for a verdict; it is refused for a wrong code anyway. */
const longestCheck = 5000;

/** What the server says of a promotion code; `limited`: it was asked too often to say anything. */
export type RegisterPromoResult = 'valid' | 'invalid' | 'disabled' | 'limited';

const answers: ReadonlyMap<string | undefined, RegisterPromoResult> = new Map([
  ['valid', 'valid'],
  ['invalid', 'invalid'],
  ['disabled', 'disabled'],
]);

const refusals: ReadonlyMap<string | undefined, RegisterPromoResult> = new Map([
  ['PROMO_CODE_INVALID', 'invalid'],
  ['PROMO_CODE_DISABLED', 'disabled'],
  ['PROMO_RATE_LIMITED', 'limited'],
]);

/**
 * Has the server check the promotion code while the rest of the form is filled in. Its value is the verdict on the
 * code in the field, `checking` while that takes longer than a moment, and undefined when there is none.
 */
export class RegisterPromoController extends ValueNotifier<
  RegisterPromoResult | 'checking' | undefined
> {
  readonly #ask: (code: string) => Promise<string>;
  #code = '';
  /** The check whose verdict is shown or awaited. */
  #check: { readonly code: string; done: Promise<void> } | undefined;
  #spin: ReturnType<typeof setTimeout> | undefined;

  /** `ask` gives the server's word for the state of a code. */
  constructor(ask: (code: string) => Promise<string>) {
    super(undefined);
    this.#ask = ask;
  }

  /** As it is sent; empty when the member has none. */
  get code(): string {
    return this.#code;
  }

  /** Any edit withdraws the verdict. */
  edit(text: string): void {
    this.#code = text.trim().toUpperCase();
    this.#settle(undefined, undefined);
  }

  /** Settles once there is a verdict, or none to be had. The same code is not asked about twice. */
  check(): Promise<void> {
    const code = this.#code;
    if (!code) return Promise.resolve();
    if (this.#check?.code === code) return this.#check.done;
    const check = { code, done: Promise.resolve() };
    this.#settle(check, undefined);
    this.#spin = setTimeout(() => {
      this.value = 'checking';
    }, MotionTokens.base);
    check.done = this.#ask(code)
      .then((answer) => answers.get(answer), refusalOf)
      .then((verdict) => {
        if (this.#check === check) this.#settle(check, verdict);
      });
    return check.done;
  }

  /** Whether the form can be sent with this code. Only here is the server asked again after `limited`. */
  async passes(): Promise<boolean> {
    if (this.value === 'limited') this.#settle(undefined, undefined);
    const patience = new Promise((resolve) => setTimeout(resolve, longestCheck));
    await Promise.race([this.check(), patience]);
    return !isRefusal(this.value);
  }

  /** The registration itself failed because of the code. */
  reject(verdict: RegisterPromoResult): void {
    this.#settle({ code: this.#code, done: Promise.resolve() }, verdict);
  }

  override dispose(): void {
    clearTimeout(this.#spin);
    this.#check = undefined;
    super.dispose();
  }

  #settle(
    check: { readonly code: string; done: Promise<void> } | undefined,
    verdict: RegisterPromoResult | undefined,
  ): void {
    clearTimeout(this.#spin);
    this.#check = check;
    this.value = verdict;
  }
}

/** The verdict in a failed call; undefined when it failed for another reason. */
export function refusalOf(failure: unknown): RegisterPromoResult | undefined {
  return failure instanceof KelvoApiError ? refusals.get(failure.code) : undefined;
}

export function isRefusal(verdict: RegisterPromoController['value']): boolean {
  return verdict === 'invalid' || verdict === 'disabled' || verdict === 'limited';
}
