import { flag, optionalFlag, type RecordOf, reads, record, text } from '../core/record';
import { asStringList } from '../core/wire_json';

export const MyNotifyPrefsView = record({
  /** Notifications don't show what a message says. */
  hideDetail: flag(),
  /** Chats whose notifications are hidden. */
  hiddenPeerIds: reads((value): readonly string[] =>
    (asStringList(value) ?? []).filter((id) => id !== ''),
  ),
});
export type MyNotifyPrefsView = RecordOf<typeof MyNotifyPrefsView>;

/** The preference for one chat. */
export interface NotifyPrefsPeer {
  readonly peerId: string;
  readonly hidden: boolean;
}

const PeerFields = record({ peerId: text(), hidden: optionalFlag() });

/** Nothing unless both the id and the flag are there: half a preference must not change any. */
export function notifyPrefsPeerFromJson(value: unknown): NotifyPrefsPeer | undefined {
  const { peerId, hidden } = PeerFields.fromJson(value);
  return peerId !== '' && hidden !== undefined ? { peerId, hidden } : undefined;
}
