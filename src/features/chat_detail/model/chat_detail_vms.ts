import type { AgentModelView } from '../../../protocol/model';
import type { ChatAccentColor, ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import type { ChatDetailDanger, ChatLimit } from './chat_detail_rules';

/** What the page shows of the chat itself. */
export interface ChatDetailVm {
  readonly isDm: boolean;
  /** Of a group. */
  readonly name: string;
  readonly announcement?: string;
  readonly memberCount: number;
  readonly pinned: boolean;
  readonly muted: boolean;
  readonly danger: ChatDetailDanger;
  readonly notice: ChatLimit;
  /** There is an agent whose conversation the member can have begin anew. */
  readonly canReset: boolean;
  /** The member created the group. */
  readonly isCreator: boolean;
}

/** The other member of a direct chat. */
export interface ChatDmHeadVm {
  readonly peerId: string;
  readonly name: string;
  readonly isAgent: boolean;
  readonly accent: ChatAccentColor;
  readonly glyph: string;
  readonly avatarUrl?: string;
  /** "@" and the account; empty as long as that is not known. */
  readonly handle: string;
  readonly dot: ChatPresenceDot;
  readonly statusText: string;
  /** What they say of themselves; an agent's title. */
  readonly bio?: string;
  readonly deactivated: boolean;
}

/** A member of a group, in its mosaic, its grid and its list. */
export interface ChatDetailMemberCellVm {
  readonly id: string;
  readonly name: string;
  readonly isAgent: boolean;
  readonly accent: ChatAccentColor;
  readonly glyph: string;
  readonly avatarUrl?: string;
  readonly dot: ChatPresenceDot;
  readonly account: string;
  readonly isCreator: boolean;
}

/** The model of the agent that the chat is with. */
export interface ChatDetailModelVm {
  /** None while it is on its way. */
  readonly model?: AgentModelView;
  /** The agent is the member's own. */
  readonly isOwner: boolean;
}
