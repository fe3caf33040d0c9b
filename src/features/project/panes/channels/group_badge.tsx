/*
 * Draws a group's avatar as a mosaic of member cells, or a plain sign when there is no group to
 * draw. The cells combine member ids from the mosaic directory with profiles from the chat list
 * controller, and are worked out again when the directory or the contacts report a change.
 * `wantMosaics` works from the other end: callers hand it the groups they have received, and it
 * asks the directory to fetch those it does not know yet.
 */
import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../../core/notifier';
import { sameValue } from '../../../../core/same_value';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import {
  type ChannelMosaicDirectory,
  pendingIdsOf,
} from '../../../../data/channels/channel_mosaic_directory';
import * as DataProviders from '../../../../data/data_providers';
import type { ChannelSummary } from '../../../../protocol/channel';
import { mosaicCellOf, mosaicMemberIds } from '../../../../widgets/chat_row/avatar_rules';
import { ChatAvatarImage } from '../../../../widgets/chat_row/chat_avatar_image';
import type { ChatMosaicCell } from '../../../../widgets/chat_row/chat_row_vm';
import { KelvoGroupMosaic } from '../../../../widgets/chat_row/group_mosaic';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import * as ChatListProviders from '../../../chat_list/chat_list_providers';
import styles from './group_badge.module.css';

type Group = Pick<ChannelSummary, 'id' | 'memberCount' | 'creatorId'>;

/** The avatar of a group; of one that the member cannot see, only a sign. */
export function GroupBadge({ group }: { group: Group | undefined }) {
  // The key makes a change of id or count remount the mosaic, so that `useCells` builds its
  // notifier afresh with the new values. Going from 3 to 4 members turns the key `g|3` into `g|4`.
  if (group) return <Mosaic key={`${group.id}|${group.memberCount}`} group={group} />;
  return (
    <span className={`${styles.badge} ${styles.unseen}`} aria-hidden data-testid="pch-badge">
      <KelvoLineIcon kind="users" size={20} />
    </span>
  );
}

function Mosaic({ group }: { group: Group }) {
  const cache = useProvider(DataProviders.attachmentCache);
  return (
    <span className={styles.badge} aria-hidden data-testid="pch-badge">
      <span className={styles.mosaic}>
        <KelvoGroupMosaic
          cells={useCells(group)}
          size={48}
          picture={(avatar) => <ChatAvatarImage cache={cache} avatar={avatar} />}
        />
      </span>
    </span>
  );
}

function useCells({ id, memberCount, creatorId }: Group): readonly ChatMosaicCell[] {
  const mosaics = useProvider(DataProviders.channelMosaicDirectory);
  const contacts = useProvider(DataProviders.contactsRepository);
  const chats = useProvider(ChatListProviders.controller);
  const cells = useOwned(
    () =>
      new LiveCells(() => {
        // Until the directory knows the members for this count, placeholder ids made from the
        // count alone fill the mosaic, so it is never left waiting for an answer.
        const ids = mosaics.idsOf(id, memberCount) ?? pendingIdsOf(memberCount);
        return mosaicMemberIds(ids, creatorId).map((memberId) =>
          mosaicCellOf(memberId, chats.memberProfileOf(id, memberId)),
        );
      }, [mosaics.changes, contacts.changes]),
  );
  return useValue(cells);
}

/** Tells only when a cell looks another way. */
class LiveCells extends ValueNotifier<readonly ChatMosaicCell[]> {
  readonly #stops: readonly Unsubscribe[];

  constructor(read: () => readonly ChatMosaicCell[], sources: readonly Listenable[]) {
    // `read` builds a new array each time, so comparing by identity would notify on every change
    // of a source, even one about other groups.
    super(read(), sameValue);
    this.#stops = sources.map((source) =>
      source.listen(() => {
        // Runs for a change in either source. Reading everything again avoids having to know which
        // member the change was about.
        this.value = read();
      }),
    );
  }

  override dispose(): void {
    // The sources are let go before the notifier itself is disposed, so none of them can set
    // `value` on it afterwards.
    for (const stop of this.#stops) stop();
    super.dispose();
  }
}

/**
 * The largest number of groups that one call of `wantMosaics` passes to `fetch`.
 */
const mostAtOnce = 50;

/** Has the members in the avatars of these groups read, where they are not known. */
export async function wantMosaics(
  directory: Pick<ChannelMosaicDirectory, 'idsOf' | 'wants' | 'fetch'>,
  groups: readonly Group[],
): Promise<void> {
  // Groups whose ids are known for their present count drop out first, then the directory decides
  // through `wants` which of the others to ask for.
  const wanted = groups
    .filter(({ id, memberCount }) => directory.idsOf(id, memberCount) === undefined)
    .map(({ id, memberCount }) => [id, pendingIdsOf(memberCount)] as const)
    .filter(([id, ids]) => directory.wants(id, ids));
  // With 60 wanted groups the first 50 are fetched and the other 10 are left out of this call.
  // With none wanted, the directory is not asked at all.
  if (wanted.length > 0) await directory.fetch(new Map(wanted.slice(0, mostAtOnce)));
}
