import type { ProviderContainer } from '../../core/providers';
import type { AppLockRecord } from '../../data/app_lock/app_lock_record';
import { appLockKey, appLockTabs } from '../../data/app_lock/stored_app_lock';
import type { KeyValueStorage } from '../../platform/key_value_storage';

interface FoundAppLock {
  readonly record: AppLockRecord;
  /** Lays the lock over the app; to be called before anything is shown. */
  readonly seat: (container: ProviderContainer) => void;
}

/** The lock found on the device. Most have none, and then its code is not loaded. */
export async function findAppLock(
  storage: KeyValueStorage,
  memberId: string | undefined,
): Promise<FoundAppLock | undefined> {
  const stored = await storage.read(appLockKey).catch(() => 'unreadable');
  if (!stored) return undefined;
  const [{ AppLockStore }, { seatAppLock }] = await Promise.all([
    import('../../data/app_lock/app_lock_store'),
    import('./app_lock_layers'),
  ]);
  const record = await AppLockStore.readPersisted(storage, memberId);
  return record && { record, seat: seatAppLock };
}

/** The lock is one for all tabs of a browser: what is changed in one of them holds in the others. */
export function followAppLockOfOtherTabs(container: ProviderContainer): void {
  container.get(appLockTabs).onmessage = async () => {
    const { seatAppLock } = await import('./app_lock_layers');
    await seatAppLock(container).handleOtherTab();
  };
}
