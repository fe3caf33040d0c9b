/*
 * Draws the conversations of a `SharePicker`, or in their place a skeleton, an error with a retry
 * button, or a notice that there are none. The picker holds the data and the search; the views
 * here read its notifiers and call back into it to retry, to load more and to report which rows
 * are mounted. Rows are placed by a fixed height inside a block as tall as the whole list, so the
 * scrollbar is right although only a window of them exists.
 */
import {
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useValue } from '../../core/use_value';
import { ArriveFade } from '../../motion/arrive_fade';
import { useBusyGrace } from '../../motion/busy_grace';
import { RowViewport } from '../../motion/list/row_viewport';
import { SkeletonBreath } from '../../motion/skeleton';
import { rowHeightOf } from '../../widgets/chat_row/chat_list_density';
import { KelvoChatRow } from '../../widgets/chat_row/chat_row';
import type { AvatarPicture } from '../../widgets/chat_row/group_mosaic';
import { KelvoPillButton } from '../../widgets/controls/pill_button';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { useTextScale } from '../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import styles from './share_pick_list.module.css';
import type { SharePicker } from './share_picker';
import type { SharePickRow } from './share_picker_rule';

/** Rows that are there beyond the edges of the list. */
const around = 6;
/** How near its end the list loads more. */
const reach = 200;

interface ListProps {
  picker: SharePicker;
  /** What the list scrolls in. */
  scroller: RefObject<HTMLElement | null>;
  picture: AvatarPicture;
  onPick: (row: SharePickRow) => void;
}

/** The conversations to choose from, or why there are none. */
export function SharePickList({ purpose, ...list }: { purpose: '转发' | '分享' } & ListProps) {
  const { picker } = list;
  const load = useValue(picker.load);
  const query = useValue(picker.query);
  const searched = useValue(picker.searched);
  const isEmpty = useValue(picker.rows).length === 0;
  const skeletonSeen = useBusyGrace(load === 'loading');
  // Until `useBusyGrace` says so, this returns `false`, which React draws as nothing.
  if (load === 'loading') return skeletonSeen && <Skeleton />;
  // The order of the cases matters. Rows stay up while a new search is waiting, since the picker
  // keeps earlier results until it has an answer, and "nothing found" is claimed only once
  // `searched` is `ready`. The two keys keep the retry state of one `Failed` from passing to the
  // other.
  return (
    <ArriveFade arrive={skeletonSeen} token={load}>
      {load === 'failed' ? (
        <Failed key="load" title="会话加载失败" onRetry={() => picker.retry()} />
      ) : !isEmpty ? (
        <Rows {...list} />
      ) : searched === 'waiting' ? null : searched === 'failed' ? (
        <Failed key="search" title="搜索失败" onRetry={() => picker.search()} />
      ) : query !== '' ? (
        <ShareStateZone title={`没有找到「${query}」`} />
      ) : (
        <ShareStateZone title="还没有会话" text={`先在通讯录里找人发起聊天，再回来${purpose}`} />
      )}
    </ArriveFade>
  );
}

/** A message in place of the rows. */
export function ShareStateZone({
  icon,
  title,
  text,
  top = 56,
  children,
}: {
  icon?: ReactNode;
  title: string;
  text?: string;
  /** The room above it, where there is some. */
  top?: number;
  /** What the member can do about it. */
  children?: ReactNode;
}) {
  // In a tight frame, 12 pixels replace whatever `top` the caller gave.
  const { tight } = useOverlayFrame();
  return (
    <div className={styles.zone} style={{ paddingTop: tight ? 12 : top }} role="status">
      {icon && <span className={styles.icon}>{icon}</span>}
      <h2>{title}</h2>
      {text && <p>{text}</p>}
      {children && <div className={styles.action}>{children}</div>}
    </div>
  );
}

function Failed({ title, onRetry }: { title: string; onRetry: () => Promise<void> }) {
  const [retrying, setRetrying] = useState(false);
  const busy = useBusyGrace(retrying);
  const retry = async () => {
    // `retrying` turns further taps away from the first one on; `busy` only drives the look of the
    // button.
    if (retrying) return;
    setRetrying(true);
    await onRetry();
    setRetrying(false);
  };
  return (
    <ShareStateZone icon={<KelvoLineIcon kind="alert" size={26} />} title={title}>
      <span data-testid="share-retry">
        <KelvoPillButton label="重试" busy={busy} onClick={() => void retry()} />
      </span>
    </ShareStateZone>
  );
}

/** Only those near the screen are there. */
function Rows({ picker, scroller, picture, onPick }: ListProps) {
  const rows = useValue(picker.rows);
  const query = useValue(picker.query);
  const area = useRef<HTMLDivElement>(null);
  const rowHeight = rowHeightOf('full', useTextScale());
  // Made once and kept while the view is mounted, so a later row height has to be passed on by the
  // effect below.
  const [viewport] = useState(() => new RowViewport(rowHeight));
  useLayoutEffect(() => {
    if (rowHeight !== viewport.rowHeight) viewport.changeRowHeight(rowHeight, 0);
  }, [viewport, rowHeight]);
  const { first, end } = useValue(viewport.onScreen);
  // Not in a layout effect: the scroller is above, and gets its ref after those of this view have run.
  useEffect(() => {
    // What `attach` returns becomes the cleanup of this effect.
    if (scroller.current && area.current) return viewport.attach(scroller.current, area.current);
  }, [viewport, scroller]);
  useEffect(
    () =>
      viewport.changes.listen(() => {
        // This may fire many times near the end. `loadMore` returns at once while it is already
        // reading, during a search, or when there is nothing more.
        if (viewport.rest < reach) void picker.loadMore();
      }),
    [viewport, picker],
  );
  // With `first` 10 and `end` 20, `start` is 4 and the slice stops before 26; the row at `i` 0
  // then lies at 4 row heights. Near the top `start` is held at 0, because `slice` would count a
  // negative one from the end.
  const start = Math.max(0, first - around);
  return (
    <div ref={area} className={styles.rows} style={{ height: rows.length * rowHeight }}>
      {rows.slice(start, end + around).map((row, i) => (
        <div key={row.vm.key} className={styles.row} style={{ top: (start + i) * rowHeight }}>
          <Row row={row} query={query} picker={picker} picture={picture} onPick={onPick} />
        </div>
      ))}
    </div>
  );
}

function Row({
  row,
  query,
  picker: { pump },
  picture,
  onPick,
}: { row: SharePickRow; query: string } & Omit<ListProps, 'scroller'>) {
  const { vm, disabledNote, titleMatch } = row;
  const { key } = vm;
  // Being mounted is what counts as shown, so the rows beyond the edges are reported too. If the
  // key changes, the cleanup hides the old one first.
  useEffect(() => {
    pump.rowShown(key);
    return () => pump.rowHidden(key);
  }, [pump, key]);
  // A row with a note shows it as its preview and gets no `onClick`, so it cannot be picked. The
  // query is passed on only when the title itself matched.
  return (
    <KelvoChatRow
      vm={vm}
      picture={picture}
      query={titleMatch ? query : undefined}
      preview={disabledNote}
      dimmed={disabledNote !== undefined}
      onClick={disabledNote === undefined ? () => onPick(row) : undefined}
    />
  );
}

function Skeleton() {
  // The widths come from the index, so they look uneven yet stay the same on each render: the
  // upper bars start with 38, 51, 64 and 47 percent.
  return (
    <SkeletonBreath>
      <div data-testid="share-skeleton" aria-hidden>
        {Array.from({ length: 7 }, (_, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they only have their place
          <div key={i} className={styles.skeleton}>
            <i />
            <span>
              <i style={{ width: `${38 + ((13 * i) % 30)}%` }} />
              <i style={{ width: `${62 + ((7 * i) % 25)}%` }} />
            </span>
          </div>
        ))}
      </div>
    </SkeletonBreath>
  );
}
