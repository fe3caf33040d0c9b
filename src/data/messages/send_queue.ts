import { apiMessage } from '../../core/fail_text';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { nowMs } from '../../core/time_stamp_util';
import { clientMsgSendEnvelope } from '../../protocol/client_frames';
import { Message, MessageMedia, MessageReplyTo } from '../../protocol/message';
import { requestId } from '../../protocol/request_id';
import type { SendFrame } from '../link/kelvo_ws_client';
import * as LocalMediaUrl from './local_media_url';
import type { MessageRepository } from './message_repository';
import { replySnapshotOf } from './reply_snapshot';
import { type ComingSession, localIdOf, type UnsentMessage } from './unsent_messages';

/** How long the server may take to confirm a message. */
const answerTimeout = 10_000;
/** How long words wait for a file that stands above them. */
const filePatience = 6_000;
/** The largest upload that goes into the attachment cache with `capWarm`. */
const warmLimit = 20 * 1024 * 1024;

interface UploadedFile {
  readonly url: string;
  readonly name: string;
  readonly size?: number;
  readonly mime?: string;
  readonly w?: number;
  readonly h?: number;
}

interface SendQueueSetup {
  /** The signed-in member. */
  memberId: () => string | undefined;
  memberName: () => string;
  messages: MessageRepository;
  /** The server puts a message into the session that it knows of. */
  sessions: {
    /** Another one that is on its way. */
    chosenSession(channelId: string): ComingSession | undefined;
    /** While it is not known what the chat shows: has it show this one. */
    chooseAgain(channelId: string, scope: string): ComingSession | undefined;
  };
  sendFrame: SendFrame;
  /** The link took a frame and gives no answer. */
  suspectHalfOpen: () => void;
  upload: (file: { file: Blob; name: string }) => Promise<UploadedFile>;
  /** Puts an uploaded file into the attachment cache. */
  warm: (url: string, name: string) => void;
}

/** A file on its way. */
interface Upload {
  /** Resolves once its message is with the link or failed. */
  readonly ended: Promise<void>;
  /** It took too long: words no longer wait for it. */
  isPassed?: boolean;
}

interface OutgoingText {
  channelId: string;
  text: string;
  mentions?: readonly string[];
  replyToId?: string;
}

interface OutgoingMedia extends Omit<OutgoingText, 'text'> {
  file: Blob;
  name: string;
  msgType: 'image' | 'file';
  mime?: string;
  w?: number;
  h?: number;
  text?: string;
  /** The upload begins once this has ended, well or not. */
  startAfter?: Promise<unknown>;
  /** Keeps a large file out of the attachment cache. */
  capWarm?: boolean;
  /** The upload has ended, whatever came of it. */
  onUploadSettled?: () => void;
}

interface DecisionAnswer extends OutgoingText {
  decisionId: string;
  replyToId: string;
  /** The question and who asked it, for the quote. */
  ask?: string;
  askerName?: string;
  batchId?: string;
  batchTotal?: number;
  /** Of an earlier try of the same answer. */
  reuseClientMsgId?: string;
  onClientMsgId?: (clientMsgId: string) => void;
}

/** With a server id the answer was taken; otherwise the member can send it again. */
export interface DecisionSendOutcome {
  /** The link did not take the frame. */
  readonly offline: boolean;
  readonly serverId?: string;
  /** Why the server refused it. */
  readonly reason?: string;
  /** Resolves if the server took an answer after all that was given up for lack of one. */
  readonly lateServerId?: Promise<string>;
}

/**
 * Sends the member's messages. Each shows at once as an echo; the server's copy takes its place, a
 * refusal removes it, and one that found no way or no answer stays as failed, to be sent again.
 */
export class SendQueue {
  readonly #setup: SendQueueSetup;
  readonly #messages: MessageRepository;
  /** By local id. */
  readonly #timeouts = new Map<string, ReturnType<typeof setTimeout>>();
  /** By local id, in the order in which they began. */
  readonly #uploads = new Map<string, Upload>();
  /** By channel: the last words that wait for files. */
  readonly #lastWords = new Map<string, Promise<void>>();
  #lastLocalTs = 0;

  constructor(setup: SendQueueSetup) {
    this.#setup = setup;
    this.#messages = setup.messages;
  }

  /** The id of the echo; undefined when nobody is signed in. */
  send(outgoing: OutgoingText): string | undefined {
    const { channelId, replyToId } = outgoing;
    const clientMsgId = newClientMsgId();
    const echo = this.#echoOf(clientMsgId, outgoing);
    if (!echo) return undefined;
    const session = this.#setup.sessions.chosenSession(channelId);
    this.#messages.own.appendLocalMessage(echo, { clientMsgId, replyToId, session });
    this.#sendWords(echo);
    return echo.id;
  }

  /** Like `send`, for a message with a file, which is uploaded first. */
  sendMedia(outgoing: OutgoingMedia): string | undefined {
    const { file, name, msgType, w, h, text = '', replyToId, capWarm = false } = outgoing;
    const mime = outgoing.mime ?? (file.type || undefined);
    const clientMsgId = newClientMsgId();
    const url = LocalMediaUrl.wrap(localIdOf(clientMsgId));
    const media = MessageMedia.of({ url, name, size: file.size, mime, w, h });
    const echo = this.#echoOf(clientMsgId, { ...outgoing, text, msgType, media });
    if (!echo) return undefined;
    this.#messages.own.appendLocalMessage(echo, {
      clientMsgId,
      replyToId,
      session: this.#setup.sessions.chosenSession(outgoing.channelId),
      staged: { file: file.type === mime ? file : file.slice(0, file.size, mime), capWarm },
    });
    const upload = this.#uploadInTurn(echo, outgoing.startAfter);
    void upload.finally(outgoing.onUploadSettled);
    return echo.id;
  }

  /** Sends a failed message again, under the same client message id; false when its file would only be refused again. */
  retry(channelId: string, localId: string): boolean {
    const message = this.#messages.unsentOf(localId);
    if (message?.state !== 'failed' || message.echo.channelId !== channelId) return true;
    if (this.#tellRefusal(localId)) return false;
    const { scope } = message;
    const session =
      scope === undefined ? scope : this.#setup.sessions.chooseAgain(channelId, scope);
    this.#messages.own.markSending(localId, session);
    if (message.staged) void this.#uploadThenSend(localId);
    else if (message.echo.media) void this.#transmit(localId);
    else this.#sendWords(message.echo);
    return true;
  }

  async sendDecisionAnswer(answer: DecisionAnswer): Promise<DecisionSendOutcome> {
    const { replyToId, decisionId, batchId, batchTotal, reuseClientMsgId } = answer;
    const clientMsgId = reuseClientMsgId ?? newClientMsgId();
    const echo = this.#echoOf(clientMsgId, { ...answer, replyTo: this.#decisionQuoteOf(answer) });
    if (!echo) return { offline: false };
    answer.onClientMsgId?.(clientMsgId);
    const frame = frameOf({ clientMsgId, echo, replyToId }, { decisionId, batchId, batchTotal });
    if (!(await this.#setup.sendFrame(frame))) return { offline: true };
    this.#messages.own.appendLocalMessage(echo, { clientMsgId, replyToId, isKept: true });
    this.#awaitAnswer(echo.id);
    return new Promise((resolve) => {
      this.#messages.own.watchSettle(clientMsgId, ({ serverId, reason }) => {
        if (serverId !== undefined) return resolve({ offline: false, serverId });
        if (reason !== undefined) return resolve({ offline: false, reason });
        const lateServerId = new Promise<string>((arrived) => {
          this.#messages.own.watchSettle(clientMsgId, (late) => {
            if (late.serverId !== undefined) arrived(late.serverId);
          });
        });
        resolve({ offline: false, lateServerId });
      });
    });
  }

  clearOnLogout(): void {
    for (const timeout of this.#timeouts.values()) clearTimeout(timeout);
    this.#timeouts.clear();
    this.#uploads.clear();
    this.#lastWords.clear();
  }

  /** The copy that the chat shows until the server's comes; undefined when nobody is signed in. */
  #echoOf(
    clientMsgId: string,
    outgoing: OutgoingText & Partial<Pick<Message, 'msgType' | 'media' | 'replyTo'>>,
  ): Message | undefined {
    const senderId = this.#setup.memberId();
    if (!senderId) return undefined;
    const { channelId, text, mentions, msgType = 'text', media, replyToId } = outgoing;
    return Message.of({
      id: localIdOf(clientMsgId),
      channelId,
      senderId,
      senderName: this.#setup.memberName(),
      msgType,
      text,
      mentions: mentions?.length ? mentions : undefined,
      media,
      replyTo: outgoing.replyTo ?? this.#quoteOf(channelId, replyToId),
      ts: this.#nextLocalTs(channelId),
    });
  }

  /** Later than the last echo and than all that the chat shows, even when the clock is behind. */
  #nextLocalTs(channelId: string): number {
    this.#lastLocalTs = Math.max(nowMs(), this.#lastLocalTs + 1);
    const newest = this.#messages.messagesOf(channelId).at(-1)?.ts ?? 0;
    return Math.max(this.#lastLocalTs, newest + 1);
  }

  #quoteOf(channelId: string, replyToId: string | undefined): MessageReplyTo | undefined {
    const quoted = this.#messages.messagesOf(channelId).find(({ id }) => id === replyToId);
    return quoted && replySnapshotOf(quoted);
  }

  #decisionQuoteOf(answer: DecisionAnswer): MessageReplyTo | undefined {
    const { channelId, replyToId: id, ask, askerName: senderName = '' } = answer;
    const quote = this.#quoteOf(channelId, id);
    if (!ask?.trim()) return quote;
    return { ...(quote ?? MessageReplyTo.of({ id, senderName })), decisionAsk: ask };
  }

  /** Words may be about the files above them, and wait for those, but not for long. */
  #sendWords({ id, channelId }: Message): void {
    const before = this.#lastWords.get(channelId);
    if (!before && this.#filesAbove(id).every(([, { isPassed }]) => isPassed)) {
      this.#passFiles(id);
      void this.#transmit(id);
      return;
    }
    const turn = this.#sendAfterFiles(id, before).finally(() => {
      if (this.#lastWords.get(channelId) === turn) this.#lastWords.delete(channelId);
    });
    this.#lastWords.set(channelId, turn);
  }

  async #sendAfterFiles(localId: string, before: Promise<void> | undefined): Promise<void> {
    await before;
    const awaited = this.#filesAbove(localId).filter(([, { isPassed }]) => !isPassed);
    if (awaited.length > 0) {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const patience = new Promise((resolve) => {
        timer = setTimeout(resolve, filePatience);
      });
      await Promise.race([Promise.all(awaited.map(([, { ended }]) => ended)), patience]);
      clearTimeout(timer);
    }
    this.#passFiles(localId);
    // What follows is handed to the link after it, and does not wait until that stands.
    if (await this.#isWhereWritten(localId)) void this.#transmit(localId);
  }

  /** The words go out first: from now on the chat shows them in the order in which others will. */
  #passFiles(localId: string): void {
    const passed = this.#filesAbove(localId);
    for (const [, upload] of passed) upload.isPassed = true;
    const ids = passed.map(([id]) => id);
    if (ids.length > 0) this.#messages.own.letPass(localId, ids);
  }

  /** Those that are still on their way. */
  #filesAbove(localId: string): readonly [string, Upload][] {
    const words = this.#messages.unsentOf(localId)?.echo;
    return [...this.#uploads].filter(([id]) => {
      const file = this.#messages.unsentOf(id)?.echo;
      return file && words && file.channelId === words.channelId && file.ts < words.ts;
    });
  }

  /** After the chat's earlier files, which it also shows before this one all the while. */
  #uploadInTurn({ id, channelId }: Message, startAfter?: Promise<unknown>): Promise<void> {
    const earlier = [...this.#uploads].filter(
      ([other]) => this.#messages.unsentOf(other)?.echo.channelId === channelId,
    );
    const before = Promise.allSettled([startAfter, ...earlier.map(([, { ended }]) => ended)]);
    const upload = this.#uploadThenSend(id, before);
    this.#messages.own.chainLocalOrder([...earlier.map(([other]) => other), id]);
    return upload;
  }

  #uploadThenSend(localId: string, before?: Promise<unknown>): Promise<void> {
    const running = this.#uploads.get(localId);
    if (running) return running.ended;
    const upload = async () => {
      await before;
      await this.#upload(localId);
    };
    const ended = upload().finally(() => this.#uploads.delete(localId));
    this.#uploads.set(localId, { ended });
    return ended;
  }

  async #upload(localId: string): Promise<void> {
    const message = this.#messages.unsentOf(localId);
    const media = message?.echo.media;
    if (!message?.staged || !media) return;
    const { file, capWarm } = message.staged;
    const uploading = this.#setup.upload({ file, name: media.name ?? '' });
    const uploaded = await uploading.catch((error: unknown) => {
      const isRefused = error instanceof KelvoApiError && error.isFinal;
      if (isRefused) this.#messages.own.noteFileRefused(localId, fileRefusalOf(error));
    });
    if (!uploaded) {
      this.#messages.own.markSendFailed(localId);
      this.#tellRefusal(localId);
      return;
    }
    const { url, name, size = file.size, mime = media.mime } = uploaded;
    // The server may measure a photo as it is stored, on its side, and not as it is shown.
    const isTurned = uploaded.w === media.h && uploaded.h === media.w;
    const { w = media.w, h = media.h } = isTurned ? media : uploaded;
    this.#messages.own.updateLocalMedia(localId, { ...media, url, name, size, mime, w, h });
    if (!(await this.#isWhereWritten(localId))) return;
    void this.#transmit(localId).then((sent) => {
      if (sent && !(capWarm && size > warmLimit)) this.#setup.warm(url, name);
    });
  }

  /** False when its file was not refused. */
  #tellRefusal(localId: string): boolean {
    const refused = this.#messages.unsentOf(localId);
    if (!refused?.staged?.refusal) return false;
    const { channelId } = refused.echo;
    const reason = refused.staged.refusal;
    const rejection = { channelId, code: '', reason, refused, stays: true, watched: false };
    this.#messages.rejections.emit(rejection);
    return true;
  }

  /** Where another session is on show by now, it stays in its own, to be sent again there. */
  async #isWhereWritten(localId: string): Promise<boolean> {
    const { channelId } = this.#messages.unsentOf(localId)?.echo ?? {};
    // It was dropped meanwhile, or the member signed out.
    if (channelId === undefined) return false;
    await this.#setup.sessions.chosenSession(channelId)?.shown;
    if (this.#messages.own.isInShownSession(localId)) return true;
    this.#messages.own.markSendFailed(localId);
    return false;
  }

  /** Sends what the echo says; it is marked as failed when that does not go out. */
  async #transmit(localId: string): Promise<boolean> {
    const { session, echo } = this.#messages.unsentOf(localId) ?? {};
    if (session) await session.shown;
    else if (echo && this.#setup.sessions.chosenSession(echo.channelId))
      await this.#isWhereWritten(localId);
    const message = this.#messages.unsentOf(localId);
    if (message?.state !== 'sending') return false;
    this.#messages.own.noteHandedOver(localId);
    const goingOut = this.#setup.sendFrame(frameOf(message));
    // What is known at once also shows at once.
    const sent = typeof goingOut === 'boolean' ? goingOut : await goingOut;
    if (sent) this.#awaitAnswer(localId);
    else this.#messages.own.markSendFailed(localId);
    return sent;
  }

  #awaitAnswer(localId: string): void {
    this.#messages.own.noteWentOut(localId);
    clearTimeout(this.#timeouts.get(localId));
    const timeout = setTimeout(() => {
      this.#timeouts.delete(localId);
      if (!this.#messages.unsentOf(localId)) return;
      this.#messages.own.markSendFailed(localId);
      this.#setup.suspectHalfOpen();
    }, answerTimeout);
    this.#timeouts.set(localId, timeout);
  }
}

/** What is wrong with the file itself, in the server's words if it has some. */
function fileRefusalOf(error: KelvoApiError): string | undefined {
  switch (error.status) {
    case 413:
      return apiMessage(error) ?? '文件太大，没有发出';
    case 415:
      return apiMessage(error) ?? '不支持这种文件，没有发出';
    default:
      return undefined;
  }
}

function newClientMsgId(): string {
  return requestId('c-', nowMs(), Math.random);
}

function frameOf(
  { clientMsgId, echo, replyToId }: Pick<UnsentMessage, 'clientMsgId' | 'echo' | 'replyToId'>,
  decision?: { decisionId: string; batchId?: string; batchTotal?: number },
) {
  const { channelId, text, mentions, msgType, media } = echo;
  return clientMsgSendEnvelope({
    ts: nowMs(),
    channelId,
    text,
    mentions,
    clientMsgId,
    msgType: msgType === 'text' ? undefined : msgType,
    media,
    replyToId,
    ...decision,
  });
}
