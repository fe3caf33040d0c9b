import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import type { MessageRejection } from '../../../data/messages/message_repository';
import type { PageTiming } from '../../../data/page_timing';
import type { ContactsRepository } from '../../../data/people/contacts_repository';
import type { Message } from '../../../protocol/message';
import type { OverlayHost } from '../../../widgets/overlays/overlay_context';
import type { ChatPageSeam, ChatProfileRequest } from '../chat_page_seam';
import type { ChatComposerHandle } from '../composer/chat_composer';
import type { DraftExtras } from '../composer/draft_extras';
import type { ChatHandover } from '../model/chat_handover';
import type { ChatViewController } from '../model/chat_view_controller';
import type { ChatToOpen } from '../open';
import { ListScroll } from './list_scroll';
import { MessageLocator } from './message_locator';

interface ConversationSetup {
  readonly chat: ChatViewController;
  readonly handover: ChatHandover;
  readonly extras: Pick<DraftExtras, 'quoteOf' | 'setQuote' | 'loaded'>;
  readonly overlays: OverlayHost;
  readonly timing: Pick<PageTiming, 'begin'>;
  readonly contacts: Pick<ContactsRepository, 'ensureLoaded'>;
  openProfile(profile: ChatProfileRequest): void;
}

/** How far above the composer toasts float. */
const toastGap = 12;

/** Wishes for a message that were granted. Should the page be made anew, it begins at the newest ones. */
const granted = new WeakSet<ChatToOpen>();

/** A conversation as long as its page is there, and what its rows, cards and sheets may ask of the page. */
export class OpenConversation implements ChatPageSeam {
  readonly chat: ChatViewController;
  readonly scroll: ListScroll;
  readonly locator: MessageLocator;
  readonly replyTarget: ValueNotifier<Message | undefined>;
  /** Set by the page, as its views come and go. */
  readonly composer = new ValueNotifier<ChatComposerHandle | null>(null);
  readonly composerRow: { current: HTMLDivElement | null } = { current: null };
  readonly openProfile: ChatPageSeam['openProfile'];
  readonly #setup: ConversationSetup;
  #opening?: Promise<void>;
  #stopWaiting?: Unsubscribe;
  #disposed = false;

  constructor(setup: ConversationSetup) {
    const { chat, handover, extras, openProfile } = setup;
    const { channelId } = chat;
    this.replyTarget = new ValueNotifier(extras.quoteOf(channelId));
    this.replyTarget.listen((message) => extras.setQuote(channelId, message));
    void extras.loaded.then(() => {
      if (!this.#disposed) this.replyTarget.value = extras.quoteOf(channelId);
    });
    this.#setup = setup;
    this.chat = chat;
    this.openProfile = openProfile;
    this.scroll = new ListScroll(chat, handover.placeOf(channelId));
    this.locator = new MessageLocator({
      chat,
      scroll: this.scroll,
      onFailure: () => this.hint('定位失败'),
    });
  }

  /** Its page is there, until the function is called. */
  enter(): Unsubscribe {
    const ends = [
      this.chat.showOnTop(),
      this.chat.rejections.listen((rejection) => this.#onRejected(rejection)),
      this.#setup.handover.registerActive(this.channelId, {
        flushDraft: () => this.composer.value?.saveDraft(),
        readOffset: () => this.scroll.offset,
        hold: () => this.chat.hold(),
      }),
    ];
    return () => {
      for (const end of ends) end();
    };
  }

  readonly setComposer = (composer: ChatComposerHandle | null): void => {
    this.composer.value = composer;
  };

  get channelId(): string {
    return this.chat.channelId;
  }

  /** Opens the conversation at its newest messages, and then goes to the wanted one. */
  async show(wish: ChatToOpen): Promise<void> {
    const { atNewest } = wish;
    const messageId = granted.has(wish) ? undefined : wish.locateMessageId;
    const isFirst = this.#opening === undefined;
    if (atNewest && !isFirst) this.showNewest();
    this.#opening ??= this.#open(messageId === undefined);
    await this.#opening;
    if (messageId === undefined || this.#disposed) return;
    // The page says by itself that nothing could be loaded; a later wish needs an answer of its own.
    if (isFirst && this.chat.history.historyFailed.value) this.#locateOnceLoaded(messageId);
    else await this.locate(messageId);
    if (!this.#disposed) granted.add(wish);
  }

  /** Tells nothing once its page is gone: in another chat it would seem to be about that one. */
  hint(text: string, { ok = false }: { ok?: boolean } = {}): void {
    if (this.#disposed) return;
    const bottom = this.toastBottom();
    this.#setup.overlays.toast.show(ok ? 'ok' : 'alert', text, { failed: !ok, bottom });
  }

  toastBottom(): number | undefined {
    const top = this.composerRow.current?.getBoundingClientRect().top;
    return top === undefined
      ? undefined
      : this.#setup.overlays.metrics.value.height - top + toastGap;
  }

  locate(messageId: string): Promise<void> {
    this.#stopWaiting?.();
    return this.locator.locate(messageId);
  }

  /** From wherever the member reads. */
  showNewest(): void {
    const { history } = this.chat;
    if (history.isWindowMode) void history.returnToLatest();
    this.scroll.toNewest();
  }

  sendToBottom(): void {
    this.scroll.toNewest();
  }

  setReplyTarget(message: Message | undefined): void {
    this.replyTarget.value = message;
    if (message) this.composer.value?.focus();
  }

  editText(text: string): void {
    this.composer.value?.editText(text);
  }

  dispose(): void {
    this.#disposed = true;
    this.#stopWaiting?.();
    this.locator.dispose();
    this.scroll.dispose();
    this.replyTarget.dispose();
    this.composer.dispose();
    this.chat.dispose();
  }

  /** Goes there once the newest messages have come after all, unless another message is wished for first. */
  #locateOnceLoaded(messageId: string): void {
    const { keys, history } = this.chat;
    this.#stopWaiting = keys.listen(() => {
      if (history.isHistoryLoaded) void this.locate(messageId);
    });
  }

  async #open(isTimed: boolean): Promise<void> {
    const { contacts, timing } = this.#setup;
    const mark = isTimed ? timing.begin('chat.open') : undefined;
    // They name people better; the conversation does without.
    contacts.ensureLoaded().catch(() => {});
    await this.chat.history.ensureHistory();
    if (this.#disposed || this.chat.history.historyFailed.value) mark?.cancel();
    else mark?.end();
  }

  #onRejected({ code, reason, refused, watched }: MessageRejection): void {
    // Whoever watches a message tells the member what became of it; one of another device is told there.
    if (refused && !watched) this.hint(rejectionTexts[code] ?? (reason || '消息被拒收'));
  }
}

const rejectionTexts: Readonly<Record<string, string>> = {
  MESSAGE_TOO_LONG: '消息太长，最多 8 万字，可以改成发文件',
  MESSAGE_SEND_BUSY: '发送太快，这条没有发出，请稍后重发',
};
