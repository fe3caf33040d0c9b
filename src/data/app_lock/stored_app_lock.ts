import { type Provider, provider } from '../../core/providers';
import type { AppLockRecord } from './app_lock_record';

/** Where the lock lies in the device's storage. */
export const appLockKey = 'kelvo.appLock';

/** The lock found on the device; start-up gives it. */
export const appLockBootstrap: Provider<AppLockRecord | undefined> = provider(
  'appLockBootstrap',
  () => undefined,
);

/** On which the tabs of a browser tell each other that the stored lock has changed. */
export const appLockTabs: Provider<BroadcastChannel> = provider('appLockTabs', (ref) => {
  const tabs = new BroadcastChannel(appLockKey);
  ref.onDispose(() => tabs.close());
  return tabs;
});
