import { type ReactNode, useState } from 'react';
import { sameValue } from '../../../core/same_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { ArrivalGate, alone } from '../../../motion/settle_in';
import { useWasAbsent } from '../cards/use_was_absent';

/**
 * The place of one section: there as long as it has something to show. What comes later arrives softly, what changes
 * fades in anew, and what goes closes its room while it still shows the last of it.
 */
export function TaskPlace<T>({
  shows,
  arrival = 'settle',
  steady = false,
  children,
}: {
  /** Plain data, compared by what it says. */
  shows: T | undefined;
  arrival?: 'settle' | 'fade' | 'grow';
  /** Changes are shown by the section itself. */
  steady?: boolean;
  children: (shown: T) => ReactNode;
}) {
  const [last, setLast] = useState(shows);
  if (shows !== undefined && !sameValue(shows, last)) setLast(shows);
  const wasAbsent = useWasAbsent(shows !== undefined);
  if (last === undefined) return null;
  return (
    <RowCollapse
      born={arrival === 'grow' && wasAbsent}
      leaving={shows === undefined}
      onGone={() => setLast(undefined)}
    >
      <ArrivalGate
        arrival={arrival !== 'grow' && wasAbsent ? alone : undefined}
        fade={arrival === 'fade'}
      >
        <ArriveFade arrive={false} token={steady ? undefined : last}>
          {children(last)}
        </ArriveFade>
      </ArrivalGate>
    </RowCollapse>
  );
}
