/*
 * Lists the decisions of one session, followed by a row that leads to other sessions, or puts a
 * block in its place when everything is decided, loading failed or loading is under way. Each row
 * passes through `Place`, which delays building its content, and `ExitOut`, which reports to
 * `sheet.gone` once the row has left, so that the sheet can drop it. `useExpandedInView` runs
 * beside this and scrolls when the unfolded row, its frozen state or the keyboard changes. The
 * list and the blocks share one ref, so the caller holds whichever of them is on screen.
 */
import { type ReactNode, type Ref, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { ExitOut } from '../../../motion/exit_out';
import { ListFlip } from '../../../motion/list/list_flip';
import { NearRows, useCameNear } from '../../../motion/list/near_rows';
import { useMotionReduce } from '../../../motion/motion_scope';
import * as MotionTokens from '../../../motion/motion_tokens';
import { PopScale } from '../../../motion/pop_scale';
import { Pressable } from '../../../motion/pressable';
import { ArrivalGate, alone } from '../../../motion/settle_in';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import styles from './decision_list.module.css';
import { DecisionRow } from './decision_row';
import type { DecisionSheetItem, DecisionSheetState } from './decision_sheet_state';

export function DecisionList({
  sheet,
  onLocate,
  onDismiss,
  ref,
}: {
  sheet: DecisionSheetState;
  onLocate: (messageId: string) => void;
  onDismiss: (decisionId: string) => void;
  ref: React.RefObject<HTMLDivElement | null>;
}) {
  const view = useValue(sheet.view);
  const { items, listId, expandedId, load, elsewhere } = view;
  const expanded = items.find(({ row }) => row.decision.id === expandedId);
  useExpandedInView(ref, expandedId, expanded?.row.frozenState !== undefined);
  // Rows that are leaving still count as items, so none of these blocks replaces the list before
  // the last row has faded out. A list that is loaded and empty but not all done falls through,
  // and can then show just the way to other sessions.
  if (items.length === 0 && view.allDone) return <AllDone ref={ref} />;
  if (items.length === 0 && load === 'failed') return <Failed sheet={sheet} ref={ref} />;
  if (items.length === 0 && (load === 'idle' || load === 'loading')) return <Loading ref={ref} />;
  const order = items.map(({ row }) => row.decision.id);
  // This is -1 when no row is unfolded, and then only rows on their way out are needed at once.
  // With the unfolded row at index 3, rows 0 to 3 are built right away, while row 4 may wait until
  // it comes near.
  const expandedAt = order.indexOf(expandedId ?? '');
  const hasMore = elsewhere.count > 0;
  return (
    <div ref={ref} className={styles.scroller} data-testid="decision-list">
      <ArriveFade key={listId} arrive={listId > 0}>
        <ListFlip order={hasMore ? [...order, 'elsewhere'] : order}>
          <NearRows>
            {items.map((item, i) => {
              const { id } = item.row.decision;
              // Where the expanded one is depends on the heights of those above it.
              const isNeeded = i <= expandedAt || item.leaving !== undefined;
              return (
                <Place key={id} item={item} needed={isNeeded}>
                  <ExitOut leaving={item.leaving !== undefined} onGone={() => sheet.gone(item)}>
                    <ArrivalGate arrival={item.isNew ? alone : undefined}>
                      <DecisionRow
                        sheet={sheet}
                        item={item}
                        expanded={id === expandedId}
                        onLocate={onLocate}
                        onDismiss={onDismiss}
                      />
                    </ArrivalGate>
                  </ExitOut>
                </Place>
              );
            })}
          </NearRows>
          {hasMore && (
            <div key="elsewhere" data-row="elsewhere">
              <ArriveFade arrive={order.length > 0}>
                {order.length === 0 && <p className={styles.here}>这个会话里的都定完了</p>}
                <Elsewhere sheet={sheet} />
              </ArriveFade>
            </div>
          )}
        </ListFlip>
      </ArriveFade>
    </div>
  );
}

/** Where a decision stands; it is made when it is needed, or comes near the screen. */
function Place({
  item,
  needed,
  children,
}: {
  item: DecisionSheetItem;
  needed: boolean;
  children: ReactNode;
}) {
  const place = useRef<HTMLDivElement>(null);
  const [wasNeeded, setNeeded] = useState(needed);
  // Setting state while rendering makes React render again before the children, so a row that
  // becomes needed is not left empty for a frame. The flag is never set back: a row once needed
  // stays built.
  if (needed && !wasNeeded) setNeeded(true);
  // The hook call has to come first. Behind `wasNeeded ||` it would be skipped as soon as the flag
  // is true, and the order of hooks would change between renders.
  const isMade = useCameNear(place) || wasNeeded;
  return (
    <div
      ref={place}
      className={styles.item}
      data-row={item.row.decision.id}
      data-empty={!isMade || undefined}
    >
      {isMade && children}
    </div>
  );
}

/** Leads to the session whose decisions have waited longest. */
function Elsewhere({ sheet }: { sheet: DecisionSheetState }) {
  const { elsewhere, batchSending } = useValue(sheet.view);
  const { count, sessions, next } = elsewhere;
  // `count` can be above 0 while `next` is undefined, because the count may come from the
  // channel's total and `next` only from decisions that are listed. The row then states the number
  // without leading anywhere.
  const canGo = next !== undefined && !batchSending;
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.elsewhere}
      onClick={canGo ? () => sheet.goElsewhere() : undefined}
      data-testid="decision-cross"
    >
      <KelvoLineIcon kind="folder" size={18} />
      <span>
        {sessions > 1 ? `别的 ${sessions} 个项目会话还有 ` : '别的项目会话还有 '}
        <b>{count}</b> 件
      </span>
      {canGo && <KelvoLineIcon kind="chevRight" size={16} />}
    </Pressable>
  );
}

type BlockRef = { ref: Ref<HTMLDivElement> };

function AllDone({ ref }: BlockRef) {
  return (
    <Block ref={ref}>
      <PopScale className={styles.doneDisc}>
        <KelvoLineIcon kind="check" size={26} strokeWidth={2.6} />
      </PopScale>
      <p className={styles.doneText}>都定完了</p>
    </Block>
  );
}

function Loading({ ref }: BlockRef) {
  return (
    <Block ref={ref}>
      <ArriveFade grace className={styles.loading}>
        <KelvoSpinLoader size={16} />
        正在取等你定的事…
      </ArriveFade>
    </Block>
  );
}

/**
 * `retryLoad` only starts the fetch; this block gives way when the store's change reaches the
 * sheet and the view is rebuilt.
 */
function Failed({ sheet, ref }: { sheet: DecisionSheetState } & BlockRef) {
  const { loadError } = useValue(sheet.view);
  return (
    <Block ref={ref}>
      <ArriveFade className={styles.failed}>
        <span className={styles.failedDisc}>
          <KelvoLineIcon kind="cloudOff" size={22} />
        </span>
        <b>等你定的事没取到</b>
        <p>{loadError}</p>
        <Pressable
          kind="object"
          className={styles.retry}
          onClick={() => sheet.retryLoad()}
          data-testid="decision-retry-load"
        >
          重试
        </Pressable>
      </ArriveFade>
    </Block>
  );
}

/** In place of the list. */
function Block({ ref, children }: BlockRef & { children: ReactNode }) {
  // As the block takes the list's ref, the scrolling hook may find it there; it has no `data-row`
  // children, so the hook leaves it alone.
  return (
    <div ref={ref} className={styles.block} role="status">
      {children}
    </div>
  );
}

/**
 * Scrolls the row that was just unfolded or closed elsewhere, or that the keyboard would cover, to where all of it is
 * seen.
 */
function useExpandedInView(
  list: React.RefObject<HTMLDivElement | null>,
  expandedId: string | undefined,
  isFrozen: boolean,
) {
  const reduce = useMotionReduce();
  const { keyboard } = useOverlayFrame();
  // Starts with the values of the first render, so the first run of the effect finds no change and
  // does not scroll.
  const last = useRef({ expandedId, keyboard, isFrozen });
  // Called from a timer, it still reads the latest unfolded id, frozen state and motion setting,
  // without these having to restart the effect on its account.
  const show = useEffectEvent(() => {
    const rows = list.current?.querySelectorAll<HTMLElement>('[data-row]') ?? [];
    const row = [...rows].find((one) => one.dataset.row === expandedId);
    if (!list.current || !row) return;
    const { scrollTop, clientHeight } = list.current;
    // `offsetTop` counts from the nearest positioned ancestor, so the sums below hold only if that
    // ancestor is the scroller.
    const top = row.offsetTop;
    // With the list scrolled to 100 and 400 high, a row at 450 that is 200 high has 150 hidden
    // below, and the list moves by 150. A row at 300 that is 600 high has 400 hidden but moves
    // only 200, which brings its top to the upper edge; frozen, it moves the full 400. An open row
    // at 40 gives -60 and scrolls back up.
    const hidden = top + row.offsetHeight - scrollTop - clientHeight;
    // Of a row that does not fit, the beginning counts, or the end, which says that it is closed.
    const by = Math.min(Math.max(hidden, 0), isFrozen ? Infinity : top - scrollTop);
    if (by !== 0) list.current.scrollBy({ top: by, behavior: reduce ? 'instant' : 'smooth' });
  });
  useEffect(() => {
    const { expandedId: lastId, keyboard: lastKeyboard, isFrozen: wasFrozen } = last.current;
    // Stored before the early return, so each run is compared with the one just before it.
    last.current = { expandedId, keyboard, isFrozen };
    const isSame = lastId === expandedId;
    // A keyboard that shrinks only uncovers more of the list, so among keyboard changes only a
    // growing one leads to scrolling.
    if (isSame && keyboard <= lastKeyboard && isFrozen === wasFrozen) return;
    // It must have unfolded first.
    const wait = reduce || isSame ? 0 : MotionTokens.base;
    // The frame after the timer lets layout settle before the row is measured. A newer change
    // clears a timer that is still waiting, so only the latest one scrolls.
    const timer = setTimeout(() => requestAnimationFrame(() => show()), wait);
    return () => clearTimeout(timer);
  }, [expandedId, keyboard, isFrozen, reduce]);
}
