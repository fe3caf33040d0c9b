import { KelvoApiError } from '../../core/kelvo_api_error';
import { useToast } from '../../widgets/overlays/overlay_context';

/** Tells why something was not done, in the server's words where it has given any. */
export function useFailureToast(): (error: unknown, otherwise: string) => void {
  const toast = useToast();
  return (error, otherwise) => {
    const text = KelvoApiError.textOf(error, otherwise);
    toast.show('alert', text, { failed: true });
  };
}
