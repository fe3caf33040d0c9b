import type { Unsubscribe } from '../../core/notifier';
import type { ImageSize } from '../../platform/image_size';
import type { KeptMessages } from '../messages/kept_messages';
import type { MessageRepository } from '../messages/message_repository';
import type { SendQueue } from '../messages/send_queue';
import type { ShareBatch } from './share_batch';
import type { ShareFolders } from './share_folders';
import type { ShareInbox } from './share_inbox';
import { entriesOf, type MediaShareEntry } from './share_item_rule';

interface ShareSenderSetup {
  queue: Pick<SendQueue, 'send' | 'sendMedia'>;
  messages: Pick<MessageRepository, 'changes' | 'unsentOf' | 'history'>;
  /** Has the messages outlive the page, as all others. */
  kept: Pick<KeptMessages, 'hasFiles'>;
  inbox: Pick<ShareInbox, 'detach' | 'release' | 'reattach'>;
  folders: Pick<ShareFolders, 'markSent' | 'markKept' | 'markWaiting' | 'sweepSent'>;
  imageSizeOf: (picture: Blob) => Promise<ImageSize | undefined>;
}

/** So many pictures are looked at together. */
const probesAtOnce = 4;

/** Makes messages of a shared batch. Its files stay on the device until no message needs them any more. */
export class ShareSender {
  readonly #setup: ShareSenderSetup;
  /** Batches whose messages still need their files, each with what ends the watch over it. */
  readonly #uploading = new Map<ShareBatch, Unsubscribe>();

  constructor(setup: ShareSenderSetup) {
    this.#setup = setup;
  }

  /** Resolves once everything is queued. */
  async send(batch: ShareBatch, channelId: string): Promise<void> {
    const { inbox, queue, messages } = this.#setup;
    inbox.detach(batch);
    const entries = entriesOf(batch).filter(({ block }) => !block);
    const media = entries.filter((entry): entry is MediaShareEntry => entry.file !== undefined);
    const texts = entries.flatMap(({ text }) => text || []);
    messages.history.exitWindow(channelId);
    if (media.length > 0) {
      await this.#sendMedia(batch, { channelId, media, caption: texts.join('\n') });
      return;
    }
    for (const text of texts) queue.send({ channelId, text });
    await inbox.release(batch);
  }

  /** Clears up after an earlier run of the app; true when that had not sent everything. */
  sweepOutbox(): Promise<boolean> {
    return this.#setup.folders.sweepSent();
  }

  /** The messages are gone: nobody sends the rest any more, nor is the next member to hear of it. */
  clearOnLogout(): void {
    for (const batch of this.#uploading.keys()) this.#finish(batch);
  }

  dispose(): void {
    for (const end of this.#uploading.values()) end();
  }

  async #sendMedia(
    batch: ShareBatch,
    outgoing: { channelId: string; media: readonly MediaShareEntry[]; caption: string },
  ): Promise<void> {
    const { inbox, folders, kept } = this.#setup;
    // Where that fails, an interrupted upload would only be offered again.
    await folders.markSent(batch.dir).catch(() => {});
    const { ids, refused } = await this.#queueMedia(outgoing);
    if (!refused) {
      this.#deleteOnceUploaded(batch, outgoing.channelId, ids);
      const areKept = kept.hasFiles(ids);
      void areKept.then((are) => (are ? folders.markKept(batch.dir) : undefined)).catch(() => {});
      return;
    }
    if (ids.length > 0) return inbox.release(batch);
    await folders.markWaiting(batch.dir).catch(() => {});
    await inbox.reattach(batch);
  }

  /** Refused when the member has signed out meanwhile. The first message carries the caption. */
  async #queueMedia({
    channelId,
    media,
    caption,
  }: {
    channelId: string;
    media: readonly MediaShareEntry[];
    caption: string;
  }): Promise<{ ids: readonly string[]; refused: boolean }> {
    const { queue, imageSizeOf } = this.#setup;
    const ids: string[] = [];
    let open = () => {};
    // All messages show before the first upload takes the line.
    const startAfter = new Promise<void>((resolve) => {
      open = resolve;
    });
    try {
      for (let first = 0; first < media.length; first += probesAtOnce) {
        const group = media.slice(first, first + probesAtOnce);
        const sizes = await Promise.all(
          group.map(({ kind, file }) => (kind === 'image' ? imageSizeOf(file) : undefined)),
        );
        for (const [i, { kind, file, name, mime }] of group.entries()) {
          const id = queue.sendMedia({
            channelId,
            file,
            name,
            mime,
            msgType: kind === 'image' ? 'image' : 'file',
            ...sizes[i],
            text: ids.length === 0 ? caption : '',
            startAfter,
            capWarm: true,
          });
          if (id === undefined) return { ids, refused: true };
          ids.push(id);
        }
      }
    } finally {
      open();
    }
    return { ids, refused: false };
  }

  /** A message whose upload failed keeps its file until it is sent again or deleted. */
  #deleteOnceUploaded(batch: ShareBatch, channelId: string, ids: readonly string[]): void {
    const { messages } = this.#setup;
    const check = () => {
      if (!ids.some((id) => messages.unsentOf(id)?.staged)) this.#finish(batch);
    };
    const unlisten = messages.changes.listen((change) => {
      if (change.channelId === channelId) check();
    });
    this.#uploading.set(batch, unlisten);
    check();
  }

  #finish(batch: ShareBatch): void {
    this.#uploading.get(batch)?.();
    this.#uploading.delete(batch);
    void this.#setup.inbox.release(batch);
  }
}
