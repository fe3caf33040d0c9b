import { type Provider, provider } from '../../../core/providers';
import * as StartProviders from '../../../data/start_providers';
import type { Message } from '../../../protocol/message';
import type { StagedImage } from './composer_state';

/** What goes with a draft beside its words, by chat: it waits there while the chat is closed. */
export class DraftExtras {
  readonly images = new Map<string, readonly StagedImage[]>();
  readonly quotes = new Map<string, Message | undefined>();

  clearOnLogout(): void {
    this.images.clear();
    this.quotes.clear();
  }
}

export const draftExtras: Provider<DraftExtras> = provider('draftExtras', (ref) => {
  const extras = new DraftExtras();
  StartProviders.onSignOut(ref, () => extras.clearOnLogout());
  return extras;
});
