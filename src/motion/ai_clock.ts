/**
 * Sets the endless CSS animations of an element and of what is in it to one shared clock, so that all the
 * pulsing dots on screen move in step, whenever each appeared. Fits as a `ref`.
 */
export function keepInStep(element: Element | null): void {
  // Asked for its animations before they begin, a row out of sight would be laid out.
  element?.addEventListener('animationstart', setAll);
}

function setAll({ currentTarget }: Event): void {
  const animations = (currentTarget as Element).getAnimations({ subtree: true });
  for (const animation of animations) animation.startTime = 0;
}
