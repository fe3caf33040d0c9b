import { ValueNotifier } from '../../../core/notifier';
import type { UserCard } from '../../../protocol/user_card';

interface Setup {
  readonly client: { searchUserByAccount(account: string): Promise<UserCard | undefined> };
  readonly social: { sendRequest(userId: string): Promise<boolean> };
}

export interface AccountHit {
  readonly phase: 'hit';
  readonly card: UserCard;
  /** Rises with every search. */
  readonly round: number;
  /** The next search is on its way. */
  readonly stale: boolean;
  /** `accepted`: they are friends at once. */
  readonly request: 'none' | 'sending' | 'sent' | 'accepted';
}

export type AccountSearchState =
  | { readonly phase: 'idle' | 'searching' | 'failed' }
  | { readonly phase: 'miss'; readonly account: string }
  | AccountHit;

/** What the member means by the text: the account alone, without spaces or a leading "@". */
export function accountOf(text: string): string {
  return text.trim().replace(/^@/, '').trim();
}

/** Finds somebody by their full account, and asks them to be a friend. */
export class AccountSearch {
  readonly state = new ValueNotifier<AccountSearchState>({ phase: 'idle' });
  readonly #setup: Setup;
  /** Only the last search counts. */
  #round = 0;
  /** The account that is being searched for. */
  #wanted: string | undefined;

  constructor(setup: Setup) {
    this.#setup = setup;
  }

  async search(text: string): Promise<void> {
    const account = accountOf(text);
    if (!account) return;
    this.#round += 1;
    const round = this.#round;
    this.#wanted = account;
    const before = this.state.value;
    this.state.value = before.phase === 'hit' ? { ...before, stale: true } : { phase: 'searching' };
    const found = await this.#find(account, round);
    if (round !== this.#round) return;
    this.#wanted = undefined;
    this.state.value = found;
  }

  /** Call it with what the member types: who is found late must not stand under another account. */
  onTyped(text: string): void {
    if (this.#wanted === undefined || this.#wanted === accountOf(text)) return;
    this.#wanted = undefined;
    this.#round += 1;
    this.state.value = { phase: 'idle' };
  }

  /** Sends the request to whom was found. Fails with the server's error. */
  async send(): Promise<'sent' | 'accepted' | undefined> {
    const hit = this.state.value;
    if (hit.phase !== 'hit' || hit.request !== 'none') return undefined;
    this.#mark(hit, 'sending');
    try {
      const request = (await this.#setup.social.sendRequest(hit.card.id)) ? 'accepted' : 'sent';
      this.#mark(hit, request);
      return request;
    } catch (error) {
      this.#mark(hit, 'none');
      throw error;
    }
  }

  async #find(account: string, round: number): Promise<AccountSearchState> {
    try {
      const card = await this.#setup.client.searchUserByAccount(account);
      if (!card) return { phase: 'miss', account };
      return { phase: 'hit', card, round, stale: false, request: 'none' };
    } catch {
      return { phase: 'failed' };
    }
  }

  /** Somebody else may have been found meanwhile: the request was not to them. */
  #mark({ round }: AccountHit, request: AccountHit['request']): void {
    const now = this.state.value;
    if (now.phase === 'hit' && now.round === round) this.state.value = { ...now, request };
  }
}
