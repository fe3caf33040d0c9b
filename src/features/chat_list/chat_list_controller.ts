import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { ChannelMosaicDirectory } from '../../data/channels/channel_mosaic_directory';
import { compareForList } from '../../data/channels/channel_order';
import type { ChannelRepository } from '../../data/channels/channel_repository';
import type { KnownMembers } from '../../data/channels/known_members';
import type { UserCardCache } from '../../data/channels/user_card_cache';
import type { MyAgents } from '../../data/people/my_agents';
import type { PresenceRepository } from '../../data/people/presence_repository';
import type { ChannelSummary } from '../../protocol/channel';
import { type ChatRowVm, guideRowKey } from '../../widgets/chat_row/chat_row_vm';
import { ChatMosaicPump } from './model/chat_mosaic_pump';
import { ChatRowActions, type ChatRowClient } from './model/chat_row_actions';
import type { ChatMemberProfile, ChatRowVmInputs } from './model/chat_row_inputs';
import * as ChatRowVmBuilder from './model/chat_row_vm_builder';

interface ChatListSetup {
  channels: ChannelRepository;
  myAgents: MyAgents;
  presence: PresenceRepository;
  client: ChatRowClient;
  myId: () => string | undefined;
  myProfile: () => ChatMemberProfile;
  cards?: UserCardCache;
  members?: Pick<KnownMembers, 'memberOf' | 'changes'>;
  mosaics?: ChannelMosaicDirectory;
  /** Runs a rebuild soon; never asked for a second one before the first has run. */
  schedule: (rebuild: () => void) => void;
}

/** The conversation that is open beside the list on pads. */
export interface PadChat {
  readonly channelId: string;
  readonly title: string;
  /** The message to show first. */
  readonly locateMessageId?: string;
  /** To the newest messages also when the conversation is open already. */
  readonly atNewest?: boolean;
  /** The time of such a wish, so that it can be made twice; else 0. */
  readonly locateSeq: number;
}

/**
 * The state of the conversation list. Each row has a notifier of its own, so that a change in one conversation
 * renders one row; `keys` changes only when rows come, go or move. The events of a moment cost one rebuild, and in
 * the background there is none.
 */
export class ChatListController {
  /** The rows in display order. */
  readonly keys = new ValueNotifier<readonly string[]>([], sameValue);
  readonly selected = new ValueNotifier<PadChat | undefined>(undefined, sameValue);
  /** The row whose swipe actions are open. */
  readonly openSwipe = new ValueNotifier<string | undefined>(undefined);
  /** The list has been read once, well or not. */
  readonly loaded = new ValueNotifier(false);

  readonly #setup: ChatListSetup;
  readonly #actions: ChatRowActions;
  readonly #pump?: ChatMosaicPump;
  readonly #subscriptions: readonly Unsubscribe[];

  readonly #rows = new Map<string, ValueNotifier<ChatRowVm>>();
  /** The channels of the rows in display order, as of the last rebuild. */
  #order: readonly string[] = [];
  /** The channel that stands for the chats with all guide agents. */
  #guideRepId: string | undefined;
  /** The date of the last full rebuild: rows tell their times relative to it. */
  #day = '';

  #allDirty = true;
  readonly #dirtyChannels = new Set<string>();
  readonly #dirtyMembers = new Set<string>();
  #foreground = true;
  #scheduled = false;
  #disposed = false;

  constructor(setup: ChatListSetup) {
    this.#setup = setup;
    this.#actions = new ChatRowActions(setup);
    const { channels, myAgents, presence, cards, members, mosaics } = setup;
    const channelsChanged = (ids: Iterable<string>) => this.#mark(this.#dirtyChannels, ids);
    const membersChanged = (ids: Iterable<string>) => this.#mark(this.#dirtyMembers, ids);
    const subscriptions = [
      channels.rowChanges.listen((id) =>
        id === undefined ? this.markAll() : channelsChanged([id]),
      ),
      channels.rowSetChanges.listen(channelsChanged),
      myAgents.changes.listen(() => this.markAll()),
      channels.hiddenChannels.listen((id) => this.#deselect(id)),
      presence.idChanges.listen((id) => membersChanged([id])),
      presence.batchChanges.listen(membersChanged),
      presence.busyChannelChanges.listen(channelsChanged),
      this.selected.listen((now, before) =>
        channelsChanged([before, now].flatMap((chat) => chat?.channelId ?? [])),
      ),
    ];
    if (cards) subscriptions.push(cards.changes.listen(membersChanged));
    if (members) subscriptions.push(members.changes.listen((id) => channelsChanged([id])));
    if (mosaics) {
      subscriptions.push(
        mosaics.changes.listen((ids) => {
          // To ask about the agents is to follow them: they may be at work in the group.
          for (const agentId of [...ids].flatMap((id) => mosaics.agentIdsOf(id))) {
            presence.agentStatusOf(agentId);
          }
          channelsChanged(ids);
        }),
      );
      this.#pump = new ChatMosaicPump({
        directory: mosaics,
        keys: () => this.keys.value,
        rowOf: (key) => this.#rows.get(key)?.value,
      });
    }
    this.#subscriptions = subscriptions;
    this.#flush();
  }

  rowOf(key: string): ValueListenable<ChatRowVm> | undefined {
    return this.#rows.get(key);
  }

  /** The view tells which rows are on screen: their group avatars are completed first. */
  rowShown(key: string): void {
    this.#pump?.rowShown(key);
  }

  rowHidden(key: string): void {
    this.#pump?.rowHidden(key);
  }

  setForeground(foreground: boolean): void {
    const isDirty = this.#allDirty || this.#dirtyChannels.size + this.#dirtyMembers.size > 0;
    this.#foreground = foreground;
    if (isDirty) this.#schedule();
  }

  /** Rows tell their times relative to it. */
  setToday(today: number): void {
    if (new Date(today).toDateString() !== this.#day) this.markAll();
  }

  /** Something changed that any row may show. */
  markAll(): void {
    this.#allDirty = true;
    this.#schedule();
  }

  /** What has changed shows at once, and not only soon. */
  showNow(): void {
    if (!this.#disposed && this.#foreground) this.#flush();
  }

  /** The row actions answer whether the server agreed; what showed before is then restored. */
  async hideChannel(channelId: string): Promise<boolean> {
    const hidden = await this.#actions.hide(channelId);
    if (hidden && !this.#disposed) {
      this.#deselect(channelId);
      // Not only soon: somebody who writes until then would bring back the very row that is on its way out.
      this.#flush();
    }
    return hidden;
  }

  toggleMute(channelId: string): Promise<boolean> {
    return this.#actions.toggleMute(channelId);
  }

  togglePin(channelId: string): Promise<boolean> {
    return this.#actions.togglePin(channelId);
  }

  /** What is known of a member of a channel, without asking the server. */
  memberProfileOf(channelId: string, userId: string): ChatMemberProfile | undefined {
    const { myId, myProfile, cards, members, mosaics } = this.#setup;
    if (userId === myId()) return myProfile();
    const card = cards?.peek(userId);
    if (card) {
      const { remark, name, avatar, memberType } = card;
      return { name: remark || name, avatar: avatar || undefined, isAgent: memberType === 'agent' };
    }
    const member = members?.memberOf(channelId, userId);
    if (member) return { ...member, isAgent: member.memberType === 'agent' };
    const tile = mosaics?.memberOf(channelId, userId);
    return (
      tile && { name: tile.displayName, avatar: tile.avatar, isAgent: tile.memberType === 'agent' }
    );
  }

  dispose(): void {
    this.#disposed = true;
    this.#pump?.dispose();
    for (const end of this.#subscriptions) end();
    for (const row of this.#rows.values()) row.dispose();
    this.#rows.clear();
    for (const notifier of [this.keys, this.selected, this.openSwipe, this.loaded])
      notifier.dispose();
  }

  #deselect(channelId: string): void {
    if (this.selected.value?.channelId === channelId) this.selected.value = undefined;
  }

  #mark(dirty: Set<string>, ids: Iterable<string>): void {
    for (const id of ids) dirty.add(id);
    this.#schedule();
  }

  #schedule(): void {
    if (this.#scheduled || this.#disposed || !this.#foreground) return;
    this.#scheduled = true;
    this.#setup.schedule(() => {
      this.#scheduled = false;
      if (!this.#disposed && this.#foreground) this.#flush();
    });
  }

  #flush(): void {
    const day = new Date().toDateString();
    if (day !== this.#day) this.#allDirty = true;
    if (this.#allDirty || !this.#rebuildDirty()) this.#rebuildAll();
    this.#day = day;
    this.#allDirty = false;
    this.#dirtyChannels.clear();
    this.#dirtyMembers.clear();
    this.loaded.value = this.#setup.channels.syncSettled;
    this.#pump?.poke();
  }

  #rebuildAll(): void {
    const inputs = this.#inputs();
    const rows = ChatRowVmBuilder.build(inputs);
    this.#guideRepId = ChatRowVmBuilder.guideRepIdOf(inputs);
    this.#order = rows.map((row) => row.channelId);
    for (const row of rows) this.#put(row);
    const keys = rows.map((row) => row.key);
    const live = new Set(keys);
    for (const key of [...this.#rows.keys()]) if (!live.has(key)) this.#drop(key);
    this.keys.value = keys;
  }

  /** Places and builds only the rows that were marked. False when that is not enough. */
  #rebuildDirty(): boolean {
    const inputs = this.#inputs();
    const index = new Map(inputs.channels.map((row, i) => [row.id, i]));
    const dirty = this.#dirtyRows(inputs.channels);
    if (dirty.size === 0) return true;
    if ([...dirty].some((id) => inputs.guideChannelIds.has(id)) && !this.#pickGuide(inputs, dirty))
      return false;

    const place = ({ id }: ChannelSummary) => index.get(id) ?? 0;
    const order: ChannelSummary[] = [];
    for (const id of this.#order) {
      if (dirty.has(id)) continue;
      const row = inputs.channels[index.get(id) ?? -1];
      if (!row) return false;
      order.push(row);
    }
    for (const id of dirty) {
      const row = inputs.channels[index.get(id) ?? -1];
      const isShown = id === this.#guideRepId || !inputs.guideChannelIds.has(id);
      if (row && isShown) insert(order, row, (a, b) => compareForList(a, b) || place(a) - place(b));
      else this.#drop(id);
    }

    const keys = order.map((row, i) => {
      const key = row.id === this.#guideRepId ? guideRowKey : row.id;
      const edge = ChatRowVmBuilder.edgeOf(row, order[i - 1]);
      const shown = this.#rows.get(key)?.value;
      if (dirty.has(row.id) || shown?.divider !== edge.divider || shown.pinEnd !== edge.pinEnd) {
        this.#put(ChatRowVmBuilder.buildRow(inputs, row, edge, this.#guideRepId));
      }
      return key;
    });
    this.#order = order.map((row) => row.id);
    this.keys.value = keys;
    return true;
  }

  /** The row of the guide agents changes with each of their chats, and may now stand for another one. */
  #pickGuide(inputs: ChatRowVmInputs, dirty: Set<string>): boolean {
    const before = this.#guideRepId;
    this.#guideRepId = ChatRowVmBuilder.guideRepIdOf(inputs);
    if (before === undefined || this.#guideRepId === undefined) return false;
    dirty.add(before).add(this.#guideRepId);
    return true;
  }

  /** The marked channels, and the direct chats with the marked members. */
  #dirtyRows(channels: readonly ChannelSummary[]): Set<string> {
    const chats = channels.filter(
      ({ peerId }) => peerId !== undefined && this.#dirtyMembers.has(peerId),
    );
    return new Set([...this.#dirtyChannels, ...chats.map(({ id }) => id)]);
  }

  #put(row: ChatRowVm): void {
    const known = this.#rows.get(row.key);
    if (known) known.value = row;
    else this.#rows.set(row.key, new ValueNotifier(row, sameValue));
  }

  #drop(key: string): void {
    this.#rows.get(key)?.dispose();
    this.#rows.delete(key);
  }

  #inputs(): ChatRowVmInputs {
    const { channels, myAgents, presence, cards, mosaics, myId } = this.#setup;
    const { guides } = myAgents;
    return {
      channels: channels.channels,
      guideChannelIds: guides.length > 1 ? myAgents.guideChannelIds : new Set(),
      guideAgents: guides,
      myId: myId(),
      humanStateOf: (id) => presence.humanStateOf(id),
      agentStatusOf: (id) => presence.agentStatusOf(id),
      isMentioned: (id) => channels.isMentioned(id),
      selectedId: this.selected.value?.channelId,
      draftOf: (id) => channels.draftOf(id),
      failedOf: (id) => channels.failedOf(id),
      isAgentMember: (id) => cards?.isAgent(id),
      nameOf: (id) => cards?.nameOf(id) ?? myAgents.get(id)?.name,
      memberProfileOf: (channelId, userId) => this.memberProfileOf(channelId, userId),
      mosaicIdsOf: (id, count) => mosaics?.idsOf(id, count),
      busyHereAgentsOf: (id) => presence.busyHereAgentsOf(id),
    };
  }
}

/** Inserts into a sorted list, by halving. */
function insert<T>(list: T[], item: T, compare: (a: T, b: T) => number): void {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (compare(list[middle] as T, item) < 0) low = middle + 1;
    else high = middle;
  }
  list.splice(low, 0, item);
}
