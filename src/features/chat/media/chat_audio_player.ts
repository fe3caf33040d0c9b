import { Emitter } from '../../../core/notifier';

/** How playing goes at one moment. */
export interface ChatAudioPlayback {
  readonly playing: boolean;
  /** In milliseconds. */
  readonly position: number;
  /** It has reached the end, and stays there. */
  readonly completed: boolean;
}

/** Plays one sound at a time. */
export interface ChatAudioPlayer {
  /** Tells several times a second how playing goes, and of every turn at once. */
  readonly playback: Emitter<ChatAudioPlayback>;
  /** False before a source is loaded, and once it has failed. */
  readonly isLoaded: boolean;
  /** Gives the length in milliseconds, where the sound tells it. Fails with a source that cannot be played. */
  load(address: string): Promise<number | undefined>;
  /** Ends when it sounds; fails when it does not come to that. */
  play(): Promise<void>;
  pause(): void;
  seekToStart(): void;
  dispose(): void;
}

/** Steps in which the position moves on; the browser's own are too far apart for a short voice message. */
const tick = 100;

/** The browser gives what plays the device's sound, and its keys for playing and pausing. */
export class BrowserAudioPlayer implements ChatAudioPlayer {
  readonly playback = new Emitter<ChatAudioPlayback>();
  readonly #audio = new Audio();
  #ticking?: ReturnType<typeof setInterval>;

  constructor() {
    for (const event of ['playing', 'pause', 'ended', 'seeked', 'error']) {
      this.#audio.addEventListener(event, this.#onTurn);
    }
  }

  get isLoaded(): boolean {
    return this.#audio.readyState > 0 && !this.#audio.error;
  }

  load(address: string): Promise<number | undefined> {
    const audio = this.#audio;
    return new Promise((resolve, reject) => {
      audio.onloadedmetadata = () => {
        const { duration } = audio;
        resolve(Number.isFinite(duration) ? duration * 1000 : undefined);
      };
      audio.onerror = () => reject(new Error(audio.error?.message ?? 'no sound'));
      audio.src = address;
    });
  }

  play(): Promise<void> {
    return this.#audio.play();
  }

  pause(): void {
    this.#audio.pause();
  }

  seekToStart(): void {
    this.#audio.currentTime = 0;
  }

  dispose(): void {
    clearInterval(this.#ticking);
    this.playback.dispose();
    this.#audio.pause();
    // Without an address it lets go of the connection and of the device's sound.
    this.#audio.removeAttribute('src');
    this.#audio.load();
  }

  readonly #onTurn = () => {
    clearInterval(this.#ticking);
    if (this.#isPlaying) this.#ticking = setInterval(this.#report, tick);
    this.#report();
  };

  readonly #report = () => {
    const { currentTime, ended } = this.#audio;
    const position = currentTime * 1000;
    this.playback.emit({ playing: this.#isPlaying, position, completed: ended });
  };

  get #isPlaying(): boolean {
    const { paused, ended, error } = this.#audio;
    return !paused && !ended && !error;
  }
}
