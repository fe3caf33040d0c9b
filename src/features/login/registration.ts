import { KelvoApiError } from '../../core/kelvo_api_error';
import { nowMs } from '../../core/time_stamp_util';
import type { AuthStore } from '../../data/auth/auth_store';

/** Milliseconds after which the member has waited enough. */
const patience = 10_000;

type NewMember = Parameters<AuthStore['register']>[0];

/** Registers a member. Where only the server's word for it gets lost, their password opens what has been made. */
export class Registration {
  readonly #auth: Pick<AuthStore, 'register' | 'login'>;
  /** Accounts that may have been made here, without anybody having heard of it. */
  readonly #perhapsMade = new Set<string>();
  #entered = { name: '', account: '' };

  constructor(auth: Pick<AuthStore, 'register' | 'login'>) {
    this.#auth = auth;
  }

  /** What the form begins with when the member comes back to it: all but the passwords. */
  get entered(): Readonly<Pick<NewMember, 'name' | 'account'>> {
    return this.#entered;
  }

  enter(changes: Partial<Registration['entered']>): void {
    this.#entered = { ...this.#entered, ...changes };
  }

  /** Fails with the server's error. */
  async register(member: NewMember): Promise<void> {
    const { account, password } = member;
    const began = nowMs();
    try {
      await this.#auth.register(member);
    } catch (error) {
      if (!(error instanceof KelvoApiError)) throw error;
      if (error.isUnanswered) this.#perhapsMade.add(account);
      const isConflict = error.code === 'ACCOUNT_CONFLICT';
      if (!this.#perhapsMade.has(account) || !(isConflict || error.isUnanswered)) throw error;
      // On a line that has gone silent, to ask would take as long again; the next try does it.
      if (error.isUnanswered && nowMs() - began > patience) throw error;
      await this.#auth.login(account, password).catch(() => {
        throw error;
      });
    }
  }
}
