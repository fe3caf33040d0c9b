import { useEffect, useRef, useState } from 'react';

interface Owned {
  dispose(): void;
}

/** React may make a view several times before it stands, and tells nobody of those that it threw away. */
const thrownAway = new FinalizationRegistry<Owned>((owned) => owned.dispose());

/**
 * An object that the view makes for itself and disposes when it goes. What was made for a view that never stood is
 * disposed some time later, when another may stand in its place: so `make` makes all of it anew, and what others would
 * notice begins and ends in an effect.
 *
 * After a hot reload React ends all effects of a view and begins them anew, though the view stays: its object must
 * outlive that.
 */
export function useOwned<T extends Owned>(make: () => T): T {
  // Only the view holds it: when it is collected, so was the view.
  const [hold] = useState(() => {
    const hold = { owned: make() };
    thrownAway.register(hold, hold.owned, hold);
    return hold;
  });
  const { owned } = hold;
  const isShown = useRef(false);
  useEffect(() => {
    thrownAway.unregister(hold);
    isShown.current = true;
    return () => {
      isShown.current = false;
      queueMicrotask(() => {
        if (!isShown.current) owned.dispose();
      });
    };
  }, [hold, owned]);
  return owned;
}
