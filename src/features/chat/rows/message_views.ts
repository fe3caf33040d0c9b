import type { ComponentType } from 'react';
import type { Listenable } from '../../../core/notifier';
import type { KelvoCardPayload } from '../../../protocol/card_payloads';
import type { Message } from '../../../protocol/message';
import type { ChatBerrDisposals } from '../model/chat_berr_disposals';
import type { ChatMessageVm } from '../model/chat_item_vms';
import type { ChatViewController } from '../model/chat_view_controller';
import type { ChatWriting } from '../model/chat_writing';

/** What message rows need of the open chat; the page's `ChatViewController` has it. */
export type ChatOfRows = Pick<
  ChatViewController,
  | 'isDm'
  | 'memberId'
  | 'peerId'
  | 'sessionProjectName'
  | 'displayNameOf'
  | 'menuGroupsFor'
  | 'applyPeerModel'
> & {
  readonly messageRows: { messageOf(key: string): Message | undefined };
  readonly writing: Pick<ChatWriting, 'retry' | 'discard'>;
  readonly billing: Pick<ChatBerrDisposals, 'applyBerrSwitched' | 'resendBerrTrigger'>;
  /** Tells when `isDm` becomes known. */
  readonly header: Listenable;
};

/** Messages that are more than words. */
export type ChatAttachmentKind = 'image' | 'music' | 'sound' | 'video' | 'file';
export type ChatCardKind = Exclude<KelvoCardPayload['cardType'], 'system'> | 'inputRequest';

/**
 * The views of such messages. The row puts them beside the sender's avatar and leaves taps to them; what they
 * need of the page they get from `useChatPage()`. A kind without a view shows as a quiet line.
 */
export type ChatMessageViews = {
  readonly [kind in ChatAttachmentKind | ChatCardKind]?: ComponentType<ChatMessageViewProps>;
} & {
  /** It offers a way out, which leads through the chat. */
  readonly billingError?: ComponentType<ChatMessageViewProps & { readonly chat: ChatOfRows }>;
};

export interface ChatMessageViewProps {
  readonly vm: ChatMessageVm;
}

/** What a row is given besides its message. */
export interface ChatMessageSetting {
  readonly chat: ChatOfRows;
  readonly views: ChatMessageViews;
  /** Asked once, when the row is first shown: whether its text comes in block by block. */
  readonly claimBlocks?: () => boolean;
  /** Opens what waits for the member's decision, that of this message first. */
  readonly onOpenDecisions?: (messageId: string) => void;
}

export function attachmentKindOf({ msgType, media }: Message): ChatAttachmentKind | undefined {
  if (msgType === 'image') return 'image';
  if (msgType !== 'file') return undefined;
  const role = media?.mediaMeta?.role;
  if (role === 'music' || role === 'instrumental') return 'music';
  const mime = media?.mime ?? '';
  if (mime.startsWith('audio/')) return 'sound';
  return mime.startsWith('video/') ? 'video' : 'file';
}
