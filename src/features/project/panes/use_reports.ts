import * as FailText from '../../../core/fail_text';
import { useIsShown } from '../../../core/use_is_shown';
import { useToast } from '../../../widgets/overlays/overlay_context';

/** Tells the member what came of something, unless they have gone on meanwhile. */
export function useReports() {
  const toast = useToast();
  const isShown = useIsShown();
  return {
    done: (text: string) => {
      if (isShown()) toast.show('ok', text);
    },
    /** In the server's words, if those are worth showing. */
    failed: (error: unknown, text: string) => {
      if (isShown()) toast.show('alert', FailText.apiMessage(error) ?? text, { failed: true });
    },
  };
}
