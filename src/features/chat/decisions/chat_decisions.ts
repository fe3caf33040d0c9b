import { KelvoApiError } from '../../../core/kelvo_api_error';
import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../../core/notifier';
import type { ChannelRepository } from '../../../data/channels/channel_repository';
import type { DecisionStore } from '../../../data/channels/decision_store';
import type { ChatSessionStore } from '../../../data/messages/chat_session_store';
import { plainScope } from '../../../data/messages/timeline';
import type { ChatPageSeam } from '../chat_page_seam';
import type { ChatHistory } from '../model/chat_history';
import { chooseSession } from '../sessions/choose_session';

export interface DecisionSheetRequest {
  readonly channelId: string;
  /** The project session whose decisions are listed; the sheet follows it. */
  readonly bucket: ValueListenable<string | undefined>;
  /** What is open in all sessions. */
  readonly openCount: ValueListenable<number>;
  /** The decision to unfold first. */
  readonly focusId: string | undefined;
  readonly mentionAsker: boolean;
  readonly store: DecisionStore;
  chooseBucket(scope: string): void;
}

/** Resolves with the message that the member wants to see, if any. */
type ShowDecisionSheet = (request: DecisionSheetRequest) => Promise<string | undefined>;

export interface ChatOfDecisions {
  readonly isDm: boolean;
  readonly history: Pick<ChatHistory, 'showSession'>;
}

interface ChatDecisionsSetup {
  readonly page: Pick<ChatPageSeam, 'channelId' | 'hint' | 'locate'>;
  readonly chat: ChatOfDecisions;
  readonly store: DecisionStore;
  readonly channels: Pick<ChannelRepository, 'openDecisionsOf' | 'rowChanges'>;
  readonly sessions: Pick<ChatSessionStore, 'scopeOf' | 'sessionChanges'>;
  /** `useTapPlace` */
  noteTap(): () => boolean;
  /** Shows the message once the page has gone below the sheet, as it does when a tablet is folded. */
  openAnew(messageId: string): void;
  /** Its code comes with the first use. */
  loadSheet(): Promise<ShowDecisionSheet>;
}

/** What waits for the member's decision in an open conversation, as long as its page is there. */
export class ChatDecisions {
  /** In all sessions of the conversation. */
  readonly openCount: ValueNotifier<number>;
  readonly sheetOpen = new ValueNotifier(false);
  readonly #setup: ChatDecisionsSetup;
  readonly #bucket: ValueNotifier<string | undefined>;
  readonly #subscriptions: readonly Unsubscribe[];
  #disposed = false;

  constructor(setup: ChatDecisionsSetup) {
    const { page, store, channels, sessions } = setup;
    const { channelId } = page;
    this.#setup = setup;
    this.openCount = new ValueNotifier(channels.openDecisionsOf(channelId));
    this.#bucket = new ValueNotifier(this.#currentBucket());
    this.#subscriptions = [
      channels.rowChanges.listen((changed) => {
        if (changed !== undefined && changed !== channelId) return;
        this.openCount.value = channels.openDecisionsOf(channelId);
        this.#loadIfNew();
      }),
      sessions.sessionChanges.listen((changed) => {
        if (changed === channelId) this.#followSession();
      }),
      store.revisionOf(channelId).listen(() => {
        if (store.needsRefresh(channelId)) void store.ensureLoaded(channelId);
        else this.#loadIfNew();
      }),
    ];
  }

  /** Reads the list, by which messages know what they have asked. */
  load(): void {
    void this.#setup.store.ensureLoaded(this.#setup.page.channelId);
  }

  /** Shows what waits, what that message asks first. */
  readonly open = async (messageId?: string): Promise<void> => {
    if (this.sheetOpen.value) return;
    this.sheetOpen.value = true;
    const isInSight = this.#setup.noteTap();
    const showSheet = await this.#setup.loadSheet().catch(() => undefined);
    if (this.#disposed) return;
    if (!showSheet) this.#setup.page.hint(KelvoApiError.noReply().error);
    else if (isInSight()) await this.#showSheet(showSheet, messageId);
    this.sheetOpen.value = false;
  };

  dispose(): void {
    this.#disposed = true;
    // A sheet that stays, as when a tablet is folded, leads to no other session any more.
    this.openCount.value = 0;
    for (const end of this.#subscriptions) end();
    for (const notifier of [this.openCount, this.sheetOpen, this.#bucket]) notifier.dispose();
  }

  async #showSheet(show: ShowDecisionSheet, messageId: string | undefined): Promise<void> {
    const { page, chat, store } = this.#setup;
    const { channelId } = page;
    const asked = store
      .rowsOf(channelId, this.#bucket.value)
      .find(({ decision }) => decision.messageId === messageId);
    const wanted = await show({
      channelId,
      bucket: this.#bucket,
      openCount: this.openCount,
      focusId: asked?.decision.id,
      mentionAsker: !chat.isDm,
      store,
      chooseBucket: (scope) => void this.#chooseBucket(scope),
    });
    if (wanted === undefined) return;
    if (this.#disposed) this.#setup.openAnew(wanted);
    else void page.locate(wanted);
  }

  #currentBucket(): string | undefined {
    const scope = this.#setup.sessions.scopeOf(this.#setup.page.channelId);
    return scope === plainScope ? undefined : scope;
  }

  #followSession(): void {
    const bucket = this.#currentBucket();
    if (bucket === this.#bucket.value) return;
    this.#setup.store.flushDismisses(this.#setup.page.channelId);
    this.#bucket.value = bucket;
  }

  #loadIfNew(): void {
    const { store, page } = this.#setup;
    if (this.openCount.value > 0 && store.loadOf(page.channelId) === 'idle') this.load();
  }

  /** The sheet follows once the conversation shows the other session. */
  #chooseBucket(scope: string): Promise<void> {
    const { page, chat } = this.#setup;
    return chooseSession(scope, {
      history: chat.history,
      isShown: () => !this.#disposed,
      tell: (text) => page.hint(text),
    });
  }
}
