import { useEffect, useEffectEvent } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../data_providers';

/**
 * Reads a user's data again when it may have changed elsewhere: after news of them, and after each connect, since news
 * may have been missed until then. What the view shows at first it reads itself.
 */
export function useNewsOf(userId: string | undefined, read: () => Promise<unknown>): void {
  const profileChanges = useProvider(DataProviders.profileChanges);
  const { reconnected } = useProvider(DataProviders.workObserver);
  const reads = useProvider(DataProviders.steadyReads);
  const isShown = useIsShown();
  const readAgain = useEffectEvent(() => {
    void reads.read(async () => {
      if (isShown()) await read();
    });
  });
  useEffect(() => {
    const ends = [
      profileChanges.listen((id) => id === userId && readAgain()),
      reconnected.listen(() => readAgain()),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [profileChanges, reconnected, userId]);
}
