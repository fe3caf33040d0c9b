import { useIsShown } from '../core/use_is_shown';
import { useMuted } from './motion_scope';
import { usePage, usePageStack } from './pages/page_context';

/** Tells, after a wait, whether what opens now would open over the view, and not over what the member went on to. */
export function useIsInSight(): () => boolean {
  const isShown = useIsShown();
  const muted = useMuted();
  const page = usePage();
  const { entries } = usePageStack();
  return () => isShown() && !muted.value && entries.value.at(-1) === page;
}
