import * as TimeStampUtil from '../../../core/time_stamp_util';
import type { PickedMediaFile } from '../../../data/media/media_capture_gateway';
import type { Message } from '../../../protocol/message';
import type { AgentModelView } from '../../../protocol/model';
import * as ChatBillingErrorRule from './chat_billing_error_rule';
import type { ChatStopTargetVm } from './chat_item_vms';
import * as ChatMessageMenuRule from './chat_message_menu_rule';
import { peerIdOf } from './chat_people';
import * as ChatTargets from './chat_targets';
import { ChatViewState } from './chat_view_state';

/** Larger pictures are sent as files. */
const largestImage = 52_428_800;

interface OutgoingWords {
  readonly text: string;
  readonly mentions?: readonly string[];
  readonly replyToId?: string;
}

/**
 * One open chat: what it shows, and what the member can do in it. The page makes one for its channel and
 * disposes it. All that is sent shows at once, and leaves the messages around one far back.
 */
export class ChatViewController extends ChatViewState {
  // Writing. A send gives the local id of the message; undefined when nothing was sent.

  send({ text, mentions, replyToId }: OutgoingWords): string | undefined {
    const { channelId } = this;
    const { messages, channels, sendQueue } = this.setup;
    const words = text.trim();
    if (!words) return undefined;
    messages.exitWindow(channelId);
    const localId = sendQueue.send({ channelId, text: words, mentions, replyToId });
    if (localId) channels.setDraft(channelId, '');
    return localId;
  }

  sendImage(image: PickedMediaFile, caption?: OutgoingWords): string | undefined {
    const { channelId } = this;
    this.setup.messages.exitWindow(channelId);
    const msgType = image.file.size <= largestImage ? 'image' : 'file';
    return this.setup.sendQueue.sendMedia({
      ...image,
      ...caption,
      channelId,
      msgType,
      capWarm: true,
    });
  }

  sendVoice(sound: File): string | undefined {
    const { channelId } = this;
    this.setup.messages.exitWindow(channelId);
    return this.setup.sendQueue.sendMedia({
      channelId,
      file: sound,
      name: sound.name,
      msgType: 'file',
    });
  }

  /** Sends a failed message again. */
  retry(messageId: string): void {
    this.setup.sendQueue.retry(this.channelId, messageId);
  }

  get initialDraft(): string {
    return this.setup.channels.draftOf(this.channelId);
  }

  saveDraft(text: string): void {
    this.setup.channels.setDraft(this.channelId, text.trim() ? text : '');
  }

  /** What a long press offers, group by group; `mediaReady`: the file can be had from the cache. */
  menuGroupsFor(message: Message, mediaReady: boolean) {
    return ChatMessageMenuRule.groupsFor({
      message,
      mediaReady,
      isDm: this.isDm,
      isMine: message.senderId === this.memberId,
      peerIsAgent: this.peerIsAgent,
      nowMs: TimeStampUtil.nowMs(),
    });
  }

  // Billing errors

  /** The agent has another model now. Answers what the member can do about the message that failed. */
  applyBerrSwitched(
    messageId: string,
    modelName: string | undefined,
  ): ChatBillingErrorRule.ChatBerrTrigger['kind'] {
    const messages = this.setup.messages.viewMessagesOf(this.channelId);
    const error = messages.find(({ id }) => id === messageId);
    if (!error) return 'none';
    const isGroup = !this.isDm;
    const chat = { isGroup, myId: this.memberId, messages };
    const trigger = ChatBillingErrorRule.resolveTrigger(error, chat);
    this.disposals.set(messageId, { kind: 'switched', modelName, trigger });
    this.markAll();
    return trigger.kind;
  }

  /** Sends the message that failed once more; gives its local id. */
  resendBerrTrigger(messageId: string): string | undefined {
    const disposal = this.disposals.get(messageId);
    if (disposal?.kind !== 'switched' || disposal.trigger.kind !== 'resend') return undefined;
    const localId = this.send(disposal.trigger);
    if (!localId) return undefined;
    this.disposals.set(messageId, { ...disposal, kind: 'resent' });
    this.markAll();
    return localId;
  }

  // People

  get memberId(): string | undefined {
    return this.setup.auth.value.memberId;
  }

  /** The other member of a direct chat. */
  get peerId(): string | undefined {
    return peerIdOf(this.#row, this.memberId);
  }

  get peerIsAgent(): boolean {
    const { peerId } = this;
    return peerId !== undefined && this.sources.people.isAgentPeer(peerId);
  }

  /** The project whose session the chat shows. */
  get sessionProjectName(): string | undefined {
    return this.setup.sessions.projectNameOf(this.channelId);
  }

  /** Whoever learns of the peer's model has the header show it. */
  applyPeerModel(peerId: string, { modelState, modelName }: AgentModelView): void {
    if (peerId !== this.peerId) return;
    this.modelName = modelState === 'ok' ? modelName : undefined;
    this.markAll();
  }

  avatarUrlOf(userId: string): string | undefined {
    return this.sources.people.avatarOf(userId);
  }

  displayNameOf(userId: string, fallback?: string): string {
    return this.sources.people.displayNameOf(userId, fallback);
  }

  /** Agents whose work for the chat the member can stop. */
  stopTargetIds(): readonly string[] {
    return ChatTargets.stopTargetIds(this.sources, this.#row);
  }

  stopTargetVms(): readonly ChatStopTargetVm[] {
    return this.stopTargetIds().map((id) => ChatTargets.stopTargetVm(this.sources, id));
  }

  /** Agents whose context of the chat the member can rebuild. */
  resetTargetIds(isAgent?: (userId: string) => boolean): readonly string[] {
    return ChatTargets.resetTargetIds(this.sources, this.#row, isAgent);
  }

  resetTargetVms(ids: readonly string[]): readonly ChatStopTargetVm[] {
    return ids.map((id) => ChatTargets.resetTargetVm(this.sources, id));
  }

  get #row() {
    return this.setup.channels.channelOf(this.channelId);
  }
}
