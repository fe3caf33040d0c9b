import { useLayoutEffect } from 'react';

/** The system's status bar goes with a black page while the view is there. */
export function useDarkBars(): void {
  useLayoutEffect(() => {
    const meta = document.createElement('meta');
    meta.name = 'theme-color';
    meta.content = '#000000';
    // The first one that fits counts.
    document.head.prepend(meta);
    return () => meta.remove();
  }, []);
}
