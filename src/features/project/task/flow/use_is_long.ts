import { type RefObject, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';

const texts = new WeakMap<Element, (lines: number) => void>();
let observer: ResizeObserver | undefined;

/**
 * Hears of texts once the browser has laid them out, and before it paints. All are measured before any view changes:
 * else each one would lay out the page again.
 */
function measureAll(entries: readonly ResizeObserverEntry[]): void {
  const lengths = entries.map(({ target }) => {
    const lineHeight = Number.parseFloat(getComputedStyle(target).lineHeight);
    return { target, lines: Math.round(target.scrollHeight / lineHeight) };
  });
  flushSync(() => {
    for (const { target, lines } of lengths) texts.get(target)?.(lines);
  });
}

/** Whether the text in the element has more lines than that, also while they are cut off. */
export function useIsLong(
  element: RefObject<HTMLElement | null>,
  text: string,
  lines: number,
): boolean {
  const [isLong, setIsLong] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text may be longer in a box of the same size
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    observer ??= new ResizeObserver(measureAll);
    const sizes = observer;
    texts.set(current, (count) => setIsLong(count > lines));
    sizes.observe(current);
    return () => sizes.unobserve(current);
  }, [element, text, lines]);
  return isLong;
}
