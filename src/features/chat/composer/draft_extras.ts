import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import type { PickedMediaFile } from '../../../data/media/media_capture_gateway';
import * as StartProviders from '../../../data/start_providers';
import type { Message } from '../../../protocol/message';

/** A picture that waits to be sent. */
export interface StagedImage {
  readonly id: number;
  readonly image: PickedMediaFile;
}

/** What goes with a draft beside its words, by chat: it waits there while the chat is closed. */
export class DraftExtras {
  readonly quotes = new Map<string, Message | undefined>();
  readonly #images = new Map<string, ValueNotifier<readonly StagedImage[]>>();
  #staged = 0;

  /** The same for all pages of a chat: the one that let the member pick a picture may be gone when it comes. */
  imagesOf(channelId: string): ValueNotifier<readonly StagedImage[]> {
    const images = this.#images.get(channelId) ?? new ValueNotifier<readonly StagedImage[]>([]);
    this.#images.set(channelId, images);
    return images;
  }

  stage(images: ValueNotifier<readonly StagedImage[]>, image: PickedMediaFile): void {
    images.value = [...images.value, { id: ++this.#staged, image }];
  }

  clearOnLogout(): void {
    this.#images.clear();
    this.quotes.clear();
  }
}

export const draftExtras: Provider<DraftExtras> = provider('draftExtras', (ref) => {
  const extras = new DraftExtras();
  StartProviders.onSignOut(ref, () => extras.clearOnLogout());
  return extras;
});
