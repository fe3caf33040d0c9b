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

const keys = {
  memberId: 'kelvo.auth.memberId',
  token: 'kelvo.auth.token',
  account: 'kelvo.auth.account',
  name: 'kelvo.auth.name',
  avatar: 'kelvo.auth.avatar',
} as const;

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
    await Promise.all(Object.values(keys).map((key) => this.#storage.delete(key)));
  }

  async saveProfile(name: string | undefined, avatar: string | undefined): Promise<void> {
    await Promise.all([
      name ? this.#storage.write(keys.name, name) : undefined,
      this.#saveAvatar(avatar),
    ]);
  }

  async #keep(login: LoginResult): Promise<LoginResult> {
    const { token, user } = login;
    await Promise.all([
      this.#storage.write(keys.memberId, user.id),
      this.#storage.write(keys.token, token),
      this.#storage.write(keys.account, user.account),
      this.#storage.write(keys.name, user.name),
      this.#saveAvatar(user.avatar),
    ]);
    return login;
  }

  #saveAvatar(avatar: string | undefined): Promise<void> {
    return avatar ? this.#storage.write(keys.avatar, avatar) : this.#storage.delete(keys.avatar);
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
    const memberId = await storage.read(keys.memberId);
    const token = await storage.read(keys.token);
    if (!memberId || !token) return undefined;
    return {
      memberId,
      token,
      account: await storage.read(keys.account),
      name: await storage.read(keys.name),
      avatar: await storage.read(keys.avatar),
    };
  } catch (error) {
    console.warn('[auth] the stored login cannot be read', error);
    return undefined;
  }
}
