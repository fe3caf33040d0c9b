import {
  flag,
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
import type { KeyValueStorage } from '../../platform/key_value_storage';
import { Message } from '../../protocol/message';
import type { KeptTexts } from '../kept_texts';
import * as LocalMediaUrl from './local_media_url';
import type { MessageRepository } from './message_repository';
import type { UnsentFiles } from './unsent_files';
import type { UnsentMessage } from './unsent_messages';

interface KeptMessagesSetup {
  readonly texts: KeptTexts;
  /** Where the texts are. */
  readonly storage: Pick<KeyValueStorage, 'readAll'>;
  readonly files: UnsentFiles;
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
  /** The name of its file in the draft that it comes from. */
  fileBefore: optionalText(),
});
type KeptMessage = RecordOf<typeof KeptMessage>;

/** Milliseconds after which a message that has not arrived is given up; before, it may still be on its way. */
const longestFlight = 10_000;

/**
 * Has all that the member sent outlive the page until the server confirms it. The next page shows it in its place: as
 * failed, to be sent again, unless history knows it. A message belongs to the tab that sends it.
 */
export class KeptMessages {
  readonly #setup: KeptMessagesSetup;

  constructor(setup: KeptMessagesSetup) {
    this.#setup = setup;
    setup.messages.unsentChanges.listen((message) => this.#keep(message));
  }

  /** Resolves once the messages that earlier pages left are in their chats. */
  async restore(): Promise<void> {
    const { texts, memberId, messages, files, storage } = this.#setup;
    const member = memberId();
    try {
      const left = await texts.load();
      for (const json of left.values()) {
        const kept = KeptMessage.fromJson(JSON.parse(json));
        if (member !== memberId()) return;
        if (kept.echo.senderId === member) await this.#bringBack(kept).catch(warn);
      }
      void this.#settle([...left.keys()].flatMap((localId) => messages.unsentOf(localId) ?? []));
      await files.sweep([...(await storage.readAll())].join());
    } catch (error) {
      warn(error);
    }
  }

  /** Resolves once it is known whether the device has all files that these messages still need. */
  async hasFiles(localIds: readonly string[]): Promise<boolean> {
    const { files, messages } = this.#setup;
    const are = await Promise.all(localIds.map((localId) => files.has(localId)));
    return localIds.every((id, index) => are[index] || !messages.unsentOf(id)?.staged);
  }

  async clearOnLogout(): Promise<void> {
    const { texts, files } = this.#setup;
    await Promise.all([texts.clearOnLogout(), files.clearOnLogout()]);
  }

  #keep(message: UnsentMessage): void {
    const { texts, messages, files } = this.#setup;
    const { echo, staged, isKept } = message;
    if (isKept) return;
    const isThere = messages.unsentOf(echo.id) !== undefined;
    if (isThere && staged) files.keep(echo.id, staged.file);
    else files.drop(echo.id);
    const fileBefore = staged && files.nameBefore(staged.file);
    const kept = { ...recordOf(message), fileBefore };
    texts.put(echo.id, isThere ? JSON.stringify(kept) : '');
  }

  async #bringBack({ isFailed, isRefused, fileBefore, ...kept }: KeptMessage): Promise<void> {
    const { files, messages, texts } = this.#setup;
    let { echo } = kept;
    const { id, media, text } = echo;
    let staged: UnsentMessage['staged'];
    if (media && LocalMediaUrl.unwrap(media.url) !== undefined) {
      const file = await files.read(id, media.size, fileBefore);
      if (file && !isRefused) {
        staged = { file: file.slice(0, file.size, media.mime), capWarm: true };
      } else {
        files.drop(id);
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

function warn(error: unknown): void {
  console.warn('[unsent]', error);
}
