/*
 * Tells on the login page why the app lock ended the session. The hook takes the reason from the
 * loaded lock, and the notice turns it into a sentence in the member's language.
 */
import { useState } from 'react';
import { useProvider } from '../../core/use_provider';
import type { AppLockSignOut } from '../../data/app_lock/app_lock_record';
import { loadedAppLock } from '../app_lock/app_lock_host';
import styles from './login_page.module.css';

/** Why the app lock has signed the member out, if it has: the first login page after that tells. */
export function useLockReason(): AppLockSignOut | undefined {
  const loaded = useProvider(loadedAppLock);
  // The initializer runs for the first render, and later renders keep its answer. A lock not
  // loaded by then gives undefined, and that stays too.
  const [reason] = useState(() => loaded.value?.lock.takeSignOutReason());
  return reason;
}

export function LockNotice({ reason, zh }: { reason: AppLockSignOut; zh: boolean }) {
  const [inChinese, inEnglish] = {
    tooManyAttempts: [
      '解锁密码输错 5 次，已退出登录，应用锁已关闭。',
      'You entered the wrong PIN 5 times, so you were logged out and App Lock was turned off.',
    ],
    forgotPin: ['已退出登录，应用锁已关闭。', 'You’re logged out and App Lock is off.'],
  }[reason];
  return (
    <p className={styles.notice} data-testid="login-lock-reason">
      {zh ? inChinese : inEnglish}
    </p>
  );
}
