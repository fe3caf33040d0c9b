import { useEffect } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { useOwned } from '../../core/use_owned';
import { useProvider } from '../../core/use_provider';
import { useRead, useValue } from '../../core/use_value';
import * as ShareInProviders from '../../data/share_in/share_in_providers';
import { loadedAppUpdate } from '../../data/update/loaded_app_update';
import { useRootStack } from '../../motion/pages/page_context';
import { useToast } from '../../widgets/overlays/overlay_context';
import { loadedAppLock } from '../app_lock/app_lock_host';
import type { ShareInHostProps } from './late_host';
import { ShareOffers } from './share_offers';

/** Offers what other apps have shared as soon as the member can decide about it. Shows nothing itself. */
export function ShareInHost({ land }: ShareInHostProps) {
  const inbox = useProvider(ShareInProviders.shareInbox);
  const sender = useProvider(ShareInProviders.shareSender);
  const stack = useRootStack();
  const toast = useToast();
  const offers = useOwned(
    () =>
      new ShareOffers({
        inbox,
        sender,
        stack,
        toast,
        choose: async (batch) => {
          const { showShareSend } = await import('./share_send_sheet');
          return showShareSend(stack, { kind: 'batch', batch });
        },
        land,
      }),
  );
  useEffect(() => void offers.reportUnfinished(), [offers]);
  const batch = useValue(inbox.pending);
  const mustWait = useMustWait();
  useEffect(() => {
    if (!batch || mustWait) return;
    let mayOffer = true;
    const offer = () => {
      if (mayOffer) offers.offer(batch);
    };
    // The sheet would open over what has come up while its code was loading.
    import('./share_send_sheet').then(offer, offer);
    return () => {
      mayOffer = false;
    };
  }, [offers, batch, mustWait]);
  return null;
}

const never = new ValueNotifier(false);

/** Nothing is offered on a locked or covered app, nor over an update that the app cannot do without. */
function useMustWait(): boolean {
  const lock = useValue(useProvider(loadedAppLock))?.lock;
  const isHidden = useRead(
    lock ?? never,
    () => lock !== undefined && (lock.value.locked || lock.value.covered),
  );
  const isLockShown = useValue(lock?.lockShown ?? never);
  const update = useValue(useProvider(loadedAppUpdate));
  const mustUpdate = useRead(
    update ?? never,
    () => update?.value.box !== undefined && update.value.offer?.forced === true,
  );
  return isHidden || isLockShown || mustUpdate;
}
