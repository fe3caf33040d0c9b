import { type Provider, provider } from '../../../core/providers';

/** Something that sounds, and falls silent when another one begins. */
export interface ChatAudioFocusable {
  /** Another one takes the focus: pauses at once. */
  pauseFromOther(): void;
}

/** Lets only one thing of the whole app sound at a time. */
export class ChatAudioFocus {
  #holder?: ChatAudioFocusable;

  /** Call it when the member asks for the sound. Who holds the focus keeps it through pauses, until another one claims it. */
  claim(focusable: ChatAudioFocusable): void {
    const before = this.#holder;
    this.#holder = focusable;
    if (before !== focusable) before?.pauseFromOther();
  }

  isHeldBy(focusable: ChatAudioFocusable): boolean {
    return this.#holder === focusable;
  }

  /** Call it when the view goes; does nothing when another one has the focus by now. */
  release(focusable: ChatAudioFocusable): void {
    if (this.#holder === focusable) this.#holder = undefined;
  }
}

/** The one of the app. */
export const chatAudioFocus: Provider<ChatAudioFocus> = provider(
  'chatAudioFocus',
  () => new ChatAudioFocus(),
);
