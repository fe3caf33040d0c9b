import { useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { useBusyGrace } from '../../../motion/busy_grace';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';

/** Asks whether models are to go, and says how many agents would be left without one. */
export function useDeleteQuestion() {
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const isShown = useIsShown();
  const [counting, setCounting] = useState(false);
  return {
    /** The count takes its time. */
    waits: useBusyGrace(counting),
    async ask(question: {
      title: string;
      modelNames: readonly string[];
      /** `agents` is 0 also when their number could not be learned. */
      message: (agents: number) => string;
    }): Promise<boolean> {
      if (counting) return false;
      const { title, modelNames, message } = question;
      setCounting(true);
      const agents = await client.countAgentsUsingModels(new Set(modelNames)).catch(() => 0);
      if (!isShown()) return false;
      setCounting(false);
      const agreed = await overlays.confirmDanger({
        title,
        message: message(agents),
        confirmLabel: '删除',
      });
      return agreed && isShown();
    },
  };
}
