import { ValueNotifier } from '../../core/notifier';
import type { UserUpdatedUser } from '../../protocol/user_card';
import type { AuthRepository, NewMember, StoredAuth } from './auth_repository';

export type AuthState =
  | ({ readonly loggedIn: true } & StoredAuth)
  | ({ readonly loggedIn: false } & { readonly [Field in keyof StoredAuth]?: undefined });

interface AuthStoreSetup {
  /** The login that start-up found on the device. */
  stored: StoredAuth | undefined;
  repository: AuthRepository;
  /** The push service's name for this device, once it has one. */
  registrationId: () => string | undefined;
}

const signedOut: AuthState = { loggedIn: false };

/** Who is signed in. Every way into and out of a sign-in passes here; the app follows the value. */
export class AuthStore extends ValueNotifier<AuthState> {
  readonly #repository: AuthRepository;
  readonly #registrationId: () => string | undefined;

  constructor({ stored, repository, registrationId }: AuthStoreSetup) {
    super(stored ? { loggedIn: true, ...stored } : signedOut);
    this.#repository = repository;
    this.#registrationId = registrationId;
  }

  /** Fails with the server's error; the app stays signed out then. */
  async login(account: string, password: string): Promise<void> {
    this.#enter(await this.#repository.login(account, password));
  }

  async register(member: NewMember): Promise<void> {
    this.#enter(await this.#repository.register(member));
  }

  /** Ends the sign-in that is current now, even if the server can't be told. */
  async logout(): Promise<void> {
    const { loggedIn, token } = this.value;
    if (!loggedIn) return;
    // At once: the server may take long, and who closes the app meanwhile has left all the same.
    await Promise.all([
      this.#repository.clearPersisted(),
      this.#repository.logout(this.#registrationId()),
    ]);
    // A sign-in that came meanwhile is not the one to end.
    if (this.value.token === token) this.value = signedOut;
  }

  /** The server no longer accepts the sign-in. */
  forceLogout(): void {
    if (!this.value.loggedIn) return;
    this.value = signedOut;
    this.#repository.clearPersisted().catch((error) => {
      console.warn('[auth] the stored login cannot be deleted', error);
    });
  }

  /** Takes the member's own new name and picture; an update without a picture removes it. */
  applyUserUpdated(user: UserUpdatedUser): void {
    const member = this.value;
    if (!member.loggedIn || user.id === '' || user.id !== member.memberId) return;
    this.keep({ name: user.displayName ?? member.name, avatar: user.avatar });
  }

  /** Takes what is newly known of the member, and has it ready at the next start. */
  keep(profile: Partial<Omit<StoredAuth, 'memberId' | 'token'>>): void {
    const member = this.value;
    const fields = Object.keys(profile) as (keyof typeof profile)[];
    const isKnown = fields.every((field) => (profile[field] || '') === (member[field] || ''));
    if (!member.loggedIn || isKnown) return;
    this.value = { ...member, ...profile };
    this.#repository.save(profile).catch((error) => {
      console.warn('[auth] the profile cannot be stored', error);
    });
  }

  #enter({ token, user }: Awaited<ReturnType<AuthRepository['login']>>): void {
    const { id, account, name, avatar } = user;
    this.value = { loggedIn: true, memberId: id, token, account, name, avatar };
  }
}
