import { type Provider, provider } from '../../../core/providers';
import type { FileLoan } from '../../../platform/file_urls';
import { BrowserAudioPlayer, type ChatAudioPlayer } from './chat_audio_player';

/**
 * How long sounds are, in milliseconds, by their keys in the attachment cache. What is known stays known: nothing
 * is measured again when a conversation is opened anew.
 */
export class ChatAudioDurations {
  readonly #createPlayer: () => Pick<ChatAudioPlayer, 'load' | 'dispose'>;
  readonly #known = new Map<string, number>();
  /** Ends with the last of those that wait: a long conversation must not open many players at once. */
  #measuring: Promise<unknown> = Promise.resolve();

  constructor(createPlayer: () => Pick<ChatAudioPlayer, 'load' | 'dispose'>) {
    this.#createPlayer = createPlayer;
  }

  of(key: string): number | undefined {
    return this.#known.get(key);
  }

  note(key: string, duration: number): void {
    this.#known.set(key, duration);
  }

  /** Opens the file, after those that were asked for before, unless its length is known by then. */
  measure(key: string, borrow: () => FileLoan | undefined): Promise<number | undefined> {
    const measured = this.#measuring.then(async () => {
      if (!this.#known.has(key)) await this.#open(key, borrow());
      return this.#known.get(key);
    });
    this.#measuring = measured;
    return measured;
  }

  async #open(key: string, file: FileLoan | undefined): Promise<void> {
    const player = this.#createPlayer();
    try {
      const address = await file?.url;
      const duration = address && (await player.load(address));
      if (duration) this.note(key, duration);
    } catch {
      // No sound after all. Playing it will show.
    } finally {
      player.dispose();
      file?.release();
    }
  }
}

/** Those of the app. */
export const chatAudioDurations: Provider<ChatAudioDurations> = provider(
  'chatAudioDurations',
  () => new ChatAudioDurations(() => new BrowserAudioPlayer()),
);
