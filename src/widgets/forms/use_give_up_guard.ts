import { useEffect, useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { usePage, usePopGuard } from '../../motion/pages/page_context';
import { useOverlays } from '../overlays/kelvo_overlays';
import { giveUpQuestion } from './give_up_question';

/**
 * Whatever leads out of a form asks first while there is something `atStake`: its cross, a tap beside it, a drag, Escape,
 * the way back. While the form is on its way to the server, nothing leads out.
 */
export function useGiveUpGuard({
  busy,
  atStake,
  onGiveUp,
}: {
  busy: boolean;
  atStake: boolean;
  /** The member wants none of it. */
  onGiveUp?: () => void;
}): void {
  const page = usePage();
  const overlays = useOverlays();
  const [asks] = useState(() => new ValueNotifier(false));
  const mayAsk = atStake && !busy;
  // The question goes once there is nothing to ask any more.
  useEffect(() => {
    if (!mayAsk) return;
    return () => {
      asks.value = false;
    };
  }, [asks, mayAsk]);
  const ask = async () => {
    if (asks.value) return;
    asks.value = true;
    const agreed = await overlays.confirmDanger(giveUpQuestion, asks);
    asks.value = false;
    if (!agreed) return;
    onGiveUp?.();
    page?.pop();
  };
  usePopGuard(!atStake, () => void ask());
  usePopGuard(!busy);
}
