import { useEffect } from 'react';
import type { PageStack } from './page_stack';

/** Milliseconds and pixels within which a further tap belongs to the one before. */
const doubleTapTime = 300;
const doubleTapRange = 24;

/**
 * The second tap of a double tap is not for what the first one opened or uncovered: a sheet would close while it
 * comes in, and a row that has come under the finger would be chosen.
 */
export function useSecondTaps(stack: PageStack): void {
  useEffect(() => {
    let last: MouseEvent | undefined;
    let hasChanged = false;
    const isSecond = (event: MouseEvent) =>
      last !== undefined && hasChanged && isDoubleTap(last, event);
    // A picture over the whole screen, for one, follows the fingers themselves and knows no clicks.
    const onDown = (down: PointerEvent) => {
      if (isSecond(down)) down.stopPropagation();
    };
    const onClick = (click: MouseEvent) => {
      // The browser counts none for a key: that was meant by itself, and so is the tap after it.
      if (click.detail === 0) last = undefined;
      else if (isSecond(click)) {
        click.preventDefault();
        click.stopPropagation();
      } else {
        last = click;
        hasChanged = false;
      }
    };
    window.addEventListener('pointerdown', onDown, true);
    window.addEventListener('click', onClick, true);
    const stop = stack.entries.listen(() => {
      hasChanged = true;
    });
    return () => {
      stop();
      window.removeEventListener('pointerdown', onDown, true);
      window.removeEventListener('click', onClick, true);
    };
  }, [stack]);
}

function isDoubleTap(first: MouseEvent, next: MouseEvent): boolean {
  const way = Math.hypot(next.clientX - first.clientX, next.clientY - first.clientY);
  return next.timeStamp - first.timeStamp < doubleTapTime && way < doubleTapRange;
}
