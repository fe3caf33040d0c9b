import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import type { AttachmentCache } from '../../../data/media/attachment_cache';
import { deriveCacheKey } from '../../../data/media/attachment_key';
import type { ChatAudioDurations } from './chat_audio_durations';
import type { ChatAudioFocus, ChatAudioFocusable } from './chat_audio_focus';
import type { ChatAudioPlayback, ChatAudioPlayer } from './chat_audio_player';

/** What a card plays: an attachment, by the address that its message carries. */
export interface ChatSound {
  readonly url: string;
  readonly fileName: string;
}

interface AudioCardSetup {
  readonly cache: Pick<
    AttachmentCache,
    'changesOf' | 'ensureQueried' | 'localPathOf' | 'lend' | 'download' | 'signedRemoteUrl'
  >;
  readonly durations: ChatAudioDurations;
  readonly focus: ChatAudioFocus;
  readonly createPlayer: () => ChatAudioPlayer;
  readonly sound: ChatSound;
  /** Of a message that is still on its way. */
  readonly file?: Blob;
}

/** Plays the sound of one message, a voice or music, from a tap on its card on. Times are in milliseconds. */
export class ChatAudioCard implements ChatAudioFocusable {
  readonly playing = new ValueNotifier(false);
  /** It will play as soon as it can. */
  readonly loading = new ValueNotifier(false);
  readonly position = new ValueNotifier(0);
  /** Undefined until the sound has been on the device, or has been played. */
  readonly duration: ValueNotifier<number | undefined>;
  readonly #setup: AudioCardSetup;
  #sound: ChatSound;
  #player?: ChatAudioPlayer;
  /** Gives back the file that the player has; undefined while it plays from the server. */
  #releaseFile?: () => void;
  #starting = false;
  #disposed = false;

  constructor(setup: AudioCardSetup) {
    this.#setup = setup;
    this.#sound = setup.sound;
    const key = this.#key;
    this.duration = new ValueNotifier(key === undefined ? undefined : setup.durations.of(key));
  }

  /** Looks for the sound on the device, until what is returned is called. What plays already plays on. */
  show(sound: ChatSound): Unsubscribe {
    const { cache } = this.#setup;
    this.#sound = sound;
    const unlisten = cache.changesOf(sound.url).listen(() => void this.#measure());
    cache.ensureQueried(sound.url);
    void this.#measure();
    return unlisten;
  }

  /**
   * Plays or pauses. Of several that take their time to open, the one that was tapped last plays. False when it was
   * to play and cannot; the next tap tries again.
   */
  async toggle(): Promise<boolean> {
    const { focus } = this.#setup;
    if (this.playing.value) {
      this.#player?.pause();
      return true;
    }
    focus.claim(this);
    this.loading.value = true;
    if (this.#starting) return true;
    this.#starting = true;
    try {
      const player = await this.#openPlayer();
      if (this.#isWanted) await player.play();
      return true;
    } catch (error) {
      console.debug('[audio] did not play', error);
      return !this.#isWanted;
    } finally {
      this.#starting = false;
      this.loading.value = false;
    }
  }

  pauseFromOther(): void {
    this.loading.value = false;
    this.#player?.pause();
  }

  dispose(): void {
    this.#disposed = true;
    this.#setup.focus.release(this);
    this.#player?.dispose();
    this.#releaseFile?.();
  }

  get #key(): string | undefined {
    return deriveCacheKey(this.#sound.url);
  }

  get #isWanted(): boolean {
    return !this.#disposed && this.#setup.focus.isHeldBy(this);
  }

  /** Gives the player with the file, or with what the server has where the device cannot keep it. */
  async #openPlayer(): Promise<ChatAudioPlayer> {
    const { cache, createPlayer, file } = this.#setup;
    const { url } = this.#sound;
    const player = this.#player ?? createPlayer();
    if (!this.#player) player.playback.listen((playback) => this.#onPlayback(playback));
    this.#player = player;

    const atStart = this.position.value === 0;
    const fileHasCome = !this.#releaseFile && cache.localPathOf(url) !== undefined;
    if (player.isLoaded && !(atStart && fileHasCome)) return player;

    this.#releaseFile?.();
    this.#releaseFile = undefined;
    if (!file) await this.#fetch();
    const address = await this.#borrowFile(file);
    if (this.#disposed) return player;
    this.#noteDuration(await player.load(address ?? cache.signedRemoteUrl(url)));
    return player;
  }

  /** Gets the file onto the device first: on a weak line, a player that reads along would take half of it. */
  async #fetch(): Promise<void> {
    const { cache } = this.#setup;
    const { url, fileName } = this.#sound;
    if (this.#key === undefined || cache.localPathOf(url) !== undefined) return;
    const fetched = await cache.download(url, fileName);
    const isServers = fetched.code !== 'disk' && fetched.code !== 'internal';
    if (!fetched.ok && isServers) throw new Error(fetched.message);
  }

  async #borrowFile(file: Blob | undefined): Promise<string | undefined> {
    if (file) {
      const address = URL.createObjectURL(file);
      this.#releaseFile = () => URL.revokeObjectURL(address);
      return address;
    }
    const loan = this.#setup.cache.lend(this.#sound.url);
    const address = await loan?.url;
    if (address !== undefined && !this.#disposed) this.#releaseFile = loan?.release;
    else loan?.release();
    return address;
  }

  /** Finds out how long the sound is, once it is on the device. */
  async #measure(): Promise<void> {
    const { cache, durations } = this.#setup;
    const { url } = this.#sound;
    const key = this.#key;
    if (key === undefined || this.duration.value !== undefined) return;
    if (cache.localPathOf(url) === undefined) return;
    this.#noteDuration(await durations.measure(key, () => cache.lend(url)));
  }

  #noteDuration(duration: number | undefined): void {
    if (duration === undefined) return;
    const key = this.#key;
    if (key !== undefined) this.#setup.durations.note(key, duration);
    this.duration.value = duration;
  }

  #onPlayback({ playing, position, completed }: ChatAudioPlayback): void {
    if (completed) {
      this.#player?.seekToStart();
      this.#player?.pause();
    }
    this.playing.value = playing && !completed;
    this.position.value = completed ? 0 : position;
  }
}
