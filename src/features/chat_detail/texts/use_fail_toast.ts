import { useOverlayHost } from '../../../widgets/overlays/overlay_context';

/** Tells of a failure, above the keyboard while that is open. */
export function useFailToast(): (text: string) => void {
  const { toast, metrics } = useOverlayHost();
  return (text) => {
    const { keyboard } = metrics.value;
    const bottom = keyboard > 0 ? keyboard + 16 : undefined;
    toast.show('alert', text, { failed: true, bottom });
  };
}
