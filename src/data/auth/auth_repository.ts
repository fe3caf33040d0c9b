import type { KeyValueStorage } from '../../platform/key_value_storage';
import type { UserCard } from '../../protocol/user_card';

/** The login as it lies in the device's storage. */
export interface StoredAuth {
  readonly memberId: string;
  readonly token: string;
  /** The name to sign in with. */
  readonly account?: string;
  readonly name?: string;
  readonly avatar?: string;
  /** What stood below the name the last time. */
  readonly signature?: string;
  readonly orgNames?: string;
}

export interface NewMember {
  name: string;
  account: string;
  password: string;
  promoCode?: string;
}

interface LoginResult {
  readonly token: string;
  readonly user: UserCard;
}

interface AuthClient {
  login(account: string, password: string): Promise<LoginResult>;
  register(member: NewMember): Promise<LoginResult>;
  logout(registrationId?: string): Promise<unknown>;
}

const fields = [
  'memberId',
  'token',
  'account',
  'name',
  'avatar',
  'signature',
  'orgNames',
] as const satisfies (keyof StoredAuth)[];

const keyOf = (field: string) => `kelvo.auth.${field}`;

/**
 * Signs in and out at the server and keeps the login on the device. What is stored or deleted
 * together is asked for at once: the storage keeps the order, so no later sign-in comes between.
 */
export class AuthRepository {
  readonly #storage: KeyValueStorage;
  readonly #client: AuthClient;

  constructor(storage: KeyValueStorage, client: AuthClient) {
    this.#storage = storage;
    this.#client = client;
  }

  async login(account: string, password: string): Promise<LoginResult> {
    return this.#keep(await this.#client.login(account, password));
  }

  async register(member: NewMember): Promise<LoginResult> {
    return this.#keep(await this.#client.register(member));
  }

  /** Tells the server, reachable or not; the stored login stays. */
  async logout(registrationId: string | undefined): Promise<void> {
    await this.#client.logout(registrationId).catch(() => {});
  }

  async clearPersisted(): Promise<void> {
    await Promise.all(fields.map((field) => this.#storage.delete(keyOf(field))));
  }

  /** What is empty is deleted. */
  async save(texts: Partial<StoredAuth>): Promise<void> {
    await Promise.all(
      Object.entries(texts).map(([field, text]) =>
        text ? this.#storage.write(keyOf(field), text) : this.#storage.delete(keyOf(field)),
      ),
    );
  }

  async #keep(login: LoginResult): Promise<LoginResult> {
    const { id: memberId, account, name, avatar } = login.user;
    const below = { signature: undefined, orgNames: undefined };
    await this.save({ memberId, token: login.token, account, name, avatar, ...below });
    return login;
  }
}

/** Whether the stored login, which the tabs of a browser share, is the one with this token. */
export async function isStored(
  storage: KeyValueStorage,
  token: string | undefined,
): Promise<boolean> {
  return (await readPersisted(storage))?.token === token;
}

/** The stored login; none also when it can't be read, so that the app starts all the same. */
export async function readPersisted(storage: KeyValueStorage): Promise<StoredAuth | undefined> {
  try {
    const texts = await Promise.all(fields.map((field) => storage.read(keyOf(field))));
    const stored: Partial<StoredAuth> = Object.fromEntries(
      fields.map((field, i) => [field, texts[i]]),
    );
    const { memberId, token } = stored;
    return memberId && token ? { ...stored, memberId, token } : undefined;
  } catch (error) {
    console.warn('[auth] the stored login cannot be read', error);
    return undefined;
  }
}
