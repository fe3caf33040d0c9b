import { createElement, useEffect, useState } from 'react';
import type { ViewOnDemand } from './on_demand';

/** A view that nobody waits for: it comes when the first screen has all of its own, or not at all. */
export function LateView<Props extends object>({
  of: demanded,
  props,
}: {
  of: ViewOnDemand<Props>;
  props: Props;
}) {
  const [loaded, setLoaded] = useState(demanded.view !== undefined);
  useEffect(() => {
    if (demanded.view) return;
    const load = () =>
      demanded.load().then(
        () => setLoaded(true),
        (error) => console.warn('[late-view]', error),
      );
    const idle = requestIdleCallback(load, { timeout: 1000 });
    return () => cancelIdleCallback(idle);
  }, [demanded]);
  return loaded && demanded.view && createElement(demanded.view, props);
}
