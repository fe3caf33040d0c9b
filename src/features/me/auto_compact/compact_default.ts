import { ValueNotifier } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import * as DataProviders from '../../../data/data_providers';

/** The member's default line in percent, for as far as it is known: the tab shows what the page changes. */
export const compactDefault: Provider<ValueNotifier<number | undefined>> = provider(
  'compactDefault',
  (ref) => {
    const known = new ValueNotifier<number | undefined>(undefined);
    DataProviders.onSignOut(ref, () => {
      known.value = undefined;
    });
    return known;
  },
);
