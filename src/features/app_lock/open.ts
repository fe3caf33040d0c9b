import { ViewOnDemand } from '../../widgets/on_demand';

/** The page for turning the lock on and off, for `OnDemand`. */
export const appLockSettings = new ViewOnDemand<object>(async () => {
  const { AppLockSettingsPage } = await import('./app_lock_settings_page');
  return AppLockSettingsPage;
});
