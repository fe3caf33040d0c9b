import type { SendState } from '../../../data/messages/unsent_messages';
import type { Message } from '../../../protocol/message';
import type { ChatAccentColor, ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import type { BerrKind, ChatBerrTrigger } from './chat_billing_error_rule';

/** All that the conversation screen shows, worked out beforehand. Compared with `sameValue`. */

type ChatSenderKind = 'me' | 'agent' | 'human';

/** One message of the list. */
export interface ChatMessageVm {
  readonly message: Message;
  readonly senderKind: ChatSenderKind;
  readonly accent: ChatAccentColor;
  /** Stands in for the sender's picture. */
  readonly glyph: string;
  readonly avatarUrl?: string;
  /** Follows closely on another one of the same sender. */
  readonly folded: boolean;
  /** When it was sent, as in 09:30. */
  readonly timeText: string;
  /** Of the member's own, until the server has confirmed it. */
  readonly sendState?: SendState;
  /** Says who took the message back; shown in its place. */
  readonly recallText?: string;
  /** What the member wrote and took back, to be written anew. */
  readonly reEditText?: string;
  /** Whom the text mentions, name by name as `mentionIds`; "所有人" has the id "all". */
  readonly mentionNames: readonly string[];
  readonly mentionIds: readonly string[];
  /** What the coordinator of a mission card does; "none" on every other message. */
  readonly presenceDot: ChatPresenceDot;
  /** The member was brought here and is to see where. */
  readonly located: boolean;
  readonly berr?: ChatBerrVm;
  /** Pictures of the people on a card, by member id. */
  readonly cardAvatars: ReadonlyMap<string, string>;
}

/** An agent's message that says the credits are used up. */
export interface ChatBerrVm {
  readonly kind: BerrKind;
  /** The failure still stands: the member is offered a way out. */
  readonly isActive: boolean;
  readonly disposal?: ChatBerrDisposal;
}

/** What the member has done about a billing error. */
export interface ChatBerrDisposal {
  /** Chose another model for the agent; then sent the failed message again. */
  readonly kind: 'switched' | 'resent';
  readonly modelName?: string;
  readonly trigger: ChatBerrTrigger;
}

/** An agent that is at work for this chat and has not begun its reply. */
export interface ChatThinkingVm {
  readonly agentId: string;
  readonly name: string;
  readonly accent: ChatAccentColor;
  readonly glyph: string;
  readonly avatarUrl?: string;
  /** Follows closely on a message of the same agent. */
  readonly folded: boolean;
}

/** An agent's background work that belongs to this chat. */
export interface ChatBgWorkVm {
  readonly agentId: string;
  /** Absent in a direct chat. */
  readonly name?: string;
  readonly text: string;
  readonly startedAt: number;
}

/** An agent to choose: whose work to stop, whose context to rebuild. */
export interface ChatStopTargetVm {
  readonly agentId: string;
  readonly name: string;
  readonly accent: ChatAccentColor;
  readonly glyph: string;
  readonly avatarUrl?: string;
  /** What the agent does; may be empty. */
  readonly detail: string;
}

export interface ChatHeaderVm {
  readonly title: string;
  readonly isAgent: boolean;
  readonly accent: ChatAccentColor;
  /** Of the project that the group is bound to. */
  readonly projectName?: string;
  readonly subtitle: string;
  readonly dot: ChatPresenceDot;
  readonly isMyAgent: boolean;
  readonly isGroup: boolean;
}

type ChatNoticeKind =
  | 'none'
  | 'peerDeactivated'
  | 'dissolved'
  /** The member is no longer in the group. */
  | 'left'
  | 'peerDisabled'
  | 'hostUnplaced'
  | 'hostOffline';

/** Why the chat can't be written to, or why nobody will answer soon. `noticeText` words it. */
export interface ChatNoticeVm {
  readonly kind: ChatNoticeKind;
  /** The agent's computer, of "hostOffline"; may be empty. */
  readonly hostName: string;
}

/** How the list changed, for scrolling and for the arrival of rows. */
export interface ChatViewDelta {
  /** "append": a message was added; "patch": one changed in its place; "reset": all may differ. */
  readonly type: 'reset' | 'append' | 'patch';
  readonly messageId?: string;
  /** The member wrote the message that was added. */
  readonly appendedIsMine: boolean;
  /** Of a "reset": how many messages of others came while the chat was out of sight. */
  readonly missed?: number;
}

/** Loading the page of history above the first message. */
export type ChatOlderState = 'idle' | 'loading' | 'failed';

/** "superseded": the member has asked for another message since. */
export type ChatLocateOutcome = 'located' | 'failed' | 'superseded';
