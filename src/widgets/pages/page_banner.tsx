import { useContext, useEffect, useLayoutEffect, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { useOverlayFrame } from '../overlays/overlay_frame';
import { ConnectionBanner } from './connection_banner';
import { ConnectionWatch } from './connection_watch';
import { BannerRoomContext } from './contacts_nav_scaffold';

/** Tells on a page over the tabs that the live link is lost. Beside the tabs, their own banner does. */
export function PageBanner() {
  const { pad } = useOverlayFrame();
  const { state } = useProvider(DataProviders.wsConnectionManager);
  const [watch] = useState(() => new ConnectionWatch());
  useEffect(() => watch.follow(state), [watch, state]);
  const shown = useValue(watch) !== 'hidden' && !pad;
  const makeRoom = useContext(BannerRoomContext);
  useLayoutEffect(() => makeRoom?.(shown), [makeRoom, shown]);
  return !pad && <ConnectionBanner watch={watch} />;
}
