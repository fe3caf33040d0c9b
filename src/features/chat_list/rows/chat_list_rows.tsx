/*
 * Turns the controller's keys into the rows to draw. The keys are steadied first, then looked up
 * as live rows, then joined by rows that are still leaving. That joined order sets the height of
 * the box, drives the glides of `ListFlip` and tells which rows are new. `PresentRows` receives
 * the whole order but builds only a part of it, so the height has to come from the full count.
 */
import { type ReactNode, type RefObject, useEffect, useState } from 'react';
import type { ChannelWindow } from '../../../data/channels/channel_window';
import { keyOrderDiff } from '../../../motion/list/key_order_diff';
import { ListFlip } from '../../../motion/list/list_flip';
import * as ListMotionPlan from '../../../motion/list/list_motion_plan';
import { useRowLeave } from '../../../motion/list/row_leave';
import type { RowViewport } from '../../../motion/list/row_viewport';
import type { Arrival } from '../../../motion/settle_in';
import { rowHeightOf } from '../../../widgets/chat_row/chat_list_density';
import { useTextScale } from '../../../widgets/overlays/overlay_context';
import type { RowSetting } from './chat_list_row';
import styles from './chat_list_rows.module.css';
import { PresentRows } from './present_rows';
import { useSteadyKeys } from './use_steady_keys';

type Keys = readonly string[];

/** The rows near the screen. Those that change their place glide there, new ones settle in, removed ones fade. */
export function ChatListRows({
  channelWindow,
  viewport,
  whenEmpty,
  ref,
  ...setting
}: {
  channelWindow: ChannelWindow;
  viewport: RowViewport;
  whenEmpty: ReactNode;
  ref: RefObject<HTMLDivElement | null>;
} & RowSetting) {
  const { controller, density } = setting;
  const rowHeight = rowHeightOf(density, useTextScale());
  const keys = useSteadyKeys(controller.keys, ref);
  // A key without a row in the controller adds nothing here, because `flatMap` flattens the empty
  // array away.
  const live = keys.flatMap((key) => controller.rowOf(key) ?? []);
  const { shown, done } = useRowLeave(live, (row) => row.value.key);
  const order = shown.map(({ key }) => key);
  const arrivals = useArrivals(order);

  return (
    <div
      ref={ref}
      className={styles.rows}
      style={{ height: order.length * rowHeight || undefined }}
    >
      {order.length === 0 && whenEmpty}
      <ListFlip order={order} follows={isSmall} className={styles.flip}>
        <PresentRows
          {...setting}
          channelWindow={channelWindow}
          shown={shown}
          arrivals={arrivals}
          viewport={viewport}
          onGone={done}
        />
      </ListFlip>
    </div>
  );
}

/**
 * Decides whether a change is played as motion. A first fill and a clearing are not, nor is an
 * unchanged order. Of the rest, only `other` needs the verdict of the motion plan.
 */
function isSmall(before: Keys, after: Keys): boolean {
  if (before.length === 0 || after.length === 0) return false;
  const { change } = keyOrderDiff(before, after);
  return change === 'other' ? ListMotionPlan.playable(before, after) : change !== 'same';
}

const nobody: ReadonlyMap<string, Arrival> = new Map();

/** The rows that came with the last change, for as long as it takes to show them. */
function useArrivals(order: Keys): ReadonlyMap<string, Arrival> {
  const [last, setLast] = useState({ order, arrivals: nobody });
  let { arrivals } = last;
  // The order is a new array on each render, so it is compared by its keys. Setting state while
  // rendering makes React render again at once; by then the stored order matches and the branch is
  // skipped.
  if (keyOrderDiff(last.order, order).change !== 'same') {
    const added = isSmall(last.order, order) ? ListMotionPlan.addedKeys(last.order, order) : [];
    // With `x` and `y` added, `x` gets index 0 of 2 and `y` index 1 of 2.
    arrivals = new Map(added.map((key, index) => [key, { index, count: added.length }]));
    setLast({ order, arrivals });
  }
  // One that is scrolled into view later has been there for a while.
  useEffect(() => {
    // The shared empty map has size 0, so the render that this causes does not set the state
    // again.
    if (arrivals.size > 0) setLast((last) => ({ ...last, arrivals: nobody }));
  }, [arrivals]);
  return arrivals;
}
