import { ValueNotifier } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import type { WorkSpan } from './project_work_clock';
import { useWorkClock } from './use_work_clock';

const nothing = new ValueNotifier(undefined);

/** How long work has gone on, by the clock of the screen; the view renders again whenever what it shows changes. */
export function useElapsed(span: WorkSpan): number;
export function useElapsed(span: WorkSpan | undefined): number | undefined;
export function useElapsed(span: WorkSpan | undefined): number | undefined {
  const clock = useWorkClock();
  return useValue<number | undefined>(span ? clock.elapsed(span) : nothing);
}

/** Whether the moment has come; without one it never does. */
export function useReached(at: number | undefined): boolean {
  const clock = useWorkClock();
  return useValue<boolean | undefined>(at === undefined ? nothing : clock.reached(at)) ?? false;
}
