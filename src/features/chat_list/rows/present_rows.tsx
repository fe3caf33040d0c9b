import { useDeferredValue, useLayoutEffect, useRef } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import type { ChannelWindow } from '../../../data/channels/channel_window';
import type { ShownRow } from '../../../motion/list/row_leave';
import type { RowViewport } from '../../../motion/list/row_viewport';
import type { Arrival } from '../../../motion/settle_in';
import { rowHeightOf } from '../../../widgets/chat_row/chat_list_density';
import type { ChatRowVm } from '../../../widgets/chat_row/chat_row_vm';
import { useTextScale } from '../../../widgets/overlays/overlay_context';
import { ChatListRow, type RowSetting } from './chat_list_row';
import styles from './chat_list_rows.module.css';
import { moveWhole } from './move_whole';

/** How many rows are made ready beyond the screen: more where the list is going. */
const rowsAhead = 12;
const rowsBehind = 4;
type Shown = readonly ShownRow<ValueListenable<ChatRowVm>>[];
const noRows = { first: 0, end: 0, up: false };

/**
 * The rows near the screen. Those on it come at once, those around it when there is time. Apart from the list,
 * because this renders with every step of a scroll, and its cost must not grow with the list.
 */
export function PresentRows({
  shown,
  arrivals,
  channelWindow,
  viewport,
  onGone,
  ...setting
}: {
  shown: Shown;
  arrivals: ReadonlyMap<string, Arrival>;
  channelWindow: ChannelWindow;
  viewport: RowViewport;
  onGone: (key: string) => void;
} & RowSetting) {
  useHeldPlace(shown, viewport, channelWindow);
  const rowHeight = rowHeightOf(setting.density, useTextScale());
  const onScreen = useValue(viewport.onScreen);
  // The first rows, too, come before those around them.
  const settled = useDeferredValue(shown.length > 0 ? onScreen : noRows, noRows);
  const [above, below] = settled.up ? [rowsAhead, rowsBehind] : [rowsBehind, rowsAhead];
  // A leaving row stays until it is gone, wherever that is.
  const leavingRows = shown.flatMap((row, i) => (row.leaving ? i : []));
  const present = new Set([
    ...indexes(settled.first - above, settled.end + below, shown.length),
    ...indexes(onScreen.first, onScreen.end, shown.length),
    ...leavingRows,
  ]);
  return (
    <div ref={moveWhole}>
      {[...present]
        .sort((a, b) => a - b)
        .map((i) => {
          const { key, row, leaving } = shown[i] as ShownRow<ValueListenable<ChatRowVm>>;
          return (
            <div
              key={key}
              data-row={key}
              className={styles.place}
              style={{ top: i * rowHeight, height: rowHeight }}
            >
              <ChatListRow
                {...setting}
                row={row}
                leaving={leaving}
                arrival={arrivals.get(key)}
                onGone={onGone}
              />
            </div>
          );
        })}
    </div>
  );
}

/** Here and not in the list, so that the page has been scrolled before the glides are measured. */
function useHeldPlace(shown: Shown, viewport: RowViewport, channelWindow: ChannelWindow): void {
  const lastShifts = useRef(channelWindow.state.value.headShifts);
  useLayoutEffect(() => {
    const { headShifts } = channelWindow.state.value;
    const hold = headShifts !== lastShifts.current;
    lastShifts.current = headShifts;
    viewport.show(
      shown.map(({ key }) => key),
      { hold },
    );
  }, [shown, viewport, channelWindow]);
}

function indexes(first: number, end: number, count: number): number[] {
  const start = Math.max(0, first);
  return Array.from({ length: Math.max(0, Math.min(end, count) - start) }, (_, i) => start + i);
}
