import { createContext, useContext, useEffect } from 'react';
import { onVisibility } from '../../../core/on_visibility';
import { useOwned } from '../../../core/use_owned';
import { ProjectWorkClock } from './project_work_clock';

/** The clock of the screen that a view is on. */
export const WorkClockContext = createContext<ProjectWorkClock | undefined>(undefined);

export function useWorkClock(): ProjectWorkClock {
  const clock = useContext(WorkClockContext);
  if (!clock) throw new Error('no work clock around a view that shows moving times');
  return clock;
}

/** For a screen: a clock that ends with it. */
export function useOwnWorkClock(): ProjectWorkClock {
  const clock = useOwned(() => new ProjectWorkClock());
  useEffect(() => onVisibility(() => clock.update()), [clock]);
  return clock;
}
