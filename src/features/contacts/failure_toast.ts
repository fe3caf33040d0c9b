import * as FailText from '../../core/fail_text';
import { useToast } from '../../widgets/overlays/overlay_context';

/** Tells why something was not done, in the server's words where it has given any. */
export function useFailureToast(): (error: unknown, otherwise: string) => void {
  const toast = useToast();
  return (error, otherwise) => {
    const text = FailText.wordsOf(error) ?? otherwise;
    toast.show('alert', text, { failed: true });
  };
}
