import { createContext, type ReactNode, useContext, useRef, useState } from 'react';
import { ArriveFade } from '../../../motion/arrive_fade';
import { HeldPlace } from '../../../motion/list/held_place';
import { keyOrderDiff } from '../../../motion/list/key_order_diff';
import { ListFlip } from '../../../motion/list/list_flip';
import { NearRows, useCameNear } from '../../../motion/list/near_rows';
import { type Arrival, SettleIn } from '../../../motion/settle_in';
import type { ProjectTabSlot } from '../detail/project_tab_slot';
import styles from './task_rows.module.css';

type Keys = readonly string[];
type Arrivals = ReadonlyMap<string, Arrival | 'fade'>;

const nobody: Arrivals = new Map();
const ArrivalContext = createContext(nobody);

/**
 * The rows of a view of tasks, each in a `TaskSlot`. They glide to new places, new ones arrive, and what the member
 * reads stays where it is.
 */
export function TaskRows({
  order,
  placed,
  slot,
  className,
  children,
}: {
  /** The keys of all rows, from top to bottom; see `keyOfTask`. */
  order: Keys;
  /** The tasks that a change has just put where they are. */
  placed: ReadonlySet<string>;
  slot: ProjectTabSlot;
  className?: string;
  children: ReactNode;
}) {
  return (
    <ListFlip order={order} className={styles.rows}>
      <HeldPlace order={order} slot={slot} className={className}>
        <NearSlots slot={slot}>
          <ArrivalContext value={useArrivals(order, placed)}>{children}</ArrivalContext>
        </NearSlots>
      </HeldPlace>
    </ListFlip>
  );
}

/** Around `TaskSlot`s that are to wait until they come near the screen. */
export function NearSlots({ slot, children }: { slot: ProjectTabSlot; children: ReactNode }) {
  return <NearRows scroller={() => slot.scroller}>{children}</NearRows>;
}

/** A task that goes to another `place` is a new row there; the keys of what is not a task begin with "~". */
export function keyOfTask(place: string, taskId: string): string {
  return `${place}:${taskId}`;
}

/**
 * The place of one row, whose class gives its likely height as `--height`. The row itself is made when it first comes
 * near the screen, and is neither laid out nor drawn whenever it is out of sight.
 */
export function TaskSlot({
  id,
  className = '',
  children,
}: {
  id: string;
  className?: string;
  children: ReactNode;
}) {
  const arrivals = useContext(ArrivalContext);
  const [arrival, setArrival] = useState(() => arrivals.get(id));
  const place = useRef<HTMLDivElement>(null);
  // By the time that it comes near, a late one has been there for a while.
  const isMade = useCameNear(place, () => setArrival(undefined));
  return (
    <div
      ref={place}
      className={`${styles.slot} ${className}`}
      data-row={id}
      data-empty={!isMade || undefined}
    >
      {isMade && <Arriving arrival={arrival}>{children}</Arriving>}
    </div>
  );
}

function Arriving({
  arrival,
  children,
}: {
  arrival: Arrival | 'fade' | undefined;
  children: ReactNode;
}) {
  if (arrival === undefined) return children;
  if (arrival === 'fade') return <ArriveFade>{children}</ArriveFade>;
  return <SettleIn arrival={arrival}>{children}</SettleIn>;
}

/** The rows that came with the last change: those that were put there settle, a further page fades in. */
function useArrivals(order: Keys, placed: ReadonlySet<string>): Arrivals {
  const [last, setLast] = useState({ order, arrivals: nobody });
  if (keyOrderDiff(last.order, order).change === 'same') return last.arrivals;
  const known = new Set(last.order);
  const added = order.filter((key) => !known.has(key));
  const settling = added.filter((key) => placed.has(key.slice(key.indexOf(':') + 1)));
  const arrivals = new Map(
    added.map((key) => {
      const index = settling.indexOf(key);
      return [key, index < 0 ? ('fade' as const) : { index, count: settling.length }];
    }),
  );
  setLast({ order, arrivals });
  return arrivals;
}
