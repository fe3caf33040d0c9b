import { Emitter, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { MessageRejection } from '../../../data/messages/message_repository';
import type { MessageChange } from '../../../data/messages/message_timelines';
import type { ChannelSummary } from '../../../protocol/channel';
import type { Message } from '../../../protocol/message';
import { ChatBgWorkClock } from './chat_bg_work_clock';
import * as ChatBillingErrorRule from './chat_billing_error_rule';
import { ChatHeaderSwitchFeed } from './chat_header_switch_feed';
import { headerVmOf } from './chat_header_vm';
import { ChatHistory } from './chat_history';
import type {
  ChatBerrDisposal,
  ChatBgWorkVm,
  ChatHeaderVm,
  ChatMessageVm,
  ChatViewDelta,
} from './chat_item_vms';
import { bgWorkVms, thinkingVms } from './chat_live_rows';
import { messageVmOf } from './chat_message_vm';
import { blockedTextOf, ChatNotices, noNotice } from './chat_notice';
import { ChatPeople, type ChatSources } from './chat_people';
import { bgWorkKeyOf, ChatRowList, firstChange, messageKeyOf } from './chat_row_list';
import { stopTargetIds } from './chat_targets';
import type { ChatViewSetup } from './chat_view_setup';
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
 * What the conversation screen shows, kept up to date with the repositories: a notifier for each row, for the
 * header and for the notice. Whatever happens in one turn costs one rebuild, in a microtask, and that works out
 * only the rows from the first changed message on. While the app is away nothing is worked out.
 */
export abstract class ChatViewState extends ChatHistory {
  readonly #list = new ChatRowList();
  /**
   * The rows from top to bottom: "top-end" or "top-status", then "sep-<message id>" and "msg-<message id>",
   * last "think-<agent id>" and "bgw-<agent id>". Changes only when rows come, go or move.
   */
  readonly keys = this.#list.keys;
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
  readonly headerSwitch = new ChatHeaderSwitchFeed(this.setup);
  readonly notice = new ValueNotifier(noNotice, sameValue);
  /** Why nothing can be sent here. */
  readonly blockedText = new ValueNotifier<string | undefined>(undefined);
  readonly hasStopTargets = new ValueNotifier(false);

  protected readonly sources: ChatSources = {
    setup: this.setup,
    people: new ChatPeople(this.setup),
  };
  /** What the member did about billing errors, by message id. */
  protected readonly disposals = new Map<string, ChatBerrDisposal>();
  /** Of the agent that the chat is with. */
  protected modelName?: string;

  readonly #notices = new ChatNotices(this.sources);
  readonly #subscriptions: readonly Unsubscribe[];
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

  // What has happened since
  #allDirty = true;
  #presenceDirty = false;
  readonly #dirtyIds = new Set<string>();
  #deltas: ChatViewDelta[] = [];

  #foreground = true;
  #scheduled = false;

  constructor(setup: ChatViewSetup) {
    super(setup);
    const { channelId, messages, channels, members, presence, contacts, resync, auth } = setup;
    messages.openChannel(channelId);
    const presenceChanged = () => {
      this.#presenceDirty = true;
      this.scheduleRebuild();
    };
    this.#subscriptions = [
      showOnTop(resync, { channelId, onUncovered: () => this.#catchUp() }),
      messages.changes.listen((change) => this.#messagesChanged(change)),
      messages.rejections.listen((rejection) => {
        if (rejection.channelId === channelId) this.rejections.emit(rejection);
      }),
      channels.rowChanges.listen((id) => {
        if (id === undefined) this.markAll();
        else if (id === channelId) this.scheduleRebuild();
      }),
      channels.rowSetChanges.listen((ids) => {
        if (ids.has(channelId)) this.scheduleRebuild();
      }),
      presence.idChanges.listen(presenceChanged),
      presence.batchChanges.listen(presenceChanged),
      presence.busyChannelChanges.listen((ids) => {
        if (ids.has(channelId)) presenceChanged();
      }),
      auth.listen(() => this.markAll()),
      contacts.changes.listen(() => this.markAll()),
      contacts.cards.changes.listen(() => this.markAll()),
      members.changes.listen((id) => {
        if (id !== channelId) return;
        this.#agentsRequested = members.agentsOf(channelId) !== undefined;
        this.markAll();
      }),
    ];
    this.#rebuild();
  }

  /** Up to here the last two values of `keys` are the same. */
  get firstChangedIndex(): number {
    return this.#list.firstChangedIndex;
  }

  /** What to know the view of a row by; its key changes when the server confirms a message. */
  viewIdOf(key: string): string {
    return this.#list.viewIdOf(key);
  }

  get isDm(): boolean {
    return this.setup.channels.channelOf(this.channelId)?.channelType === 'dm';
  }

  /** Something changed that any row may show. */
  protected markAll(): void {
    this.#allDirty = true;
    this.scheduleRebuild();
  }

  /** The message shows that the member was brought to it. */
  setLocateHighlight(messageId: string | undefined): void {
    if (messageId === this.#locatedId) return;
    this.#locatedId = messageId;
    this.markAll();
  }

  /** Whether the member can see the app; what was missed is told as one "reset". */
  setForeground(foreground: boolean): void {
    this.#foreground = foreground;
    this.scheduleRebuild();
  }

  override dispose(): void {
    for (const end of this.#subscriptions) end();
    this.setup.messages.closeChannel(this.channelId);
    this.#list.dispose();
    this.bgWorkClock.dispose();
    this.headerSwitch.dispose();
    this.deltas.dispose();
    this.rejections.dispose();
    for (const notifier of [this.bgWork, this.header, this.notice, this.blockedText])
      notifier.dispose();
    this.hasStopTargets.dispose();
    super.dispose();
  }

  protected scheduleRebuild(): void {
    if (this.#scheduled || this.disposed || !this.#foreground) return;
    this.#scheduled = true;
    queueMicrotask(() => {
      this.#scheduled = false;
      if (!this.disposed && this.#foreground) this.#rebuild();
    });
  }

  /** A reconnect while another chat lay above this one has left it outdated. */
  #catchUp(): void {
    if (!this.setup.messages.isHistoryLoaded(this.channelId)) void this.ensureHistory();
  }

  #messagesChanged({ channelId, type, messageId, echoId }: MessageChange): void {
    if (channelId !== this.channelId) return;
    if (messageId === undefined) {
      this.historyReset();
      this.#allDirty = true;
    } else if (!this.isWindowMode || this.messageRows.has(messageKeyOf(messageId))) {
      this.#dirtyIds.add(messageId);
      if (echoId) this.#list.noteConfirmed(echoId, messageId);
    }
    this.#noteDelta(type, messageId);
    this.scheduleRebuild();
  }

  #noteDelta(type: MessageChange['type'], messageId: string | undefined): void {
    if (type !== 'reset' && this.isWindowMode) return;
    const { messages, auth } = this.setup;
    const shown = type === 'append' ? messages.viewMessagesOf(this.channelId) : [];
    const added = shown.findLast(({ id }) => id === messageId);
    const appendedIsMine = added !== undefined && added.senderId === auth.value.memberId;
    this.#deltas.push({ type, messageId, appendedIsMine });
    if (this.#foreground) return;
    const missed = this.#deltas.reduce((sum, delta) => sum + missedIn(delta), 0);
    this.#deltas = [{ type: 'reset', appendedIsMine: false, missed }];
  }

  #rebuild(): void {
    const { channelId, channels } = this.setup;
    // Who reads the chat needs no mark that it mentions them.
    if (channels.isMentioned(channelId)) channels.clearMentioned(channelId);
    const row = channels.channelOf(channelId);
    const shown = this.#messagesToShow();
    const now = new Date();
    const day = now.toDateString();
    const from = firstChange(this.#messages, shown, this.#dirtyIds);
    const all =
      this.#allDirty ||
      day !== this.#day ||
      rowFacts.some((fact) => row?.[fact] !== this.#row?.[fact]) ||
      shown.slice(from).some((one) => this.#dirtyIds.has(one.id) && this.#concernsOthers(one));
    const presence = this.#presenceDirty;
    const isSameList =
      day === this.#day &&
      shown.length === this.#messages.length &&
      shown.every((message, i) => message === this.#messages[i]);
    this.#row = row;
    this.#messages = shown;
    this.#day = day;
    this.#allDirty = false;
    this.#presenceDirty = false;
    this.#dirtyIds.clear();

    if (all) {
      this.#requestAgents();
      this.sources.people.refresh(row, shown);
      this.#berr = this.#activeBerr();
    }
    if (all || presence) this.#refreshFacts();
    const vmOf = this.#messageVms();
    if (all && isSameList) {
      this.#list.refresh(vmOf);
    } else {
      if (presence) this.#list.refresh(vmOf, ({ msgType }) => msgType === 'missionCard');
      this.#list.setMessages({ messages: shown, from: all ? 0 : from, now, vmOf });
    }
    this.#refreshTail();
    this.#list.publish(this.topKey);
    for (const delta of this.#deltas.splice(0)) {
      if (this.#hasBegun || delta.type === 'reset') this.deltas.emit(delta);
    }
  }

  /** What the live link brings before the first page would stand there as if it were all. */
  #messagesToShow(): readonly Message[] {
    const { channelId, messages } = this.setup;
    const held = messages.viewMessagesOf(channelId);
    this.#hasBegun =
      messages.hasPage(channelId) || (this.#hasBegun && held.length > 0) || held.some(isLocalOnly);
    return this.#hasBegun ? held : [];
  }

  #activeBerr(): Message | undefined {
    const { channels } = this.setup;
    const index = ChatBillingErrorRule.lastBerrIndexOf(this.#messages);
    const isMyAgent = (id: string) => channels.isMyAgent(id);
    const id = ChatBillingErrorRule.activeBerrIdAt(this.#messages, index, isMyAgent);
    return id === undefined ? undefined : this.#messages[index];
  }

  /** What is new in the message shows in other rows too: a name, or whether a billing error still stands. */
  #concernsOthers(message: Message): boolean {
    const { id, senderId, status } = message;
    return (
      !this.sources.people.fits(message) ||
      status === 'recalled' ||
      senderId === this.#berr?.senderId ||
      ChatBillingErrorRule.kindOf(message) !== undefined ||
      this.messageRows.get(messageKeyOf(id))?.value.berr !== undefined
    );
  }

  #refreshFacts(): void {
    const { sources, modelName } = this;
    const row = this.#row;
    if (row) this.header.value = headerVmOf(row, { ...sources, modelName });
    this.notice.value = this.#notices.noticeOf(row);
    this.blockedText.value = blockedTextOf(this.notice.value);
    this.hasStopTargets.value = stopTargetIds(sources, row).length > 0;
  }

  #messageVms(): (message: Message, folded: boolean) => ChatMessageVm {
    const context = {
      ...this.sources,
      isDm: this.isDm,
      locatedId: this.#locatedId,
      activeBerrId: this.#berr?.id,
      disposals: this.disposals,
    };
    return (message, folded) => messageVmOf(message, folded, context);
  }

  #refreshTail(): void {
    const isLive = this.#hasBegun && this.#row !== undefined && !this.isWindowMode;
    const newest = this.#messages.at(-1);
    const thinking = isLive ? thinkingVms(this.sources, this.#list.writers, newest) : [];
    const bgWork = isLive ? bgWorkVms(this.sources, this.isDm) : [];
    this.bgWork.value = bgWork;
    this.bgWorkClock.sync(new Map(bgWork.map((one) => [bgWorkKeyOf(one.agentId), one.startedAt])));
    this.#list.setTail(thinking, bgWork);
  }

  /** Who of a group is an agent is read once; after a failure, when something else is known of the members. */
  #requestAgents(): void {
    if (this.#agentsRequested || this.#row?.channelType !== 'group') return;
    this.#agentsRequested = true;
    void this.setup.members.ensureAgents(this.channelId).catch(() => []);
  }
}

function missedIn({ type, appendedIsMine, missed = 0 }: ChatViewDelta): number {
  return type === 'append' && !appendedIsMine ? 1 : missed;
}
