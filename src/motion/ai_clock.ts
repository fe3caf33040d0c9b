const waiting = new Set<Element>();

/**
 * Sets the endless CSS animations of an element and of what is in it to one shared clock, so that all the
 * pulsing dots on screen move in step, whenever each appeared. Fits as a `ref`.
 */
export function keepInStep(element: Element | null): void {
  if (!element) return;
  // Together, as the rows of a list appear: each question after a change has the browser work out the page anew.
  if (waiting.size === 0) queueMicrotask(setAll);
  waiting.add(element);
}

function setAll(): void {
  const animations = [...waiting].flatMap((element) => element.getAnimations({ subtree: true }));
  waiting.clear();
  for (const animation of animations) animation.startTime = 0;
}
