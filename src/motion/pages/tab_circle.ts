import type { Unsubscribe } from '../../core/notifier';
import { isOutOfReach } from './out_of_reach';

/**
 * Has the Tab key go round in a panel. By itself the focus would go on beneath, and the page there would scroll to
 * show it.
 */
export function circleTabs(panel: HTMLElement): Unsubscribe {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || event.defaultPrevented) return;
    const stops = tabStopsOf(panel);
    if (event.shiftKey) stops.reverse();
    const { activeElement: focused } = document;
    const isBefore = event.shiftKey && focused === panel;
    if (stops.length > 0 && focused !== stops.at(-1) && !isBefore) return;
    event.preventDefault();
    (stops[0] ?? panel).focus();
  };
  panel.addEventListener('keydown', onKeyDown);
  return () => panel.removeEventListener('keydown', onKeyDown);
}

/** The browser stops at controls, and at what scrolls without having any. */
function tabStopsOf(panel: HTMLElement): HTMLElement[] {
  const seen = [...panel.querySelectorAll<HTMLElement>('*')].filter(
    (one) => (one.tabIndex >= 0 || scrolls(one)) && isThere(one),
  );
  const controls = seen.filter((one) => one.tabIndex >= 0);
  return seen.filter(
    (one) => one.tabIndex >= 0 || !controls.some((control) => one.contains(control)),
  );
}

function isThere(element: HTMLElement): boolean {
  const isUsable = !element.matches(':disabled') && !isOutOfReach(element);
  // Chromium before 121 knows it by this name alone.
  return isUsable && element.checkVisibility({ checkVisibilityCSS: true });
}

function scrolls(element: HTMLElement): boolean {
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = element;
  const isCut = scrollHeight > clientHeight || scrollWidth > clientWidth;
  return isCut && /auto|scroll/.test(getComputedStyle(element).overflow);
}
