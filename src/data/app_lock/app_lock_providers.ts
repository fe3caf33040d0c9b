/*
 * Builds the lock and ties it to the rest of the app. Sign-in and lifecycle changes flow into it,
 * while its own state flows out to the push manager and to the system's list of recent apps. Each
 * stored change of the record is posted to the other tabs.
 */
import { type Provider, provider } from '../../core/providers';
import { DeviceBiometrics } from '../../platform/biometrics';
import { isStored } from '../auth/auth_repository';
import * as DataProviders from '../data_providers';
import * as PlatformProviders from '../platform_providers';
import { AppLock } from './app_lock';
import { AppLockPlatform } from './app_lock_platform';
import { AppLockStore } from './app_lock_store';
import { AppLockBiometricGateway } from './biometric_gateway';
import { appLockBootstrap, appLockTabs } from './stored_app_lock';

export const appLockPlatform: Provider<AppLockPlatform> = provider(
  'appLockPlatform',
  (ref) => new AppLockPlatform(ref.get(PlatformProviders.host)),
);

export const appLock: Provider<AppLock> = provider('appLock', (ref) => {
  const auth = ref.get(DataProviders.authStore);
  const storage = ref.get(PlatformProviders.storage);
  const lifecycle = ref.get(PlatformProviders.lifecycle).state;
  const platform = ref.get(appLockPlatform);
  const tabs = ref.get(appLockTabs);
  const lock = new AppLock({
    store: new AppLockStore(storage, () => tabs.postMessage('changed')),
    biometrics: new AppLockBiometricGateway(
      new DeviceBiometrics(ref.get(PlatformProviders.host), storage),
      () => navigator.languages,
    ),
    isSignInStored: () => isStored(storage, auth.value.token),
    // `forceLogout` runs even when `logout` fails. The failure still reaches the lock, which then
    // keeps its record, marked as clearing.
    signOut: () => auth.logout().finally(() => auth.forceLogout()),
    record: ref.get(appLockBootstrap),
    memberId: auth.value.memberId,
    lifecycle: lifecycle.value,
  });
  ref.onDispose(() => lock.dispose());
  ref.onDispose(auth.listen(({ memberId }) => lock.handleMember(memberId)));
  ref.onDispose(lifecycle.listen((state) => lock.handleLifecycle(state)));
  // Raises `appearance` from 0 to 1 for a lock that starts locked. `promptFor(0)` would return
  // early, as 0 counts as prompted already.
  if (lifecycle.value === 'resumed') lock.handleLifecycle('resumed');

  const push = ref.get(DataProviders.pushManager);
  ref.onDispose(lock.bindHold((held) => push.holdOpens(held)));

  let hidden = false;
  const hideFromRecents = () => {
    // `hidden` is what the platform was last told, so other state changes cause no call.
    if (lock.value.enabled === hidden) return;
    hidden = !hidden;
    void platform.setRecentsHidden(hidden);
  };
  hideFromRecents();
  ref.onDispose(lock.listen(hideFromRecents));
  return lock;
});
