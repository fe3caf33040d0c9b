import { useEffect } from 'react';
import { isOutOfReach } from './out_of_reach';
import type { PageStack } from './page_stack';
import styles from './page_stack_view.module.css';

/** Milliseconds and pixels within which a further tap belongs to the one before. */
const doubleTapTime = 300;
const doubleTapRange = 24;
/** A mouse that goes further than this with its button down is dragging, which ends with a click, too. */
const slop = 8;

/** What a finger came down on, and where. */
interface Press {
  readonly layer: Element | null;
  readonly button: Element | null;
  readonly x: number;
  readonly y: number;
}

/**
 * Four rules for all buttons:
 * - A tap is for what the finger came down on, also when something comes above it meanwhile and moves it away.
 * - One that began before the page came is not for the page.
 * - Further quick taps at the same place are not for what the first one opened or uncovered: a sheet would close while it
 *   comes in.
 * - A key is not for a page that is beneath another one.
 */
export function useMeantTaps(stack: PageStack): void {
  useEffect(() => {
    let last: MouseEvent | undefined;
    let hasChanged = false;
    let cameAt = 0;
    let press: Press | undefined;
    const isFurtherTap = (event: MouseEvent) =>
      last !== undefined && hasChanged && isDoubleTap(last, event);
    const beganBeneath = (click: MouseEvent) => isAbove(layerOf(click), press?.layer);
    // A picture over the whole screen, for one, follows the fingers themselves and knows no clicks.
    const onDown = (down: PointerEvent) => {
      if (isFurtherTap(down)) down.stopPropagation();
      const layer = layerOf(down);
      press = {
        // A busy phone hears of the finger late, and finds the new page under it.
        layer: down.timeStamp < cameAt ? (layer?.previousElementSibling ?? layer) : layer,
        button: buttonOf(down.target),
        x: down.clientX,
        y: down.clientY,
      };
    };
    const onClick = (click: MouseEvent) => {
      // The browser counts none for a key or a screen reader.
      if (click.detail === 0) {
        if (isKeyBeneath(click)) return swallow(click);
        // It was meant by itself, and so is the tap after it.
        last = undefined;
        return;
      }
      const isMeant = !isFurtherTap(click) && !beganBeneath(click);
      last = click;
      if (!isMeant) return swallow(click);
      hasChanged = false;
      if (!press || !hasMoved(press, click)) return;
      swallow(click);
      const isDrag = Math.hypot(click.clientX - press.x, click.clientY - press.y) > slop;
      if (!isDrag) press.button?.dispatchEvent(new MouseEvent('click', click));
    };
    window.addEventListener('pointerdown', onDown, true);
    window.addEventListener('click', onClick, true);
    const stop = stack.entries.listen((entries) => {
      hasChanged = true;
      const entry = entries.at(-1);
      // Panels are small: they are there before a finger could be late.
      if (entry?.driver.status !== 'dismissed' || entry.route.barrier) return;
      const stopWaiting = entry.driver.onStatus(() => {
        stopWaiting();
        cameAt = performance.now();
      });
    });
    return () => {
      stop();
      window.removeEventListener('pointerdown', onDown, true);
      window.removeEventListener('click', onClick, true);
    };
  }, [stack]);
}

function swallow(click: MouseEvent): void {
  click.preventDefault();
  click.stopPropagation();
}

function isDoubleTap(first: MouseEvent, next: MouseEvent): boolean {
  const way = Math.hypot(next.clientX - first.clientX, next.clientY - first.clientY);
  return next.timeStamp - first.timeStamp < doubleTapTime && way < doubleTapRange;
}

function layerOf({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(`.${styles.layer}`) : null;
}

function buttonOf(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest('button, a') : null;
}

/** Whether the click is for something else because another thing lies now where the finger came down. */
function hasMoved({ button, x, y }: Press, { target }: Event): boolean {
  return buttonOf(target) !== button && buttonOf(document.elementFromPoint(x, y)) !== button;
}

function isAbove(layer: Element | null, other: Element | null = null): boolean {
  if (!layer || !other) return false;
  return (other.compareDocumentPosition(layer) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}

/** The focus stays on what was tapped until the new page is there. */
function isKeyBeneath({ isTrusted, target }: Event): boolean {
  return isTrusted && target instanceof Element && isOutOfReach(target);
}
