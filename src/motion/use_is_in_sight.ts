import { useIsShown } from '../core/use_is_shown';
import { useMuted } from './motion_scope';

/** Tells, after a wait, whether what opens now would open over the view, and not over what the member went on to. */
export function useIsInSight(): () => boolean {
  const isShown = useIsShown();
  const covered = useMuted();
  return () => isShown() && !covered.value;
}
