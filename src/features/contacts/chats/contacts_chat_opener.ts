import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';

interface Setup {
  readonly currentMemberId: () => string | undefined;
  readonly contacts: { openDm(userId: string): Promise<string> };
}

const grace = 200;

/** Finds the direct chat with a contact, for one tap at a time. */
export class ContactsChatOpener {
  /** Whose chat is being opened, once that takes a while. */
  readonly opening = new ValueNotifier<string | undefined>(undefined);
  readonly #setup: Setup;
  #running = false;

  constructor(setup: Setup) {
    this.#setup = setup;
  }

  /** The id of the chat; nothing for the member themselves, or while another one is being opened. */
  async find(userId: string): Promise<string | undefined> {
    const { currentMemberId, contacts } = this.#setup;
    if (this.#running || userId === currentMemberId()) return undefined;
    this.#running = true;
    const timer = setTimeout(() => {
      this.opening.value = userId;
    }, grace);
    try {
      return await contacts.openDm(userId);
    } finally {
      clearTimeout(timer);
      this.opening.value = undefined;
      this.#running = false;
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
