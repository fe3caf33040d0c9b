import { ChangeNotifier, type Listenable, type Unsubscribe } from '../../../core/notifier';

/** Times are in milliseconds. */
export interface ControlledPlayer {
  readonly changes: Listenable;
  readonly isPlaying: boolean;
  readonly position: number;
  /** 0 while it is not known. */
  readonly duration: number;
  play(): Promise<void>;
  pause(): void;
  seekTo(position: number): void;
}

/** Milliseconds after which the controls leave a playing video to itself. */
const restTime = 2500;

/** What lies over a playing video: whether it is in sight, and what the member does with it. */
export class VideoControls extends ChangeNotifier {
  readonly #player: ControlledPlayer;
  readonly #unlisten: Unsubscribe;
  #wanted = true;
  /** Where the finger is on the scrubber, from 0 to 1. */
  #scrub: number | undefined;
  #hiding: ReturnType<typeof setTimeout> | undefined;

  constructor(player: ControlledPlayer) {
    super();
    this.#player = player;
    this.#unlisten = player.changes.listen(() => this.notify());
    this.#hideSoon();
  }

  get isShown(): boolean {
    return this.#wanted || !this.isPlaying || this.isScrubbing;
  }

  get isPlaying(): boolean {
    return this.#player.isPlaying;
  }

  get isScrubbing(): boolean {
    return this.#scrub !== undefined;
  }

  get duration(): number {
    return this.#player.duration;
  }

  /** The time to show: while the member scrubs, that under the finger. */
  get position(): number {
    const { duration, position } = this.#player;
    return this.#scrub === undefined ? position : Math.round(duration * this.#scrub);
  }

  /** From 0 to 1. */
  get progress(): number {
    const { duration, position } = this.#player;
    if (this.#scrub !== undefined) return this.#scrub;
    return duration > 0 ? Math.min(1, position / duration) : 0;
  }

  show(): void {
    this.#want(true);
    this.#hideSoon();
  }

  /** After a tap on the picture. */
  toggle(): void {
    if (this.#wanted) this.#want(false);
    else this.show();
  }

  /** Until `show` is called again, nothing hides them. */
  hold(): void {
    clearTimeout(this.#hiding);
  }

  async togglePlayback(): Promise<void> {
    if (this.isPlaying) {
      this.hold();
      this.#player.pause();
      this.#want(true);
      return;
    }
    this.show();
    try {
      await this.#player.play();
    } catch (error) {
      // A pause that followed at once, or a video that broke off: the button shows how it stands.
      console.debug('video: did not play', error);
    }
  }

  scrubTo(progress: number): void {
    this.hold();
    this.#scrub = progress;
    this.notify();
  }

  endScrub(): void {
    if (!this.isScrubbing) return;
    const { position, duration } = this;
    this.#scrub = undefined;
    // Else a touch would take a video of unknown length back to its start.
    if (duration > 0) this.#player.seekTo(position);
    this.notify();
    this.#hideSoon();
  }

  cancelScrub(): void {
    if (!this.isScrubbing) return;
    this.#scrub = undefined;
    this.notify();
    this.#hideSoon();
  }

  override dispose(): void {
    super.dispose();
    this.hold();
    this.#unlisten();
  }

  #want(wanted: boolean): void {
    this.#wanted = wanted;
    this.notify();
  }

  #hideSoon(): void {
    this.hold();
    this.#hiding = setTimeout(() => {
      if (this.isPlaying && !this.isScrubbing) this.#want(false);
    }, restTime);
  }
}
