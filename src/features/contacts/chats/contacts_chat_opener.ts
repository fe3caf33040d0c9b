import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';

interface Setup {
  readonly currentMemberId: () => string | undefined;
  readonly contacts: { openDm(userId: string): Promise<string> };
}

const grace = 200;

/** Finds the direct chat with a contact. Of several that are tapped, the last one counts. */
export class ContactsChatOpener {
  /** Whose chat is being opened, once that takes a while. */
  readonly opening = new ValueNotifier<string | undefined>(undefined);
  readonly #setup: Setup;
  #turn = 0;

  constructor(setup: Setup) {
    this.#setup = setup;
  }

  /** The id of the chat; nothing for the member themselves, or when another one has been asked for since. */
  async find(userId: string): Promise<string | undefined> {
    const { currentMemberId, contacts } = this.#setup;
    if (userId === currentMemberId()) return undefined;
    this.#turn += 1;
    const turn = this.#turn;
    const isLast = () => turn === this.#turn;
    this.opening.value = undefined;
    const timer = setTimeout(() => {
      if (isLast()) this.opening.value = userId;
    }, grace);
    try {
      const channelId = await contacts.openDm(userId);
      return isLast() ? channelId : undefined;
    } catch (error) {
      if (isLast()) throw error;
      return undefined;
    } finally {
      clearTimeout(timer);
      if (isLast()) this.opening.value = undefined;
    }
  }
}

export const contactsChatOpener: Provider<ContactsChatOpener> = provider(
  'contactsChatOpener',
  (ref) =>
    new ContactsChatOpener({
      currentMemberId: () => ref.get(DataProviders.authStore).value.memberId,
      contacts: ref.get(DataProviders.contactsRepository),
    }),
);
