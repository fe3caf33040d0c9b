import { createContext, useContext } from 'react';
import type { ValueListenable } from '../../core/notifier';
import { useRead } from '../../core/use_value';
import type { WindowMetrics } from '../../platform/window_metrics';
import type { KelvoToast } from './kelvo_toast';

/** What `KelvoToastHost` gives to the views below it. */
export interface OverlayHost {
  readonly toast: KelvoToast;
  readonly metrics: ValueListenable<WindowMetrics>;
}

export const OverlayHostContext = createContext<OverlayHost | undefined>(undefined);

export function useOverlayHost(): OverlayHost {
  const host = useContext(OverlayHostContext);
  if (!host) throw new Error('no KelvoToastHost around a view with overlays');
  return host;
}

/** The text size that the member has set in the system; for places that are arithmetic. Styles read `--text-scale`. */
export function useTextScale(): number {
  const { metrics } = useOverlayHost();
  return useRead(metrics, () => metrics.value.textScale);
}

/** The app's toasts: `toast.show('ok', '已保存')`. */
export function useToast(): KelvoToast {
  return useOverlayHost().toast;
}
