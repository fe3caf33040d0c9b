/*
 * Declares how one channel member is read from JSON, and derives the static type from that same
 * declaration.
 */
import { flag, optionalText, type RecordOf, record, text } from '../core/record';

export const ChannelMemberLite = record({
  id: text(),
  name: text(),
  /** "human" or "agent". */
  memberType: text('human'),
  avatar: optionalText(),
  title: optionalText(),
  online: flag(),
  account: text(),
});
export type ChannelMemberLite = RecordOf<typeof ChannelMemberLite>;
