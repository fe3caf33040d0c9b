import { asFileName } from '../core/file_name';
import {
  flag,
  integer,
  listOf,
  nested,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { MosaicMember } from './channel';
import { Message } from './message';
import { UserCard } from './user_card';

/** What a search inside one channel looks for; what is absent limits nothing. */
export interface ChannelSearchFilters {
  readonly keyword?: string;
  /** The sender. */
  readonly fromId?: string;
  readonly startTs?: number;
  readonly endTs?: number;
  readonly msgType?: string;
}

export const MsgHit = record({
  channelId: text(),
  channelName: text(),
  message: nested(Message),
  /** The words around what was found, which may be in the name of a file. */
  snippet: reads((snippet) => asFileName(snippet) ?? ''),
});
export type MsgHit = RecordOf<typeof MsgHit>;

export const ChannelSearchPage = record({
  hits: listOf(MsgHit),
  hasMore: flag(),
  /** Where the next page begins. */
  nextBeforeTs: optionalInteger(),
  nextBeforeSeq: optionalInteger(),
});
export type ChannelSearchPage = RecordOf<typeof ChannelSearchPage>;

export const SearchChannelHit = record({
  id: text(),
  /** "dm" or "group". */
  channelType: text('dm'),
  name: text(),
  avatar: optionalText(),
  remark: optionalText(),
  mosaic: listOf(MosaicMember),
  memberCount: integer(),
  peerId: optionalText(),
  creatorId: optionalText(),
});
export type SearchChannelHit = RecordOf<typeof SearchChannelHit>;

export const GlobalSearchResult = record({
  contacts: listOf(UserCard),
  channels: listOf(SearchChannelHit),
  messages: listOf(MsgHit),
  /** The server gave up before it had looked everywhere. */
  timedOut: flag(),
});
export type GlobalSearchResult = RecordOf<typeof GlobalSearchResult>;
