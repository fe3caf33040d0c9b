/*
 * Puts the update center together from the stored files, the server's address and the host app.
 * The center and its package store get the same running version, so both judge what is newer by
 * one measure.
 */
import { appVersion } from '../../core/brand_name';
import { type Provider, provider } from '../../core/providers';
import { nowMs } from '../../core/time_stamp_util';
import * as DataProviders from '../data_providers';
import * as PlatformProviders from '../platform_providers';
import { AppUpdateBridge } from './app_update_bridge';
import { AppUpdateCenter } from './app_update_center';
import { AppUpdatePackage } from './app_update_package';
import { fetchOffer, LastRun } from './app_update_wire';

export const appUpdateCenter: Provider<AppUpdateCenter> = provider('appUpdateCenter', (ref) => {
  const files = ref.get(PlatformProviders.files);
  const server = ref.get(DataProviders.apiServer);
  const center = new AppUpdateCenter({
    current: appVersion,
    server,
    // Binds the address, so the center can ask without knowing it.
    fetchOffer: () => fetchOffer(server),
    packages: new AppUpdatePackage(files, appVersion),
    bridge: new AppUpdateBridge(ref.get(PlatformProviders.host)),
    lastRun: new LastRun(files),
    now: nowMs,
  });
  // The center ends together with its provider.
  ref.onDispose(() => center.dispose());
  return center;
});
