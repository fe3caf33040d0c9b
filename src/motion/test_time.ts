/** For tests: stops what plays on the element, and in it, at a moment after its start. */
export function standAt(element: Element, ms: number): void {
  for (const animation of element.getAnimations({ subtree: true })) {
    animation.pause();
    animation.currentTime = ms;
  }
}

/** For tests: plays everything on the page to its end. */
export function playOut(): void {
  for (const animation of document.getAnimations()) animation.finish();
}
