export type ChatAvatarKind = 'human' | 'agent' | 'group';
/** People are red or amber, agents cobalt or teal; see `accentOf`. */
export type ChatAccentColor = 'red' | 'amber' | 'cobalt' | 'teal';
export type ChatPresenceDot = 'none' | 'on' | 'busy' | 'idle' | 'disabled';
/** A muted chat shows a dot in place of the number. */
export type ChatBadgeKind = 'none' | 'dot' | 'num';
/** The line above a row: `pinFull` between two pinned ones. */
export type ChatRowDivider = 'none' | 'inset' | 'pinFull';
/** `pending`: who it is, is not known yet. */
type ChatMosaicKind = 'human' | 'agent' | 'pending';

/** One member in a group's avatar. */
export interface ChatMosaicCell {
  readonly memberId: string;
  readonly kind: ChatMosaicKind;
  readonly accent: ChatAccentColor;
  readonly glyph: string;
  readonly avatar?: string;
}

/** All that one row of the chat list shows, worked out beforehand. Compared with `sameValue`. */
export interface ChatRowVm {
  /** The channel id, or `guideRowKey`. */
  readonly key: string;
  /** The channel that the row opens and acts on. */
  readonly channelId: string;
  readonly title: string;
  readonly avatarKind: ChatAvatarKind;
  readonly accent: ChatAccentColor;
  /** Stands in for the picture. */
  readonly glyph: string;
  readonly avatar?: string;
  /** Of groups only, the creator first. */
  readonly mosaic: readonly ChatMosaicCell[];
  readonly dot: ChatPresenceDot;
  readonly isAgent: boolean;
  readonly projectName?: string;
  /** How many devices' agents the row stands for. */
  readonly deviceText?: string;
  readonly muted: boolean;
  readonly time: string;
  /** "[草稿]", for one; in the colour of warnings. */
  readonly previewPrefix?: string;
  readonly preview: string;
  /** The preview is a message that did not go out: the row leads to it. */
  readonly failedId?: string;
  /** An agent works for this chat. */
  readonly thinking: boolean;
  /** The agent of this chat works for another one. */
  readonly busyElsewhere: boolean;
  readonly badge: ChatBadgeKind;
  /** The number of a `num` badge, "99+" at the most. */
  readonly badgeText: string;
  readonly pinned: boolean;
  /** Open in the pane beside the list. */
  readonly isSelected: boolean;
  readonly divider: ChatRowDivider;
  /** The first row below the pinned ones. */
  readonly pinEnd: boolean;
  /** Decisions that wait for the member. */
  readonly openDecisions: number;
}

/** The key of the one row that stands for the chats with all guide agents. */
export const guideRowKey = 'guide-agg';
