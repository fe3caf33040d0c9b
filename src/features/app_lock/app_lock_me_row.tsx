/*
 * Draws the app lock's row for a list of settings, with its state as the value; where it leads and
 * how it is divided comes from the caller's props.
 */
import type { ComponentProps } from 'react';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import { appLock } from '../../data/app_lock/app_lock_providers';
import { KelvoGroupRow } from '../../widgets/rows/group_row';
import { useAppLockText } from './app_lock_text';

/** The way to the lock's settings, which tells whether it is on. */
export function AppLockMeRow(
  props: Pick<ComponentProps<typeof KelvoGroupRow>, 'onClick' | 'selected' | 'topDivider'>,
) {
  const lock = useProvider(appLock);
  const enabled = useRead(lock, (lock) => lock.value.enabled);
  // Just `in` is used here, which does not depend on the biometric kind, so any kind would give
  // the same words.
  const text = useAppLockText('android');
  return (
    <KelvoGroupRow
      icon={{ kind: 'shield', background: '#ffb020' }}
      title={text.in('应用锁', 'App Lock')}
      value={enabled ? text.in('打开', 'On') : text.in('关闭', 'Off')}
      {...props}
      chevron
      data-testid="me-row-app-lock"
    />
  );
}
