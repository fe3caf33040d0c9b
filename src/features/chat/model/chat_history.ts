import { KelvoApiError } from '../../../core/kelvo_api_error';
import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import * as TimeStampUtil from '../../../core/time_stamp_util';
import { pageSize } from '../../../data/messages/page_merge';
import { scopeKeyOf } from '../../../data/messages/timeline';
import type { ChatLocateOutcome, ChatOlderState } from './chat_item_vms';
import type { ChatViewSetup } from './chat_view_setup';
import { isLocalOnly } from './governance_rules';

/** How long a failed page keeps the next one from being asked for by itself. */
const retryPause = 3000;

interface ChatHistorySetup
  extends Pick<
    ChatViewSetup,
    | 'channelId'
    | 'messages'
    | 'sessions'
    | 'channels'
    | 'channelWindow'
    | 'readMarker'
    | 'reads'
    | 'auth'
  > {
  /** `topKey` may be another one now. */
  readonly onTopChange: () => void;
  /** The chat is not in the member's list, and the server does not show it to them. */
  readonly onGone: () => void;
}

/**
 * Loads the history of an open chat: the newest messages, older ones page by page, or those around one far back (the
 * "window", which then is what the chat shows).
 */
export class ChatHistory {
  readonly historyLoading = new ValueNotifier(false);
  readonly historyFailed = new ValueNotifier(false);
  /** The messages of the session that was on show before still stand in for those of the one that was chosen. */
  readonly outdated = new ValueNotifier(false);
  /** Nothing is older than what the chat holds. */
  readonly reachedTop = new ValueNotifier(false);
  readonly olderState = new ValueNotifier<ChatOlderState>('idle');

  readonly #setup: ChatHistorySetup;
  readonly #subscriptions: readonly Unsubscribe[];
  #disposed = false;
  #inSight = false;
  /** What was to be marked as read while nobody could see it. */
  #unmarked?: { readonly force: boolean };
  /** The list of conversations had not come to this one: it is not known yet whether it has sessions. */
  #lacksRow = false;
  /** The oldest message when the top was reached. */
  #topId?: string;
  #windowTopReached = false;
  #retryAt = 0;
  /** Count what was asked for, so that only the last answer counts. */
  #loads = 0;
  #locates = 0;
  /** Resolves when the session that was asked for last is on show, or is not to be. */
  #sessionShown?: Promise<unknown>;
  /** How many sessions that were asked for are on their way. */
  #sessionsToCome = 0;

  constructor(setup: ChatHistorySetup) {
    this.#setup = setup;
    this.#subscriptions = [
      setup.messages.changes.listen(({ channelId, type }) => {
        if (channelId === setup.channelId && type === 'reset') this.#onReset();
      }),
      setup.channels.changes.listen(() => {
        if (this.#lacksRow && setup.channels.channelOf(setup.channelId)) void this.ensureHistory();
      }),
    ];
  }

  get isWindowMode(): boolean {
    return this.#setup.messages.history.isWindowMode(this.#channelId);
  }

  /** Only then does a chat without messages have none. */
  get isHistoryLoaded(): boolean {
    return this.#setup.messages.history.isHistoryLoaded(this.#channelId);
  }

  /** When the oldest message on show was sent. */
  get firstMessageTs(): number | undefined {
    return this.#setup.messages.viewMessagesOf(this.#channelId)[0]?.ts;
  }

  /** Loads the newest messages unless they are there; `historyFailed` tells whether that went well. */
  async ensureHistory(): Promise<void> {
    const { sessions, channels, channelWindow } = this.#setup;
    this.#lacksRow = !channels.channelOf(this.#channelId);
    const looking = this.#lacksRow && channelWindow.ensure([this.#channelId]);
    await this.#load(() =>
      looking && !this.isHistoryLoaded
        ? this.#loadUnlisted(looking)
        : sessions.activate(this.#channelId),
    );
  }

  /** Shows the session of a project, or the plain one; whether its messages came. Fails when it was refused. */
  showSession(scope: string): Promise<boolean> {
    const showing = this.#showSession(scope);
    this.#sessionShown = showing.catch(() => false);
    return showing;
  }

  async #showSession(scope: string): Promise<boolean> {
    const { sessions } = this.#setup;
    this.#sessionsToCome++;
    this.outdated.value = true;
    try {
      if (!(await sessions.switchSession(this.#channelId, scope)) || this.#disposed) return true;
      await this.#load(() => sessions.performSessionSwitch(this.#channelId));
      return this.#disposed || this.isHistoryLoaded;
    } finally {
      this.#sessionsToCome--;
      if (!this.#disposed) this.outdated.value = this.#sessionsToCome > 0;
    }
  }

  /** What the member begins to write goes to the session that the server has: another device may have chosen it. */
  followSession(): void {
    const { channelId, sessions } = this.#setup;
    if (sessions.scopeOf(channelId) !== undefined) void sessions.followServer(channelId);
  }

  /** The page says whether the member reads further up: then what they read stays, whatever was missed since. */
  noteReadingBack(readsBack: boolean): void {
    this.#setup.messages.history.noteReadingBack(this.#channelId, readsBack);
  }

  /** Only what the member can see is read. */
  setInSight(inSight: boolean): void {
    const unmarked = this.#unmarked;
    this.#inSight = inSight;
    if (!inSight || !unmarked) return;
    this.#unmarked = undefined;
    this.markReadIfNeeded(unmarked);
  }

  /** Without `force` only when something is unread. */
  markReadIfNeeded({ force = false } = {}): void {
    if (!this.#inSight) {
      this.#unmarked = { force: force || this.#unmarked?.force === true };
      return;
    }
    const { channels, messages, readMarker } = this.#setup;
    const row = channels.channelOf(this.#channelId);
    const isUnread =
      (row && (row.unreadCount > 0 || row.markedUnread)) || channels.isMentioned(this.#channelId);
    if (!force && !isUnread) return;
    const until = this.isHistoryLoaded
      ? undefined
      : messages.history.heldUntil(this.#channelId, row?.unreadCount ?? 0);
    readMarker.markRead(this.#channelId, until);
  }

  /** The loads of further pages answer whether messages came. */
  async loadOlderIfNeeded(): Promise<boolean> {
    const { channelId, messages, sessions } = this.#setup;
    if (this.isWindowMode) return this.#loadOlderWindow();
    const isIdle =
      this.olderState.value !== 'loading' && !this.reachedTop.value && !this.#isPausing;
    if (!isIdle || !messages.history.isHistoryLoaded(channelId)) return false;

    const scope = sessions.scopeOf(channelId);
    this.#setOlderState('loading');
    try {
      const count = await messages.history.loadOlder(channelId);
      if (count === 0) this.#reachTop();
      this.#setOlderState('idle');
      return !!count;
    } catch {
      // Of a session that is not on show any more, nothing is missing.
      const isMissing = scope === sessions.scopeOf(channelId);
      if (isMissing) this.#pause();
      this.#setOlderState(isMissing ? 'failed' : 'idle');
      return false;
    }
  }

  retryOlder(): Promise<boolean> {
    this.#retryAt = 0;
    return this.loadOlderIfNeeded();
  }

  async loadNewerIfNeeded(): Promise<boolean> {
    if (!this.isWindowMode) return false;
    return !!(await this.#loadWindow((id) => this.#setup.messages.history.loadNewerWindow(id)));
  }

  /** Leaves the messages around one far back. */
  async returnToLatest(): Promise<void> {
    const { messages } = this.#setup;
    messages.history.exitWindow(this.#channelId);
    // The newest ones that are held stand when they can't be read again.
    await messages.history.refetchHistory(this.#channelId).catch(() => false);
  }

  /** The message is in the list when this answers "located"; to scroll there is the page's. */
  async locateToMessage(messageId: string): Promise<ChatLocateOutcome> {
    const channelId = this.#channelId;
    const { messages, sessions, auth } = this.#setup;
    const userId = auth.value.memberId;
    const isIt = ({ id }: { id: string }) => id === messageId;
    const locate = ++this.#locates;
    const isOver = () => this.#disposed || locate !== this.#locates;
    // A session on its way may be the one with the message.
    if (this.#sessionShown) await this.#sessionShown;
    // The next try by itself may be far off.
    if (this.historyFailed.value) await this.ensureHistory();
    if (isOver()) return 'superseded';
    if (!userId || !messages.history.isHistoryLoaded(channelId)) return 'failed';
    if (isLocalOnly({ id: messageId })) return this.#locateUnsent(messageId, isOver);
    if (messages.viewMessagesOf(channelId).some(isIt)) return 'located';

    const window = await messages.history
      .fetchContextWindow({ channelId, messageId, userId })
      .catch(() => undefined);
    if (isOver()) return 'superseded';
    const target = window?.messages.find(isIt);
    if (!window || !target) return 'failed';
    const isShown = () => [undefined, scopeKeyOf(target)].includes(sessions.scopeOf(channelId));
    if (!isShown()) {
      const hasCome = await this.showSession(scopeKeyOf(target)).catch(() => false);
      if (isOver()) return 'superseded';
      return hasCome && isShown() ? this.locateToMessage(messageId) : 'failed';
    }
    if (window.hasMoreAfter) {
      messages.history.enterWindow(channelId, window.messages);
    } else {
      messages.history.exitWindow(channelId);
      messages.history.prependHistory(channelId, window.messages);
    }
    return 'located';
  }

  /** The member's own message that did not go out, perhaps in another session. */
  async #locateUnsent(messageId: string, isOver: () => boolean): Promise<ChatLocateOutcome> {
    const { channelId, messages, sessions } = this.#setup;
    const scope = messages.unsentOf(messageId)?.scope;
    if (scope !== undefined && scope !== sessions.scopeOf(channelId)) {
      await this.showSession(scope).catch(() => false);
      if (isOver()) return 'superseded';
    }
    messages.history.exitWindow(channelId);
    const untilIt = () => {
      const shown = messages.viewMessagesOf(channelId);
      return shown.slice(0, shown.findIndex(({ id }) => id === messageId) + 1);
    };
    // Older messages that belong after it would push it out of sight as they come.
    const lacksOlder = () => untilIt().length > 0 && untilIt().every(isLocalOnly);
    while (lacksOlder() && (await this.loadOlderIfNeeded())) if (isOver()) return 'superseded';
    if (untilIt().length > 0) return 'located';
    // The history has just shown that it arrived: there is nothing to send again.
    return messages.unsentOf(messageId) ? 'failed' : 'superseded';
  }

  /** The key of the row above the messages. */
  get topKey(): 'top-end' | 'top-status' | undefined {
    if (this.isWindowMode || this.#oldestId === undefined) return undefined;
    if (this.reachedTop.value) return 'top-end';
    return this.olderState.value === 'idle' ? undefined : 'top-status';
  }

  dispose(): void {
    this.#disposed = true;
    this.#setup.channelWindow.chatClosed(this.#channelId);
    for (const end of this.#subscriptions) end();
    this.historyLoading.dispose();
    this.historyFailed.dispose();
    this.outdated.dispose();
    this.reachedTop.dispose();
    this.olderState.dispose();
  }

  get #channelId(): string {
    return this.#setup.channelId;
  }

  /** No session is known of a chat without a row, which may be one that the member is out of. */
  async #loadUnlisted(looking: Promise<void>): Promise<void> {
    const { messages, channels, onGone } = this.#setup;
    try {
      await messages.history.refetchHistory(this.#channelId);
    } catch (error) {
      const isRefused = error instanceof KelvoApiError && error.isGone;
      if (isRefused) await looking;
      if (isRefused && !this.#disposed && !channels.channelOf(this.#channelId)) onGone();
    }
  }

  /** What fails is tried again as long as nothing newer is asked for. */
  async #load(load: () => Promise<unknown>): Promise<void> {
    const { reads } = this.#setup;
    const turn = ++this.#loads;
    this.historyFailed.value = false;
    // What is held already shows, and the member may be gone before the rest has come.
    if (this.#setup.messages.history.hasPage(this.#channelId)) this.markReadIfNeeded();
    await reads.read(async () => {
      if (this.#disposed || turn !== this.#loads) return;
      const loading = load();
      // Once it has failed, the member is told so until it works.
      this.historyLoading.value = !this.historyFailed.value && !this.isHistoryLoaded;
      const failure = await loading.then(
        () => undefined,
        (error: unknown) => ({ error }),
      );
      if (this.#disposed || turn !== this.#loads) return;
      this.historyFailed.value = !this.isHistoryLoaded;
      this.historyLoading.value = false;
      if (this.historyFailed.value) {
        if (this.#setup.channels.hasLeft(this.#channelId)) return;
        throw new Error('the newest messages did not come');
      }
      this.markReadIfNeeded({ force: true });
      this.#inferReachedTop();
      // The messages are there, but not which session they are of.
      if (failure) throw failure.error;
    });
  }

  /** The repository holds other messages than before. */
  #onReset(): void {
    if (this.isHistoryLoaded) this.historyFailed.value = false;
    this.#windowTopReached = false;
    if (this.#oldestId !== this.#topId) this.reachedTop.value = false;
    this.#inferReachedTop();
    if (this.#isWiped) void this.ensureHistory();
  }

  /** Nothing is held of the history any more, and nothing is on its way. */
  get #isWiped(): boolean {
    const isAsked = this.historyLoading.value || this.historyFailed.value;
    const { history } = this.#setup.messages;
    return (
      this.#loads > 0 && !isAsked && !this.isHistoryLoaded && !history.hasPage(this.#channelId)
    );
  }

  get #oldestId(): string | undefined {
    return this.#setup.messages.messagesOf(this.#channelId)[0]?.id;
  }

  get #isPausing(): boolean {
    return TimeStampUtil.nowMs() < this.#retryAt;
  }

  #pause(): void {
    this.#retryAt = TimeStampUtil.nowMs() + retryPause;
  }

  /** The session of a project that does not fill a page has no more than that. */
  #inferReachedTop(): void {
    const { messages, sessions } = this.#setup;
    const isWhole =
      !this.reachedTop.value &&
      !this.isWindowMode &&
      messages.history.isHistoryLoaded(this.#channelId) &&
      sessions.projectNameOf(this.#channelId) !== undefined &&
      messages.messagesOf(this.#channelId).length < pageSize;
    if (isWhole) this.#reachTop();
  }

  #reachTop(): void {
    this.#topId = this.#oldestId;
    this.reachedTop.value = true;
    this.#setup.onTopChange();
  }

  #setOlderState(state: ChatOlderState): void {
    this.olderState.value = state;
    this.#setup.onTopChange();
  }

  async #loadOlderWindow(): Promise<boolean> {
    if (this.#windowTopReached) return false;
    const count = await this.#loadWindow((id) => this.#setup.messages.history.loadOlderWindow(id));
    if (count === 0) this.#windowTopReached = true;
    return !!count;
  }

  /** How many messages came; undefined when none were asked for, or that failed. */
  async #loadWindow(
    load: (channelId: string) => Promise<number | undefined>,
  ): Promise<number | undefined> {
    if (this.#isPausing) return undefined;
    try {
      return await load(this.#channelId);
    } catch {
      this.#pause();
      return undefined;
    }
  }
}
