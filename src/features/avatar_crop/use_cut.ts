import { useState } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { usePopGuard } from '../../motion/pages/page_context';
import type { PageEntry } from '../../motion/pages/page_stack';
import { useReports } from '../../widgets/overlays/use_reports';
import type { CropHand } from './crop_hand';
import { type CropPicture, cutOut, exportFailed } from './crop_picture';

/** Ends the page with what stands in the window. Until that is drawn the page cannot be left. */
export function useCut(page: PageEntry<Blob>, picture: CropPicture, hand: CropHand) {
  const [busy, setBusy] = useState(false);
  const isShown = useIsShown();
  const reports = useReports();
  usePopGuard(!busy);
  const cut = async (side?: number) => {
    if (busy) return;
    setBusy(true);
    try {
      const avatar = await cutOut(picture, hand.frame, hand.placement, side);
      if (isShown()) page.pop(avatar);
    } catch {
      if (!isShown()) return;
      setBusy(false);
      reports.failed(exportFailed);
    }
  };
  return { busy, cut: (side?: number) => void cut(side) };
}
