/*
 * Renders one bound group as a row: badge, name, size, and who bound it at what time. `group` may
 * be a summary, the string 'hidden', or undefined, and the badge, the name and the size each fall
 * back on their own when there is no summary. Without `swipe` the bare row is returned. With it
 * the same row is wrapped in a swipe row, whose action passes the texts as displayed on to
 * `onUnbind`.
 */
import type { ValueListenable, ValueNotifier } from '../../../../core/notifier';
import * as TimeStampUtil from '../../../../core/time_stamp_util';
import { useProvider } from '../../../../core/use_provider';
import { useRead } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { ProjectSwipeRow } from '../../../../widgets/rows/project_swipe_row';
import rows from '../pane_rows.module.css';
import type { BoundGroup } from './bound_groups';
import styles from './channel_row.module.css';
import { GroupBadge } from './group_badge';
import { sizeOf } from './group_text';

export interface GroupToUnbind {
  readonly channelId: string;
  /** Absent when the member cannot see it. */
  readonly name: string | undefined;
  /** Who bound it, and when. */
  readonly binder: string;
  /**
   * Already formatted text, unlike the numeric `boundAt` that the row itself takes.
   */
  readonly boundAt: string;
}

/** A group of the project. With `swipe`, it can be taken out. */
export function ChannelRow({
  channelId,
  group,
  binder,
  boundAt,
  divided,
  swipe,
}: {
  channelId: string;
  group: BoundGroup | undefined;
  binder: string;
  boundAt: number;
  divided: boolean;
  /**
   * The caller passes the same two notifiers to its rows, so they share one record of which row is
   * open and which are busy. Undefined leaves the row without an action.
   */
  swipe:
    | {
        readonly openRow: ValueNotifier<string | undefined>;
        readonly busyRows: ValueListenable<ReadonlySet<string>>;
        readonly onUnbind: (group: GroupToUnbind) => Promise<void>;
      }
    | undefined;
}) {
  const channels = useProvider(DataProviders.channelRepository);
  const listedName = useRead(channels.changes, () => channels.channelOf(channelId)?.name);
  const isHidden = group === 'hidden';
  const summary = typeof group === 'object' ? group : undefined;
  // `||` lets an empty name fall through as well as a missing one: a listed name of '' with a
  // summary name of 'A' gives 'A', and two empty names give '群聊'. The check for hidden comes
  // first, so such a group keeps the general word even if the repository lists a name for it.
  const name = isHidden ? '群聊' : listedName || summary?.name || '群聊';
  const time = TimeStampUtil.formatDateTime(boundAt);
  const row = (
    <div
      className={rows.row}
      data-divided={divided || undefined}
      data-testid={`pch-row-${channelId}`}
    >
      <GroupBadge group={summary} />
      <div className={rows.texts}>
        <div className={`${rows.name} ${styles.name}`} data-hidden={isHidden || undefined}>
          <span>{name}</span>
          {isHidden && <span className={styles.outside}>你不在这个群里</span>}
        </div>
        <div className={styles.line}>
          {summary && `${sizeOf(summary)} · `}由 {binder} 绑定于 <time>{time}</time>
        </div>
      </div>
    </div>
  );
  if (!swipe) return row;
  return (
    <ProjectSwipeRow
      id={channelId}
      label="解绑"
      spoken={isHidden ? '解绑这个群聊…' : `解绑「${name}」…`}
      busySpoken="正在解绑"
      openRow={swipe.openRow}
      busyRows={swipe.busyRows}
      data-testid="pch-swipe-action"
      onAction={() =>
        void swipe.onUnbind({
          channelId,
          name: isHidden ? undefined : name,
          binder,
          boundAt: time,
        })
      }
    >
      {row}
    </ProjectSwipeRow>
  );
}
