import { nested, optionalText, record, text } from '../../core/record';
import type { FileStore } from '../../platform/file_store';
import type { TabClaims } from '../../platform/tab_claims';
import { Message, type MessageMedia } from '../../protocol/message';
import * as LocalMediaUrl from './local_media_url';
import type { MessageRepository } from './message_repository';
import type { UnsentMessage } from './unsent_messages';

interface KeptMediaSetup {
  readonly files: FileStore;
  readonly tabs: TabClaims;
  readonly memberId: () => string | undefined;
  readonly messages: MessageRepository;
}

const KeptMessage = record({
  clientMsgId: text(),
  replyToId: optionalText(),
  scope: optionalText(),
  echo: nested(Message),
});

const root = 'unsent_files';
const manifest = '.json';

interface KeptFile {
  /** As it was stored last; undefined when the next page is not to show the message. */
  readonly media?: MessageMedia;
  /** Resolves once it is. */
  readonly stored: Promise<void>;
}

/**
 * The member's pictures and files that the server has not confirmed: should the page go before, the next one shows their
 * messages as failed, to be sent again. Whoever does not do so has given them up, and they are gone with that page. A
 * message belongs to the tab that sends it.
 */
export class KeptMedia {
  readonly #setup: KeptMediaSetup;
  /** By local id. */
  readonly #kept = new Map<string, KeptFile>();

  constructor(setup: KeptMediaSetup) {
    this.#setup = setup;
    const { messages } = setup;
    messages.changes.listen(({ messageId }) => {
      if (messageId) this.#keep(messageId);
      for (const localId of this.#kept.keys()) {
        if (!messages.unsentOf(localId)) void this.#drop(localId);
      }
    });
  }

  /** Resolves once the messages that earlier pages left are in their chats. */
  async restore(): Promise<void> {
    try {
      const names = await this.#setup.files.list(root);
      const localIds = new Set(names.map((name) => name.replace(manifest, '')));
      await Promise.all([...localIds].map((localId) => this.#restore(localId)));
    } catch (error) {
      warn(error);
    }
  }

  async clearOnLogout(): Promise<void> {
    await Promise.all([...this.#kept.keys()].map((localId) => this.#drop(localId)));
    await this.#setup.files.delete(root).catch(warn);
  }

  #keep(localId: string): void {
    const message = this.#setup.messages.unsentOf(localId);
    const media = message?.staged?.isRefused ? undefined : message?.echo.media;
    const before = this.#kept.get(localId);
    if (!message || message.staged?.isKept || before?.media === media) return;
    const storing = media
      ? this.#store(message, before?.stored)
      : this.#giveUp(localId, before?.stored);
    this.#kept.set(localId, { media, stored: storing.catch(warn) });
  }

  /** The next page is not to show it. This one still reads its file, which the next one deletes. */
  async #giveUp(localId: string, stored?: Promise<void>): Promise<void> {
    await stored;
    await this.#setup.files.delete(pathOf(localId) + manifest);
  }

  async #store(message: UnsentMessage, before?: Promise<void>): Promise<void> {
    const { files, tabs } = this.#setup;
    const { clientMsgId, replyToId, scope, echo, staged } = message;
    const path = pathOf(echo.id);
    await before;
    if (!before) await tabs.claim(path);
    // The file is what is being read, where the message comes from an earlier page.
    if (staged && !before) await this.#write(path, staged.file);
    await this.#write(path + manifest, JSON.stringify({ clientMsgId, replyToId, scope, echo }));
    if (!staged) await files.delete(path);
  }

  async #restore(localId: string): Promise<void> {
    const { files, tabs, memberId, messages } = this.#setup;
    const path = pathOf(localId);
    if (!(await tabs.claim(path))) return;
    const file = await files.read(path);
    // It comes last: without it, or while it is empty, the message was not stored as a whole.
    const json = await (await files.read(path + manifest))?.text();
    const { echo, ...ids } = KeptMessage.fromJson(json ? JSON.parse(json) : undefined);
    const { senderId, media } = echo;
    this.#kept.set(localId, { media, stored: Promise.resolve() });
    const isUploaded = media !== undefined && !LocalMediaUrl.unwrap(media.url);
    if (!media || senderId !== memberId() || !(file || isUploaded)) return this.#drop(localId);
    const staged = file && { file: file.slice(0, file.size, media.mime), capWarm: true };
    messages.own.appendLocalMessage(echo, { ...ids, staged: isUploaded ? undefined : staged });
    // It may have arrived: then the chat's history has it.
    messages.own.noteWentOut(localId);
    messages.own.markSendFailed(localId);
    this.#kept.set(localId, { stored: this.#giveUp(localId).catch(warn) });
  }

  async #drop(localId: string): Promise<void> {
    const { files, tabs } = this.#setup;
    const kept = this.#kept.get(localId);
    this.#kept.delete(localId);
    await kept?.stored;
    const path = pathOf(localId);
    await Promise.all([files.delete(path + manifest), files.delete(path)]).catch(warn);
    tabs.release(path);
  }

  async #write(path: string, content: Blob | string): Promise<void> {
    const writer = await this.#setup.files.create(path);
    await writer.write(content);
    await writer.close();
  }
}

function pathOf(localId: string): string {
  return `${root}/${localId}`;
}

function warn(error: unknown): void {
  console.warn('[unsent]', error);
}
