import { type ReactNode, useLayoutEffect } from 'react';
import { useProvider } from '../core/use_provider';
import * as PlatformProviders from '../data/platform_providers';
import * as AppProviders from './app_providers';

/**
 * Back, with nothing open over `children`, puts the app into the background, as the home key does. Where no host
 * can do that, the app stays as it is.
 */
export function AndroidRootBackScope({ children }: { children: ReactNode }) {
  const back = useProvider(AppProviders.backHistory);
  const host = useProvider(PlatformProviders.host);
  // Taken before any page can be opened over the children, and never let go by a back.
  useLayoutEffect(
    () => back.hold(() => void host.call('kelvo_mobile/root_back', 'moveTaskToBack')),
    [back, host],
  );
  return children;
}
