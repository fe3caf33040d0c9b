import type { ReactNode } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { PageShownContext } from './page_context';

/** A page as `useIsPageShown` means it. */
export function PageScope({ children }: { children: ReactNode }) {
  return <PageShownContext value={useIsShown()}>{children}</PageShownContext>;
}
