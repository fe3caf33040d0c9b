import { useIsShown } from '../../../core/use_is_shown';
import { useToast } from '../../../widgets/overlays/overlay_context';
import type { ArchiveOutcome } from './archive_outcome';

/** Tells the member how something went; nothing when there was nothing to do, or they have left. */
export function useOutcomeToast(): (outcome: ArchiveOutcome | undefined) => void {
  const toast = useToast();
  const isShown = useIsShown();
  return (outcome) => {
    if (!outcome || !isShown()) return;
    const { failed, message } = outcome;
    toast.show(failed ? 'alert' : 'check', message, { failed });
  };
}
