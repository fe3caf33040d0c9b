import { useEffect, useRef, useState } from 'react';

/**
 * An object that the view makes for itself and disposes when it goes. After a hot reload React ends all effects of a
 * view and begins them anew, though the view stays: its object must outlive that.
 */
export function useOwned<T extends { dispose(): void }>(make: () => T): T {
  const [owned] = useState(make);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
      queueMicrotask(() => {
        if (!isShown.current) owned.dispose();
      });
    };
  }, [owned]);
  return owned;
}
