import { Emitter } from '../../../core/notifier';
import type { ChatAudioFocus, ChatAudioFocusable } from './chat_audio_focus';

export interface VideoSource {
  readonly url: string;
  /** Called once the player needs the address no more. */
  release?(): void;
}

const telling = [
  'play',
  'pause',
  'ended',
  'error',
  'seeked',
  'timeupdate',
  'durationchange',
  'resize',
] as const;

/** Plays one video. There is a single picture of it, in whichever view asked for it last. */
export class ChatVideoPlayer implements ChatAudioFocusable {
  /** Tells of every change of what is read here. */
  readonly changes = new Emitter();
  readonly #video = document.createElement('video');
  readonly #places: HTMLElement[] = [];
  readonly #focus: ChatAudioFocus;
  #source: VideoSource | undefined;

  constructor(focus: ChatAudioFocus) {
    this.#focus = focus;
    this.#video.playsInline = true;
    this.#video.disablePictureInPicture = true;
    this.#video.style.cssText = 'display: block; width: 100%; height: 100%';
    for (const event of telling) {
      this.#video.addEventListener(event, () => this.changes.emit());
    }
  }

  /** Resolves when the video is open; fails when it cannot be, or when the player is disposed before. */
  async initialize(source: VideoSource): Promise<void> {
    const video = this.#video;
    this.#source = source;
    video.src = source.url;
    await new Promise((resolve, reject) => {
      video.addEventListener('loadedmetadata', resolve, { once: true });
      video.addEventListener('error', () => reject(video.error), { once: true });
      video.addEventListener('emptied', reject, { once: true });
    });
  }

  get isPlaying(): boolean {
    const { paused, ended, error } = this.#video;
    return !paused && !ended && !error;
  }

  /** In milliseconds. */
  get position(): number {
    return this.#video.currentTime * 1000;
  }

  /** In milliseconds; 0 while it is not known. */
  get duration(): number {
    const { duration } = this.#video;
    return Number.isFinite(duration) ? duration * 1000 : 0;
  }

  /** The width for a height of 1. */
  get aspectRatio(): number {
    const { videoWidth, videoHeight } = this.#video;
    return videoWidth > 0 && videoHeight > 0 ? videoWidth / videoHeight : 16 / 9;
  }

  /** From the start again when the video has ended. */
  async play(): Promise<void> {
    this.#focus.claim(this);
    await this.#video.play();
  }

  pause(): void {
    this.#video.pause();
  }

  pauseFromOther(): void {
    this.pause();
  }

  seekTo(position: number): void {
    this.#video.currentTime = position / 1000;
  }

  /** Fills the place with the picture, until the returned function gives it back to the view that had it. */
  showIn(place: HTMLElement): () => void {
    this.#places.push(place);
    place.append(this.#video);
    return () => {
      this.#places.splice(this.#places.indexOf(place), 1);
      const last = this.#places.at(-1);
      // Moved within one task, it plays on.
      if (!last) this.#video.remove();
      else if (this.#video.parentElement !== last) last.append(this.#video);
    };
  }

  dispose(): void {
    this.#focus.release(this);
    this.changes.dispose();
    this.#video.removeAttribute('src');
    this.#video.load();
    this.#video.remove();
    this.#source?.release?.();
    this.#source = undefined;
  }
}
