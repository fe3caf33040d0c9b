import { useIsPageShown } from '../../motion/pages/page_context';
import { useOverlayHost } from './overlay_context';

export interface Reports {
  done(text: string, icon?: 'ok' | 'check'): void;
  failed(text: string): void;
}

/**
 * Tells the member what came of something, as long as the page is there on which they asked for it. The row or the
 * button may have gone with the success.
 */
export function useReports(): Reports {
  const { toast, metrics } = useOverlayHost();
  const isPageShown = useIsPageShown();
  return {
    done: (text, icon = 'ok') => {
      if (isPageShown()) toast.show(icon, text);
    },
    failed: (text) => {
      if (!isPageShown()) return;
      // What is to be put right may stand in a field, and the keyboard be open for it.
      const { keyboard } = metrics.value;
      const bottom = keyboard > 0 ? keyboard + 16 : undefined;
      toast.show('alert', text, { failed: true, bottom });
    },
  };
}
