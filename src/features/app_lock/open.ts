import { GroupedViewOnDemand } from '../../widgets/on_demand';

/** The page for turning the lock on and off, for `OnDemand`. */
export const appLockSettings = new GroupedViewOnDemand<object>(async () => {
  const { AppLockSettingsPage } = await import('./app_lock_settings_page');
  return AppLockSettingsPage;
});
