import { useIsShown } from '../core/use_is_shown';
import { useMuted } from './motion_scope';
import { usePage, usePageStack, useRootStack } from './pages/page_context';

/**
 * For what opens after a wait. Called at the tap, it gives what tells then whether the member is still where they tapped:
 * else it would open over what they went on to. Where they tapped may be another page, which was given the handler.
 */
export function useTapPlace(): () => () => boolean {
  const isShown = useIsShown();
  const muted = useMuted();
  const page = usePage();
  const stack = usePageStack();
  const root = useRootStack();
  const newest = () => [stack, root].map(({ entries }) => entries.value.at(-1));
  return () => {
    const [ownAtTap, rootAtTap] = newest();
    return () => {
      const [own, over] = newest();
      if (!isShown() || own !== ownAtTap || over !== rootAtTap) return false;
      // Who has chosen another tab has nothing open over the tabs.
      return over !== undefined || !(own === page ? muted.value : stack.muted);
    };
  };
}
