import { createElement, useEffect, useState } from 'react';
import { untilItWorks } from '../core/until_it_works';
import type { ViewOnDemand } from './on_demand';

/** A view that nobody waits for: it comes when the first screen has all of its own. */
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
    const load = async () => {
      await untilItWorks(() => demanded.load());
      setLoaded(true);
    };
    const idle = requestIdleCallback(load, { timeout: 1000 });
    return () => cancelIdleCallback(idle);
  }, [demanded]);
  return loaded && demanded.view && createElement(demanded.view, props);
}
