import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import type { ChannelWindow } from '../../../data/channels/channel_window';
import { RowViewport } from '../../../motion/list/row_viewport';
import type { ChatListController } from '../chat_list_controller';

type ElementRef = RefObject<HTMLElement | null>;

/** Follows the scroller. Rows of another height leave the one at `edge`, under the top bar, in its place. */
export function useRowViewport(
  scroller: ElementRef,
  rows: ElementRef,
  rowHeight: number,
  edge: number,
): RowViewport {
  const [viewport] = useState(() => new RowViewport(rowHeight));
  useLayoutEffect(() => {
    if (scroller.current && rows.current) return viewport.attach(scroller.current, rows.current);
  }, [viewport, scroller, rows]);
  useLayoutEffect(() => {
    if (rowHeight !== viewport.rowHeight) viewport.changeRowHeight(rowHeight, edge);
  }, [viewport, rowHeight, edge]);
  return viewport;
}

/** A further page is read when less than this is left to scroll. */
const pagingDistance = 200;

/** Reads the pages below, and those let go above, before the member gets there. */
export function usePaging(
  viewport: RowViewport,
  channelWindow: ChannelWindow,
  controller: ChatListController,
): void {
  useEffect(() => {
    channelWindow.lowestShown = () => {
      const key = controller.keys.value.slice(0, viewport.visible.end).at(-1);
      return key === undefined ? undefined : controller.rowOf(key)?.value.channelId;
    };
    return () => {
      channelWindow.lowestShown = undefined;
    };
  }, [viewport, channelWindow, controller]);
  useEffect(() => {
    const page = () => {
      const { hasMore, tail, atTop } = channelWindow.state.value;
      if (atTop && (!hasMore || tail !== 'none')) return;
      const { above, below } = viewport.roomIn(controller.keys.value);
      if (hasMore && tail === 'none' && below < pagingDistance) void channelWindow.loadMore();
      if (!atTop && above < pagingDistance) void channelWindow.loadPrev();
    };
    page();
    const stops = [
      viewport.changes.listen(page),
      channelWindow.state.listen(() => {
        // Until the rows of a page are known here, the end of the list looks as near as before.
        controller.showNow();
        page();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [viewport, channelWindow, controller]);
}
