import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import {
  integer,
  listOf,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
  text,
} from '../../../core/record';
import { nowMs } from '../../../core/time_stamp_util';
import * as DataProviders from '../../../data/data_providers';
import { keepingTexts } from '../../../data/keeping_texts';
import type { KeptTexts } from '../../../data/kept_texts';
import type { PickedMediaFile } from '../../../data/media/media_capture_gateway';
import type { UnsentFiles } from '../../../data/messages/unsent_files';
import { Message } from '../../../protocol/message';

/** A picture that waits to be sent. */
export interface StagedImage {
  readonly id: string;
  readonly image: PickedMediaFile;
}

type StagedImages = ValueNotifier<readonly StagedImage[]>;

/** As it is stored; its file is beside it, under the id. */
const KeptImage = record({
  id: text(),
  name: text(),
  mime: optionalText(),
  w: optionalInteger(),
  h: optionalInteger(),
  size: integer(),
});
type KeptImage = RecordOf<typeof KeptImage>;

const KeptExtras = record({ quote: optional(Message), images: listOf(KeptImage) });

interface DraftExtrasSetup {
  readonly texts: KeptTexts;
  readonly files: Pick<UnsentFiles, 'keep' | 'drop' | 'read'>;
}

/** What goes with a draft beside its words, by chat. It waits there while the chat is closed, and outlives the page. */
export class DraftExtras {
  /** What earlier pages left is in its chats. */
  readonly loaded: Promise<void>;
  readonly #setup: DraftExtrasSetup;
  #quotes = new Map<string, Message | undefined>();
  #images = new Map<string, StagedImages>();
  #lastId = nowMs();

  constructor(setup: DraftExtrasSetup) {
    this.#setup = setup;
    this.loaded = this.#load().catch((error) => {
      console.warn('[draft] the stored pictures cannot be read', error);
    });
  }

  quoteOf(channelId: string): Message | undefined {
    return this.#quotes.get(channelId);
  }

  setQuote(channelId: string, quote: Message | undefined): void {
    this.#quotes.set(channelId, quote);
    this.#store(channelId);
  }

  /** The same for all pages of a chat: the one that let the member pick a picture may be gone when it comes. */
  imagesOf(channelId: string): StagedImages {
    const known = this.#images.get(channelId);
    if (known) return known;
    const images: StagedImages = new ValueNotifier<readonly StagedImage[]>([]);
    this.#images.set(channelId, images);
    images.listen((next, before) => {
      // A picture that comes after a sign-out is nobody's.
      if (this.#images.get(channelId) !== images) return;
      const { files } = this.#setup;
      for (const { id, image } of next) files.keep(id, image.file);
      for (const one of before) if (!next.includes(one)) files.drop(one.id);
      this.#store(channelId);
    });
    return images;
  }

  stage(images: StagedImages, image: PickedMediaFile): void {
    images.value = [...images.value, { id: `draft-${++this.#lastId}`, image }];
  }

  clearOnLogout(): Promise<void> {
    this.#quotes = new Map();
    this.#images = new Map();
    return this.#setup.texts.clearOnLogout();
  }

  #store(channelId: string): void {
    const quote = this.quoteOf(channelId);
    const images = this.imagesOf(channelId).value.map(({ id, image: { file, ...facts } }) => {
      return { ...facts, id, size: file.size };
    });
    const isEmpty = !quote && images.length === 0;
    this.#setup.texts.put(channelId, isEmpty ? '' : JSON.stringify({ quote, images }));
  }

  async #load(): Promise<void> {
    const { texts } = this.#setup;
    const [quotes, allImages] = [this.#quotes, this.#images];
    for (const [channelId, json] of await texts.load()) {
      const { quote, images } = KeptExtras.fromJson(JSON.parse(json));
      if (!quotes.has(channelId)) quotes.set(channelId, quote);
      const staged = (await Promise.all(images.map((image) => this.#read(image)))).flat();
      if (allImages !== this.#images) return;
      const shown = this.imagesOf(channelId);
      shown.value = [...staged, ...shown.value];
    }
  }

  async #read({ id, size, ...facts }: KeptImage): Promise<StagedImage[]> {
    const stored = await this.#setup.files.read(id, size);
    if (!stored) return [];
    // The stored one gets another name when the picture is sent, and can't be read any more.
    const file = new File([await stored.arrayBuffer()], facts.name, { type: facts.mime });
    return [{ id, image: { ...facts, file } }];
  }
}

export const draftExtras: Provider<DraftExtras> = provider('draftExtras', (ref) => {
  const files = ref.get(DataProviders.unsentFiles);
  return keepingTexts(ref, (texts) => new DraftExtras({ texts, files }), 'extras.');
});
