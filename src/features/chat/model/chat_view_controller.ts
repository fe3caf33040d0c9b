import { Emitter, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import * as TimeStampUtil from '../../../core/time_stamp_util';
import type { MessageChange } from '../../../data/messages/held_messages';
import type { MessageRejection } from '../../../data/messages/message_repository';
import type { ChannelSummary } from '../../../protocol/channel';
import type { Message } from '../../../protocol/message';
import type { AgentModelView } from '../../../protocol/model';
import { ChatBerrDisposals } from './chat_berr_disposals';
import { ChatBgWorkClock } from './chat_bg_work_clock';
import * as ChatBillingErrorRule from './chat_billing_error_rule';
import { ChatHeaderSwitchFeed } from './chat_header_switch_feed';
import { headerVmOf, unknownGroup } from './chat_header_vm';
import { ChatHistory } from './chat_history';
import type {
  ChatBgWorkVm,
  ChatHeaderVm,
  ChatMessageVm,
  ChatStopTargetVm,
  ChatViewDelta,
} from './chat_item_vms';
import { bgWorkVms, thinkingVms } from './chat_live_rows';
import * as ChatMessageMenuRule from './chat_message_menu_rule';
import { messageVmOf } from './chat_message_vm';
import { ChatNews } from './chat_news';
import { blockedTextOf, ChatNotices, noNotice } from './chat_notice';
import { ChatPeople, type ChatSources, peerIdOf } from './chat_people';
import { bgWorkKeyOf, ChatRowList, firstChange, messageKeyOf } from './chat_row_list';
import * as ChatTargets from './chat_targets';
import type { ChatViewSetup } from './chat_view_setup';
import { ChatWriting } from './chat_writing';
import { isLocalOnly } from './governance_rules';
import { showOnTop } from './open_chats';

/** What the screen shows of the channel's row. */
const rowFacts = [
  'channelType',
  'name',
  'remark',
  'avatar',
  'status',
  'peerDeactivated',
  'memberCount',
  'peerId',
  'projectId',
  'projectName',
] as const satisfies readonly (keyof ChannelSummary)[];

/**
 * One open chat: what its screen shows, kept up to date with the repositories by a notifier for each row, for the
 * header and for the notice, and what the member can do in it. The page makes one for its channel and disposes it.
 *
 * Whatever happens in one turn costs one rebuild, in a microtask, and that works out only the rows from the first
 * changed message on. While the app is away nothing is worked out.
 */
export class ChatViewController {
  readonly history: ChatHistory;
  readonly #list = new ChatRowList();
  /**
   * The rows from top to bottom: "top-end" or "top-status", then "sep-<message id>" and "msg-<message id>",
   * last "think-<agent id>" and "bgw-<agent id>". Changes only when rows come, go or move.
   */
  readonly keys = this.#list.keys;
  /** The rows are those around a message far back. */
  readonly inWindow = new ValueNotifier(false);
  readonly messageRows = this.#list.messageRows;
  /** Texts such as "昨天 09:30". */
  readonly separatorRows = this.#list.separatorRows;
  readonly thinkingRows = this.#list.thinkingRows;
  readonly bgWorkRows = this.#list.bgWorkRows;
  /** Tells each of `bgWorkRows`, by its key, how long the work has run. */
  readonly bgWorkClock = new ChatBgWorkClock();
  /** The background work of all `bgWorkRows`. */
  readonly bgWork = new ValueNotifier<readonly ChatBgWorkVm[]>([], sameValue);
  /** Heard when the rows are up to date and React has not rendered them yet. */
  readonly deltas = new Emitter<ChatViewDelta>();
  /** The server refused a message of this chat. */
  readonly rejections = new Emitter<MessageRejection>();

  readonly header = new ValueNotifier<ChatHeaderVm | undefined>(undefined, sameValue);
  /** What the header offers to switch: the device, the session, or nothing. */
  readonly headerSwitch: ChatHeaderSwitchFeed;
  readonly notice = new ValueNotifier(noNotice, sameValue);
  /** Why nothing can be sent here. */
  readonly blockedText = new ValueNotifier<string | undefined>(undefined);
  readonly hasStopTargets = new ValueNotifier(false);

  readonly writing: ChatWriting;
  readonly billing: ChatBerrDisposals;

  readonly #setup: ChatViewSetup;
  readonly #sources: ChatSources;
  readonly #notices: ChatNotices;
  readonly #subscriptions: readonly Unsubscribe[];
  /** Of the agent that the chat is with. */
  #modelName?: string;
  #agentsRequested = false;
  #locatedId?: string;

  /** There are rows: from the first page of history on, or since the member has written. */
  #hasBegun = false;

  // The last build
  #row?: ChannelSummary;
  #messages: readonly Message[] = [];
  /** Separators tell their times relative to it. */
  #day = '';
  /** The billing error that still stands. */
  #berr?: Message;

  /** What has happened since. */
  #news = new ChatNews();

  // Not before its page is there: React may throw that away while it is made.
  #foreground = false;
  #hasOpened = false;

  #scheduled = false;
  #disposed = false;

  constructor(setup: ChatViewSetup) {
    this.#setup = setup;
    this.#sources = { setup, people: new ChatPeople(setup) };
    this.#notices = new ChatNotices(this.#sources);
    this.headerSwitch = new ChatHeaderSwitchFeed(setup);
    this.history = new ChatHistory({
      ...setup,
      onTopChange: () => this.#scheduleRebuild(),
      onGone: () => {
        setup.channels.applyLeft(setup.channelId);
        this.#markAll();
      },
    });
    const onDiscard = (localId: string) => this.billing.noteNotSent(localId);
    this.writing = new ChatWriting({ ...setup, onDiscard });
    this.billing = new ChatBerrDisposals({
      chat: this,
      writing: this.writing,
      messages: () => setup.messages.viewMessagesOf(setup.channelId),
      onChange: () => this.#markAll(),
    });
    const { channelId, messages, channels, members, presence, contacts, auth } = setup;
    const presenceChanged = () => {
      this.#news.ofPresence = true;
      this.#scheduleRebuild();
    };
    this.#subscriptions = [
      messages.changes.listen((change) => this.#messagesChanged(change)),
      messages.rejections.listen((rejection) => {
        if (rejection.channelId !== channelId) return;
        if (rejection.refused) this.billing.noteNotSent(rejection.refused.echo.id);
        this.rejections.emit(rejection);
      }),
      channels.rowChanges.listen((id) => {
        if (id === undefined) this.#markAll();
        else if (id === channelId) this.#scheduleRebuild();
      }),
      channels.rowSetChanges.listen((ids) => {
        if (ids.has(channelId)) this.#scheduleRebuild();
      }),
      presence.idChanges.listen(presenceChanged),
      presence.batchChanges.listen(presenceChanged),
      presence.busyChannelChanges.listen((ids) => {
        if (ids.has(channelId)) presenceChanged();
      }),
      auth.listen(() => this.#markAll()),
      setup.myAgents.changes.listen(() => this.#markAll()),
      contacts.changes.listen(() => this.#markAll()),
      contacts.cards.changes.listen(() => this.#markAll()),
      members.changes.listen((id) => {
        if (id !== channelId) return;
        this.#agentsRequested = members.agentsOf(channelId) !== undefined;
        this.#markAll();
      }),
    ];
    this.#rebuild();
    this.notice.listen((now, before) => {
      // Back in the group, the member may see what was refused before.
      const isBack = before.kind === 'left' && now.kind !== 'left';
      if (isBack && this.history.historyFailed.value) void this.history.ensureHistory();
    });
  }

  /** Up to here the last two values of `keys` are the same. */
  get firstChangedIndex(): number {
    return this.#list.firstChangedIndex;
  }

  /** What to know the view of a row by; its key changes when the server confirms a message. */
  viewIdOf(key: string): string {
    return this.#list.viewIdOf(key);
  }

  get channelId(): string {
    return this.#setup.channelId;
  }

  get isDm(): boolean {
    return this.#setup.channels.channelOf(this.channelId)?.channelType === 'dm';
  }

  /** The message shows that the member was brought to it. */
  setLocateHighlight(messageId: string | undefined): void {
    if (messageId === this.#locatedId) return;
    this.#locatedId = messageId;
    this.#markAll();
  }

  /** It is open, above those that were opened before, until the function is called. */
  showOnTop(): Unsubscribe {
    const { resync, channelId, messages } = this.#setup;
    if (!this.#hasOpened) messages.openChannel(channelId);
    this.#hasOpened = true;
    return showOnTop(resync, { channelId, onUncovered: () => this.#catchUp() });
  }

  /** Its messages stay as they are, also those around one far back, until the function is called. */
  hold(): Unsubscribe {
    const { messages, channelId } = this.#setup;
    messages.openChannel(channelId);
    return () => messages.closeChannel(channelId);
  }

  /** Whether the member can see the app; what was missed is told as one "reset". */
  setForeground(foreground: boolean): void {
    this.#foreground = foreground;
    this.history.setInSight(foreground);
    this.#scheduleRebuild();
  }

  /** Separators tell their times relative to it. */
  setToday(today: number): void {
    if (new Date(today).toDateString() !== this.#day) this.#scheduleRebuild();
  }

  dispose(): void {
    this.#disposed = true;
    for (const end of this.#subscriptions) end();
    this.history.dispose();
    if (this.#hasOpened) this.#setup.messages.closeChannel(this.channelId);
    this.#list.dispose();
    this.bgWorkClock.dispose();
    this.headerSwitch.dispose();
    this.deltas.dispose();
    this.rejections.dispose();
    for (const notifier of [this.bgWork, this.header, this.notice, this.blockedText])
      notifier.dispose();
    this.hasStopTargets.dispose();
    this.inWindow.dispose();
  }

  /** What a long press offers, group by group; `mediaReady`: the file can be had from the cache. */
  menuGroupsFor(message: Message, mediaReady: boolean) {
    return ChatMessageMenuRule.groupsFor({
      message,
      mediaReady,
      isFailed: this.#setup.messages.sendStateOf(message.id) === 'failed',
      isDm: this.isDm,
      isMine: message.senderId === this.memberId,
      peerIsAgent: this.peerIsAgent,
      nowMs: TimeStampUtil.nowMs(),
    });
  }

  // People

  get memberId(): string | undefined {
    return this.#setup.auth.value.memberId;
  }

  /** The other member of a direct chat. */
  get peerId(): string | undefined {
    return peerIdOf(this.#setup.channels.channelOf(this.channelId), this.memberId);
  }

  get peerIsAgent(): boolean {
    const { peerId } = this;
    return peerId !== undefined && this.#sources.people.isAgentPeer(peerId);
  }

  /** The project whose session the chat shows. */
  get sessionProjectName(): string | undefined {
    return this.#setup.sessions.projectNameOf(this.channelId);
  }

  /** Whoever learns of the peer's model has the header show it. */
  applyPeerModel(peerId: string, { modelState, modelName }: AgentModelView): void {
    if (peerId !== this.peerId) return;
    this.#modelName = modelState === 'ok' ? modelName : undefined;
    this.#markAll();
  }

  avatarUrlOf(userId: string): string | undefined {
    return this.#sources.people.avatarOf(userId);
  }

  displayNameOf(userId: string, fallback?: string): string {
    return this.#sources.people.displayNameOf(userId, fallback);
  }

  /** Agents whose work for the chat the member can stop. */
  stopTargetIds(): readonly string[] {
    return ChatTargets.stopTargetIds(this.#sources, this.#row);
  }

  stopTargetVms(): readonly ChatStopTargetVm[] {
    return this.stopTargetIds().map((id) => ChatTargets.stopTargetVm(this.#sources, id));
  }

  /** Agents whose context of the chat the member can rebuild. */
  resetTargetIds(isAgent?: (userId: string) => boolean): readonly string[] {
    return ChatTargets.resetTargetIds(this.#sources, this.#row, isAgent);
  }

  resetTargetVms(ids: readonly string[]): readonly ChatStopTargetVm[] {
    return ids.map((id) => ChatTargets.resetTargetVm(this.#sources, id));
  }

  /** Something changed that any row may show. */
  #markAll(): void {
    this.#news.ofAnyRow = true;
    this.#scheduleRebuild();
  }

  #scheduleRebuild(): void {
    if (this.#scheduled || this.#disposed || !this.#foreground) return;
    this.#scheduled = true;
    queueMicrotask(() => {
      this.#scheduled = false;
      if (!this.#disposed && this.#foreground) this.#rebuild();
    });
  }

  /** A reconnect while another chat lay above this one has left it outdated. */
  #catchUp(): void {
    if (!this.history.isHistoryLoaded) void this.history.ensureHistory();
  }

  #messagesChanged({ channelId, type, messageId, echoId }: MessageChange): void {
    if (channelId !== this.channelId) return;
    const { isWindowMode } = this.history;
    if (messageId === undefined) {
      this.#news.ofAnyRow = true;
    } else if (!isWindowMode || this.messageRows.has(messageKeyOf(messageId))) {
      this.#news.messageIds.add(messageId);
      if (echoId) this.#list.noteConfirmed(echoId, messageId);
    }
    if (type === 'reset' || !isWindowMode) {
      const appendedIsMine = type === 'append' && this.#isMine(messageId);
      this.#news.add({ type, messageId, appendedIsMine }, this.#foreground);
    }
    this.#scheduleRebuild();
  }

  #isMine(messageId: string | undefined): boolean {
    const shown = this.#setup.messages.viewMessagesOf(this.channelId);
    return shown.findLast(({ id }) => id === messageId)?.senderId === this.memberId;
  }

  #rebuild(): void {
    const { channelId, channels } = this.#setup;
    const news = this.#news;
    this.#news = new ChatNews();
    // Who reads the chat needs no mark that it mentions them.
    if (this.#foreground && channels.isMentioned(channelId)) channels.clearMentioned(channelId);
    const row = channels.channelOf(channelId);
    const shown = this.#messagesToShow();
    const now = new Date();
    const day = now.toDateString();
    const from = firstChange(this.#messages, shown, news.messageIds);
    const all =
      news.ofAnyRow ||
      day !== this.#day ||
      rowFacts.some((fact) => row?.[fact] !== this.#row?.[fact]) ||
      shown.slice(from).some((one) => news.messageIds.has(one.id) && this.#concernsOthers(one));
    const isSameList =
      day === this.#day &&
      shown.length === this.#messages.length &&
      shown.every((message, i) => message === this.#messages[i]);
    this.#row = row;
    this.#messages = shown;
    this.#day = day;

    if (all) {
      this.#requestAgents();
      this.#sources.people.refresh(row, shown);
      this.#berr = this.#activeBerr();
    }
    if (all || news.ofPresence) this.#refreshFacts();
    const vmOf = this.#messageVms();
    if (all && isSameList) {
      this.#list.refresh(vmOf);
    } else {
      if (news.ofPresence) this.#list.refresh(vmOf, ({ msgType }) => msgType === 'missionCard');
      this.#list.setMessages({ messages: shown, from: all ? 0 : from, now, vmOf });
    }
    this.#refreshTail();
    this.inWindow.value = this.history.isWindowMode;
    this.#list.publish(this.history.topKey);
    for (const delta of news.deltas) {
      if (this.#hasBegun || delta.type === 'reset') this.deltas.emit(delta);
    }
  }

  /** What the live link brings before the first page would stand there as if it were all. */
  #messagesToShow(): readonly Message[] {
    const { channelId, messages } = this.#setup;
    const held = messages.viewMessagesOf(channelId);
    this.#hasBegun =
      messages.history.hasPage(channelId) ||
      (this.#hasBegun && held.length > 0) ||
      held.some(isLocalOnly);
    return this.#hasBegun ? held : [];
  }

  #activeBerr(): Message | undefined {
    const { myAgents } = this.#setup;
    const index = ChatBillingErrorRule.lastBerrIndexOf(this.#messages);
    const isMyAgent = (id: string) => myAgents.has(id);
    const id = ChatBillingErrorRule.activeBerrIdAt(this.#messages, index, isMyAgent);
    return id === undefined ? undefined : this.#messages[index];
  }

  /** What is new in the message shows in other rows too: a name, or whether a billing error still stands. */
  #concernsOthers(message: Message): boolean {
    const { id, senderId, status } = message;
    return (
      !this.#sources.people.fits(message) ||
      status === 'recalled' ||
      senderId === this.#berr?.senderId ||
      ChatBillingErrorRule.kindOf(message) !== undefined ||
      this.messageRows.get(messageKeyOf(id))?.value.berr !== undefined
    );
  }

  #refreshFacts(): void {
    const sources = this.#sources;
    const row = this.#row;
    if (row) this.header.value = headerVmOf(row, { ...sources, modelName: this.#modelName });
    this.notice.value = this.#notices.noticeOf(row);
    if (this.notice.value.kind === 'left') this.header.value ??= unknownGroup;
    this.blockedText.value = blockedTextOf(this.notice.value);
    this.hasStopTargets.value = ChatTargets.stopTargetIds(sources, row).length > 0;
  }

  #messageVms(): (message: Message, folded: boolean) => ChatMessageVm {
    const context = {
      ...this.#sources,
      isDm: this.isDm,
      locatedId: this.#locatedId,
      activeBerrId: this.#berr?.id,
      disposals: this.billing.byMessageId,
    };
    return (message, folded) => messageVmOf(message, folded, context);
  }

  #refreshTail(): void {
    const isLive = this.#hasBegun && this.#row !== undefined && !this.history.isWindowMode;
    const newest = this.#messages.at(-1);
    const thinking = isLive ? thinkingVms(this.#sources, this.#list.writers, newest) : [];
    const bgWork = isLive ? bgWorkVms(this.#sources, this.isDm) : [];
    this.bgWork.value = bgWork;
    this.bgWorkClock.sync(new Map(bgWork.map((one) => [bgWorkKeyOf(one.agentId), one.startedAt])));
    this.#list.setTail(thinking, bgWork);
  }

  /** Who of a group is an agent is read once; after a failure, when something else is known of the members. */
  #requestAgents(): void {
    if (this.#agentsRequested || this.#row?.channelType !== 'group') return;
    this.#agentsRequested = true;
    void this.#setup.members.ensureAgents(this.channelId).catch(() => []);
  }
}
