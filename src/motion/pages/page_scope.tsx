import { type ReactNode, useLayoutEffect, useState } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { PageShownContext, RootStackContext, useIsPageShown, useRootStack } from './page_context';

/** A page as `useIsPageShown` means it, in the place around it. */
export function PageScope({ children }: { children: ReactNode }) {
  const isPlaceShown = useIsPageShown();
  const isShown = useIsShown();
  return <PageShownContext value={() => isPlaceShown() && isShown()}>{children}</PageShownContext>;
}

/** A part of the window that may go, as when a tablet is folded: what was asked there over the whole screen goes, too. */
export function PaneScope({ children }: { children: ReactNode }) {
  const root = useRootStack();
  const [stack] = useState(() => root.share());
  // At once: whoever divides the window anew looks at what is open over it.
  useLayoutEffect(() => () => stack.leave(), [stack]);
  return <RootStackContext value={stack}>{children}</RootStackContext>;
}
