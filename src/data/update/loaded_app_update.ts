import { ValueNotifier } from '../../core/notifier';
import { type Provider, provider } from '../../core/providers';
import type { AppUpdateCenter } from './app_update_center';

/** Undefined where no host app could install an update; then its code is not loaded. */
export const loadedAppUpdate: Provider<ValueNotifier<AppUpdateCenter | undefined>> = provider(
  'loadedAppUpdate',
  () => new ValueNotifier<AppUpdateCenter | undefined>(undefined),
);
