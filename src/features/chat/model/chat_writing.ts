import type { PickedMediaFile } from '../../../data/media/media_capture_gateway';
import type { ChatViewSetup } from './chat_view_setup';

/** Larger pictures are sent as files. */
const largestImage = 52_428_800;

interface ChatWritingSetup
  extends Pick<ChatViewSetup, 'channelId' | 'messages' | 'channels' | 'sendQueue'> {
  readonly onDiscard: (localId: string) => void;
}

interface OutgoingWords {
  readonly text: string;
  readonly mentions?: readonly string[];
  readonly replyToId?: string;
}

/**
 * What the member writes in an open chat. It shows at once, and leaves the messages around one far back. A send gives
 * the local id of the message; undefined when nothing was sent.
 */
export class ChatWriting {
  readonly #setup: ChatWritingSetup;

  constructor(setup: ChatWritingSetup) {
    this.#setup = setup;
  }

  send({ text, mentions, replyToId }: OutgoingWords): string | undefined {
    const { channelId, messages, channels, sendQueue } = this.#setup;
    const words = text.trim();
    if (!words) return undefined;
    messages.history.exitWindow(channelId);
    const localId = sendQueue.send({ channelId, text: words, mentions, replyToId });
    if (localId) channels.setDraft(channelId, '');
    return localId;
  }

  sendImage(image: PickedMediaFile, caption?: OutgoingWords): string | undefined {
    const { channelId, messages, sendQueue } = this.#setup;
    messages.history.exitWindow(channelId);
    const msgType = image.file.size <= largestImage ? 'image' : 'file';
    return sendQueue.sendMedia({
      ...image,
      ...caption,
      channelId,
      msgType,
      capWarm: true,
    });
  }

  sendVoice(sound: File): string | undefined {
    const { channelId, messages, sendQueue } = this.#setup;
    messages.history.exitWindow(channelId);
    return sendQueue.sendMedia({
      channelId,
      file: sound,
      name: sound.name,
      msgType: 'file',
    });
  }

  /** Sends a failed message again; false when the server would only refuse its file again. */
  retry(messageId: string): boolean {
    return this.#setup.sendQueue.retry(this.#setup.channelId, messageId);
  }

  /** The member no longer wants to send it. */
  discard(messageId: string): void {
    const { messages, onDiscard } = this.#setup;
    // It may be on its way again.
    if (messages.sendStateOf(messageId) !== 'failed') return;
    messages.own.dropLocalMessage(messageId);
    onDiscard(messageId);
  }

  get initialDraft(): string {
    return this.#setup.channels.draftOf(this.#setup.channelId);
  }

  saveDraft(text: string): void {
    this.#setup.channels.setDraft(this.#setup.channelId, text.trim() ? text : '');
  }
}
