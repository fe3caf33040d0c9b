import {
  flag,
  integer,
  listOf,
  nested,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
  text,
  textList,
} from '../../core/record';
import { nowMs } from '../../core/time_stamp_util';
import type { FileStore } from '../../platform/file_store';
import type { KeyValueStorage } from '../../platform/key_value_storage';
import { Message } from '../../protocol/message';
import type { KeptTexts } from '../kept_texts';
import * as LocalMediaUrl from './local_media_url';
import type { MessageRepository } from './message_repository';
import { clientMsgIdOf, type UnsentMessage } from './unsent_messages';

interface KeptMessagesSetup {
  readonly texts: KeptTexts;
  /** Where the texts are. */
  readonly storage: Pick<KeyValueStorage, 'readAll'>;
  readonly files: FileStore;
  readonly memberId: () => string | undefined;
  readonly messages: MessageRepository;
}

/** A message as it is stored, without its file. */
const KeptMessage = record({
  clientMsgId: text(),
  replyToId: optionalText(),
  scope: optionalText(),
  echo: nested(Message),
  /** Of that message only its place counts. */
  after: optional(Message),
  others: textList(),
  sentAt: optionalInteger(),
  /** It was given up; otherwise a frame may have left that the page had no time to note. */
  isFailed: flag(),
  /** The server does not take its file. */
  isRefused: flag(),
});
type KeptMessage = RecordOf<typeof KeptMessage>;

const root = 'unsent_files';
const oldManifest = '.json';
/** Milliseconds after which a message that has not arrived is given up; before, it may still be on its way. */
const longestFlight = 10_000;
/** Milliseconds for which a file without a message may belong to one that is being stored. */
const sweepAge = 600_000;

/** Earlier versions stored the words alone. */
const KeptWords = record({
  channelId: text(),
  text: text(),
  mentions: listOf(record({ id: text() })),
  replyToId: optionalText(),
  scope: optionalText(),
  ts: integer(),
});

/**
 * Has all that the member sent outlive the page until the server confirms it. The next page shows it in its place: as
 * failed, to be sent again, unless history knows it. A message belongs to the tab that sends it.
 */
export class KeptMessages {
  readonly #setup: KeptMessagesSetup;
  /** By local id: what is being done to the files that are here. */
  readonly #files = new Map<string, Promise<unknown>>();

  constructor(setup: KeptMessagesSetup) {
    this.#setup = setup;
    setup.messages.unsentChanges.listen((message) => this.#keep(message));
  }

  /** Resolves once the messages that earlier pages left are in their chats. */
  async restore(): Promise<void> {
    const { texts, memberId, messages } = this.#setup;
    const member = memberId();
    try {
      const left = new Map<string, unknown>();
      for (const [localId, json] of await texts.load()) left.set(localId, JSON.parse(json));
      const manifests = await this.#readManifests();
      for (const [localId, json] of manifests) left.set(localId, json);
      for (const [localId, json] of left) {
        const kept = keptMessageOf(localId, json, member);
        if (member !== memberId()) return;
        if (kept.echo.senderId === member) await this.#bringBack(kept).catch(warn);
      }
      void this.#settle([...left.keys()].flatMap((localId) => messages.unsentOf(localId) ?? []));
      for (const localId of manifests.keys()) await this.#deleteFile(localId + oldManifest);
      await this.#sweepFiles();
    } catch (error) {
      warn(error);
    }
  }

  /** Resolves once it is known whether the device has all files that these messages still need. */
  async hasFiles(localIds: readonly string[]): Promise<boolean> {
    await Promise.all(localIds.map((localId) => this.#files.get(localId)));
    const { messages } = this.#setup;
    return localIds.every((id) => this.#files.has(id) || !messages.unsentOf(id)?.staged);
  }

  async clearOnLogout(): Promise<void> {
    const { texts, files } = this.#setup;
    await Promise.all([texts.clearOnLogout(), ...this.#files.values()]);
    this.#files.clear();
    await files.delete(root);
  }

  #keep(message: UnsentMessage): void {
    const { texts, messages } = this.#setup;
    const { echo, staged, isKept } = message;
    if (isKept) return;
    const isThere = messages.unsentOf(echo.id) !== undefined;
    texts.put(echo.id, isThere ? JSON.stringify(recordOf(message)) : '');
    const storing = this.#files.get(echo.id);
    if (isThere && staged && !storing) {
      const stored = this.#write(echo.id, staged.file).catch((error) => {
        warn(error);
        this.#files.delete(echo.id);
      });
      this.#files.set(echo.id, stored);
    } else if (storing && !(isThere && staged)) {
      this.#files.delete(echo.id);
      void storing.then(() => this.#deleteFile(echo.id)).catch(warn);
    }
  }

  async #bringBack({ isFailed, isRefused, ...kept }: KeptMessage): Promise<void> {
    const { files, messages, texts } = this.#setup;
    let { echo } = kept;
    const { id, media, text } = echo;
    let staged: UnsentMessage['staged'];
    if (media && LocalMediaUrl.unwrap(media.url) !== undefined) {
      const file = isRefused ? undefined : await files.read(pathOf(id));
      // It is empty until it was stored as a whole.
      if (file && file.size === media.size) {
        staged = { file: file.slice(0, file.size, media.mime), capWarm: true };
        this.#files.set(id, Promise.resolve());
      } else {
        await this.#deleteFile(id);
        // The words that came with it are still there.
        echo = { ...echo, msgType: 'text', media: undefined };
        if (!text) return texts.put(id, '');
      }
    }
    messages.own.bringBack({
      ...kept,
      echo,
      staged,
      sentAt: isFailed ? undefined : (kept.sentAt ?? echo.ts),
      state: isFailed || staged ? 'failed' : 'sending',
      isLeft: true,
    });
  }

  /** No answer comes for what an earlier page sent: what history does not know has failed. */
  async #settle(left: readonly UnsentMessage[]): Promise<void> {
    const { messages } = this.#setup;
    const { history, own } = messages;
    for (const { echo, scope, sentAt = 0 } of left) {
      const { id, channelId } = echo;
      const onItsWay = sentAt + longestFlight - nowMs();
      const isOpen = () => {
        const message = messages.unsentOf(id);
        return message?.isLeft && message.state === 'sending';
      };
      if (isOpen() && onItsWay > 0) {
        await new Promise((resolve) => setTimeout(resolve, Math.min(onItsWay, longestFlight)));
      }
      if (isOpen() && !history.isHistoryLoaded(channelId, scope)) {
        await history.refetchHistory(channelId).catch(() => false);
      }
      if (isOpen()) own.markSendFailed(id);
    }
  }

  /** Earlier versions stored a message with a file beside that. */
  async #readManifests(): Promise<ReadonlyMap<string, unknown>> {
    const { files } = this.#setup;
    const manifests = new Map<string, unknown>();
    for (const name of await files.list(root)) {
      if (!name.endsWith(oldManifest)) continue;
      const json = await (await files.read(pathOf(name)))?.text();
      if (json) manifests.set(name.replace(oldManifest, ''), JSON.parse(json));
    }
    return manifests;
  }

  /** Deletes files whose messages are gone: a page may end before it has done so. */
  async #sweepFiles(): Promise<void> {
    const { files, storage } = this.#setup;
    const keys = [...(await storage.readAll()).keys()].join();
    for (const name of await files.list(root)) {
      const file = keys.includes(name) ? undefined : await files.read(pathOf(name));
      // Another tab may be about to store its message.
      if (file && file.lastModified < nowMs() - sweepAge) await this.#deleteFile(name);
    }
  }

  async #write(localId: string, file: Blob): Promise<void> {
    const writer = await this.#setup.files.create(pathOf(localId));
    await writer.write(file);
    await writer.close();
  }

  #deleteFile(name: string): Promise<void> {
    return this.#setup.files.delete(pathOf(name));
  }
}

function recordOf(message: UnsentMessage): KeptMessage {
  const {
    clientMsgId,
    replyToId,
    session,
    scope = session?.scope,
    echo,
    after,
    others = [],
    sentAt,
    state,
    staged,
  } = message;
  return KeptMessage.of({
    clientMsgId,
    replyToId,
    scope,
    echo,
    others,
    sentAt,
    after: after && Message.of({ id: after.id, ts: after.ts, orderSeq: after.orderSeq }),
    isFailed: state === 'failed' && sentAt === undefined,
    isRefused: staged?.isRefused === true,
  });
}

function keptMessageOf(localId: string, json: unknown, senderId = ''): KeptMessage {
  const kept = KeptMessage.fromJson(json);
  if (kept.echo.id) return kept;
  const { mentions, replyToId, scope, ...words } = KeptWords.fromJson(json);
  const ids = mentions.map(({ id }) => id);
  return KeptMessage.of({
    clientMsgId: clientMsgIdOf(localId),
    replyToId,
    scope,
    echo: Message.of({ ...words, id: localId, senderId, mentions: ids.length ? ids : undefined }),
  });
}

function pathOf(name: string): string {
  return `${root}/${name}`;
}

function warn(error: unknown): void {
  console.warn('[unsent]', error);
}
