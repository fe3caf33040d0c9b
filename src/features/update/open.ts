import type { KelvoHost } from '../../platform/host_bridge';
import { ViewOnDemand } from '../../widgets/on_demand';

/** Only a host app can install packages; a web app is new each time it starts. */
export function canUpdate(): boolean {
  return (window as { kelvoHost?: KelvoHost }).kelvoHost?.installsUpdates === true;
}

export const appUpdateHost = new ViewOnDemand<object>(async () => {
  const { AppUpdateHost } = await import('./app_update_host');
  return AppUpdateHost;
});
