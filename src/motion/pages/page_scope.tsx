import type { ReactNode } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { PageShownContext, useIsPageShown } from './page_context';

/** A page as `useIsPageShown` means it, in the place around it. */
export function PageScope({ children }: { children: ReactNode }) {
  const isPlaceShown = useIsPageShown();
  const isShown = useIsShown();
  return <PageShownContext value={() => isPlaceShown() && isShown()}>{children}</PageShownContext>;
}
