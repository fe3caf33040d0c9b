import { useEffect, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { useOverlayFrame } from '../overlays/overlay_frame';
import { ConnectionBanner } from './connection_banner';
import { ConnectionWatch } from './connection_watch';

/** Tells on a page over the tabs that the live link is lost. Beside the tabs, their own banner does. */
export function PageBanner() {
  const { pad } = useOverlayFrame();
  const { state } = useProvider(DataProviders.wsConnectionManager);
  const [watch] = useState(() => new ConnectionWatch());
  useEffect(() => watch.follow(state), [watch, state]);
  return !pad && <ConnectionBanner watch={watch} />;
}
