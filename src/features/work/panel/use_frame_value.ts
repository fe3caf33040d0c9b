import { useCallback, useSyncExternalStore } from 'react';
import type { ValueListenable } from '../../../core/notifier';

/** The notifier's value; however often it changes, the view renders at most once a frame for it. */
export function useFrameValue<T>(notifier: ValueListenable<T>): T {
  const subscribe = useCallback(
    (onChange: () => void) => {
      let frame: number | undefined;
      const stop = notifier.listen(() => {
        frame ??= requestAnimationFrame(() => {
          frame = undefined;
          onChange();
        });
      });
      return () => {
        stop();
        if (frame !== undefined) cancelAnimationFrame(frame);
      };
    },
    [notifier],
  );
  return useSyncExternalStore(subscribe, () => notifier.value);
}
