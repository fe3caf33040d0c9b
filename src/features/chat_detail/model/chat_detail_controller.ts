import * as GlyphUtil from '../../../core/glyph_util';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import { answerOrRead } from '../../../data/answer_once';
import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import type { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import type { ChannelRepository, GroupTexts } from '../../../data/channels/channel_repository';
import type { UserCardCache } from '../../../data/channels/user_card_cache';
import { isOther } from '../../../data/kept_edits';
import type { OwnReads } from '../../../data/link/steady_reads';
import type { PresenceRepository } from '../../../data/people/presence_repository';
import type { ProjectPagedList } from '../../../data/project_paged_list';
import type { ChannelSummary } from '../../../protocol/channel';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import type { AgentModelView } from '../../../protocol/model';
import type { UserDetailResult } from '../../../protocol/user_detail';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import { agentWorkOf } from '../../chat/model/agent_work_text';
import type { ChatViewController } from '../../chat/model/chat_view_controller';
import * as ChatDetailRules from './chat_detail_rules';
import type {
  ChatDetailMemberCellVm,
  ChatDetailModelVm,
  ChatDetailVm,
  ChatDmHeadVm,
} from './chat_detail_vms';

type Chat = Pick<
  ChatViewController,
  | 'channelId'
  | 'memberId'
  | 'peerId'
  | 'peerIsAgent'
  | 'avatarUrlOf'
  | 'resetTargetIds'
  | 'applyPeerModel'
>;

interface ChatDetailSetup {
  /** The open chat. What it shows waits while a page covers it: only what it looks up is asked of it. */
  readonly chat: Chat;
  readonly channels: ChannelRepository;
  readonly members: ChannelMemberDirectory;
  readonly presence: PresenceRepository;
  readonly contacts: {
    readonly changes: Listenable;
    readonly cards: Pick<UserCardCache, 'peek'>;
  };
  readonly client: Pick<
    KelvoRestClient,
    'fetchUserDetail' | 'getAgent' | 'renameGroup' | 'setAnnouncement' | 'fetchChannelBatch'
  >;
  readonly reads: OwnReads;
}

const noMembers: readonly ChatDetailMemberCellVm[] = [];
const modelFacts = [
  'modelRef',
  'modelName',
  'modelProvider',
  'vendorId',
  'modelState',
  'modelManaged',
  'ownerId',
] as const;

/** What the information page of one chat shows, as it is now, and the changes that a group allows. */
export class ChatDetailController {
  /** Undefined once the chat is no longer the member's. */
  readonly vm = new ValueNotifier<ChatDetailVm | undefined>(undefined, sameValue);
  /** The member has left the group, or was removed from it. */
  readonly hasLeft = new ValueNotifier(false);
  /** The creator first. */
  readonly members = new ValueNotifier(noMembers, sameValue);
  readonly dmHead = new ValueNotifier<ChatDmHeadVm | undefined>(undefined, sameValue);
  readonly modelVm = new ValueNotifier<ChatDetailModelVm | undefined>(undefined, sameModel);
  /** Where a group's members come from, page by page. */
  readonly memberPages?: ProjectPagedList<ChannelMemberLite>;
  readonly #setup: ChatDetailSetup;
  readonly #subscriptions: readonly Unsubscribe[];
  #peer?: UserDetailResult;
  #scheduled = false;
  #disposed = false;
  #modelRequested = false;
  #creatorLookedUp = false;

  constructor(setup: ChatDetailSetup) {
    this.#setup = setup;
    const { chat, channels, members, presence, contacts } = setup;
    const { channelId } = chat;
    const schedule = () => this.#scheduleRebuild();
    const subscriptions = [
      channels.changes.listen(schedule),
      presence.changes.listen(schedule),
      contacts.changes.listen(schedule),
      members.changes.listen((id) => {
        if (id === channelId) schedule();
      }),
    ];
    if (this.#row?.channelType === 'group') {
      this.memberPages = members.pagesOf(channelId);
      subscriptions.push(
        this.memberPages.listen(() => {
          this.#lookUpCreator();
          schedule();
        }),
      );
      members.openSettings(channelId);
    }
    this.#subscriptions = subscriptions;
    this.#rebuild();
    this.#warmUp();
  }

  get channelId(): string {
    return this.#setup.chat.channelId;
  }

  /** Fails with the server's error. The new name shows after `delay`, once whoever gave it has left their page. */
  async renameGroup(name: string, delay: number): Promise<void> {
    const { client, channels, chat } = this.#setup;
    const { channelId, memberId: userId = '' } = chat;
    const renaming = this.#changed(
      client.renameGroup({ channelId, userId, name }),
      (group) => !isOther(group.name, name),
    );
    const stored = await channels.late.ask(renaming.then((group) => ({ name: group.name })));
    const apply = () => channels.applyStoredText(channelId, stored);
    if (delay > 0) setTimeout(apply, delay);
    else apply();
  }

  /** Fails with the server's error. */
  async setAnnouncement(text: string): Promise<void> {
    const { client, channels, chat } = this.#setup;
    const { channelId } = chat;
    const telling = this.#changed(
      client.setAnnouncement(channelId, text),
      ({ announcement = '' }) => !isOther(announcement, text),
    );
    const stored = await channels.late.ask(
      telling.then(({ announcement, announcementTs }) => ({
        announcement: announcement || undefined,
        announcementTs,
      })),
    );
    channels.applyStoredText(channelId, stored);
  }

  /** The agent has another model now. */
  applyModelUpdate(model: AgentModelView): void {
    if (this.#disposed) return;
    const { chat } = this.#setup;
    const isOwner = model.ownerId !== undefined && model.ownerId === chat.memberId;
    this.modelVm.value = { model, isOwner };
    if (chat.peerId) chat.applyPeerModel(chat.peerId, model);
  }

  dispose(): void {
    this.#disposed = true;
    for (const end of this.#subscriptions) end();
    if (this.memberPages) this.#setup.members.closeSettings(this.#setup.chat.channelId);
    const { vm, hasLeft, members, dmHead, modelVm } = this;
    for (const notifier of [vm, hasLeft, members, dmHead, modelVm]) notifier.dispose();
  }

  /** The texts of the group after a change; they are read where its answer got lost. */
  #changed(change: Promise<GroupTexts>, isDone: (now: GroupTexts) => boolean): Promise<GroupTexts> {
    const { client, chat } = this.#setup;
    const { channelId, memberId = '' } = chat;
    const read = async () => (await client.fetchChannelBatch(memberId, [channelId])).channels[0];
    return answerOrRead(change, read, isDone);
  }

  get #row(): ChannelSummary | undefined {
    return this.#setup.channels.channelOf(this.#setup.chat.channelId);
  }

  #scheduleRebuild(): void {
    if (this.#scheduled || this.#disposed) return;
    this.#scheduled = true;
    queueMicrotask(() => {
      this.#scheduled = false;
      if (!this.#disposed) this.#rebuild();
    });
  }

  #rebuild(): void {
    const row = this.#row;
    this.hasLeft.value = this.#setup.channels.hasLeft(this.#setup.chat.channelId);
    if (!row) {
      // The rest stays: the page leaves the screen as it was.
      this.vm.value = undefined;
      return;
    }
    const isDm = row.channelType === 'dm';
    const notice = this.#limitOf(row);
    this.vm.value = this.#vmOf(row, notice);
    this.dmHead.value = isDm ? this.#dmHeadOf(row, notice) : undefined;
    this.members.value = isDm ? noMembers : this.#cellsOf(row);
  }

  #vmOf(row: ChannelSummary, notice: ChatDetailRules.ChatLimit): ChatDetailVm {
    const { chat, members } = this.#setup;
    const { announcement, memberCount, pinned, muted } = row;
    const isDm = row.channelType === 'dm';
    const agents = members.agentsOf(chat.channelId);
    const agentIds = agents && new Set(agents.map(({ id }) => id));
    const resetTargets = chat.resetTargetIds(agentIds && ((id) => agentIds.has(id)));
    const creatorId = row.creatorId ?? this.memberPages?.items[0]?.id;
    return {
      isDm,
      name: isDm ? '' : row.name,
      announcement,
      memberCount,
      pinned,
      muted,
      danger: ChatDetailRules.dangerOf(row, chat.memberId),
      notice,
      canReset: resetTargets.length > 0,
      isCreator: !isDm && creatorId !== undefined && creatorId === chat.memberId,
    };
  }

  #limitOf(row: ChannelSummary): ChatDetailRules.ChatLimit {
    const { chat, presence } = this.#setup;
    if (row.status === 'dissolved') return 'dissolved';
    if (row.channelType !== 'dm') return 'none';
    if (row.peerDeactivated) return 'peerDeactivated';
    const { peerId, peerIsAgent } = chat;
    const isDisabled =
      peerId !== undefined && peerIsAgent && presence.agentStatusOf(peerId)?.state === 'disabled';
    return isDisabled ? 'peerDisabled' : 'none';
  }

  #dmHeadOf(row: ChannelSummary, notice: ChatDetailRules.ChatLimit): ChatDmHeadVm | undefined {
    const { chat, contacts } = this.#setup;
    const { peerId, peerIsAgent: isAgent } = chat;
    if (!peerId) return undefined;
    const name = row.remark || row.name;
    // What is known already need not come later and move the rows below.
    const { account, title } = this.#peer?.user ?? contacts.cards.peek(peerId) ?? {};
    return {
      peerId,
      name,
      isAgent,
      accent: accentOf(peerId, isAgent),
      glyph: glyphOf(name),
      avatarUrl: row.avatar || chat.avatarUrlOf(peerId),
      handle: account ? `@${account}` : '',
      ...(isAgent ? this.#agentPresence(peerId) : this.#humanPresence(peerId)),
      bio: (isAgent ? title : this.#peer?.signature) || undefined,
      deactivated: notice === 'peerDeactivated',
    };
  }

  #humanPresence(userId: string): Pick<ChatDmHeadVm, 'dot' | 'statusText'> {
    const isOnline = this.#setup.presence.humanStateOf(userId) === 'online';
    return isOnline ? { dot: 'on', statusText: '在线' } : { dot: 'idle', statusText: '离线' };
  }

  #agentPresence(agentId: string): Pick<ChatDmHeadVm, 'dot' | 'statusText'> {
    const { chat, presence } = this.#setup;
    const { shown, text } = agentWorkOf(presence.agentStatusOf(agentId), chat.channelId);
    return { dot: agentDots[shown] ?? 'busy', statusText: text };
  }

  #cellsOf({ creatorId }: ChannelSummary): readonly ChatDetailMemberCellVm[] {
    const { chat, members } = this.#setup;
    const loaded = this.memberPages?.items ?? [];
    if (loaded.length === 0) return noMembers;
    const isLoaded = loaded.some(({ id }) => id === creatorId);
    const creator =
      creatorId && !isLoaded ? members.memberOf(chat.channelId, creatorId) : undefined;
    const all = creator ? [creator, ...loaded] : loaded;
    return ChatDetailRules.creatorFirst(all, creatorId, ({ id }) => id).map((member) => {
      const { id, name, avatar, account } = member;
      const isAgent = member.memberType === 'agent';
      const { dot } = isAgent ? this.#agentPresence(id) : this.#humanPresence(id);
      return {
        id,
        name,
        isAgent,
        accent: accentOf(id, isAgent),
        glyph: glyphOf(name),
        avatarUrl: avatar || chat.avatarUrlOf(id),
        dot,
        account,
        isCreator: id === creatorId,
      };
    });
  }

  /** Whoever cannot be read yet is shown by what the stores know. */
  #warmUp(): void {
    void this.memberPages?.refresh();
    const { chat, client } = this.#setup;
    const { peerId } = chat;
    if (!peerId) return;
    if (chat.peerIsAgent) this.#loadModel(peerId);
    this.#read(async () => {
      const peer = await client.fetchUserDetail(peerId);
      if (this.#disposed) return;
      this.#peer = peer;
      if (peer.user.memberType === 'agent') this.#loadModel(peerId);
      this.#scheduleRebuild();
    });
  }

  #loadModel(agentId: string): void {
    if (this.#modelRequested) return;
    this.#modelRequested = true;
    this.modelVm.value = { isOwner: false };
    this.#read(async () => {
      try {
        this.applyModelUpdate(await this.#setup.client.getAgent(agentId));
      } catch (error) {
        // Its row stays where it is while another try may fill it.
        const isFinal = error instanceof KelvoApiError && error.isFinal;
        if (isFinal && !this.#disposed) this.modelVm.value = undefined;
        throw error;
      }
    });
  }

  /** Tries again until it works, or the page has gone. */
  #read(read: () => Promise<void>): void {
    void this.#setup.reads.readFor(read, async () => {
      if (!this.#disposed) await read();
    });
  }

  /** The creator leads the members, however far down the server's list they are. */
  #lookUpCreator(): void {
    const { chat, members } = this.#setup;
    const creatorId = this.#row?.creatorId;
    if (this.#creatorLookedUp || !this.memberPages?.loaded || !creatorId) return;
    if (this.memberPages.items.some(({ id }) => id === creatorId)) return;
    if (members.memberOf(chat.channelId, creatorId)) return;
    this.#creatorLookedUp = true;
    void members.lookup(chat.channelId, creatorId);
  }
}

/** Whatever else an agent does, it is at work. */
const agentDots: Readonly<Record<string, ChatPresenceDot>> = {
  off: 'idle',
  disabled: 'disabled',
  free: 'on',
};

function glyphOf(name: string): string {
  return GlyphUtil.glyphOf(name) || '?';
}

/** What else the agent's record says, such as of its computer, does not show. */
function sameModel(a: ChatDetailModelVm | undefined, b: ChatDetailModelVm | undefined): boolean {
  if (!a || !b) return a === b;
  if (!a.model || !b.model) return a.model === b.model;
  const [old, now] = [a.model, b.model];
  return a.isOwner === b.isOwner && modelFacts.every((fact) => old[fact] === now[fact]);
}
