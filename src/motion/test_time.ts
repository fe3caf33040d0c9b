import { onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

/**
 * For tests: animations and transitions stand at their start until the functions below move them, or the test ends. A
 * busy machine would let them pass before the test looks.
 */
export async function stopTime(): Promise<void> {
  const setRate = (playbackRate: number) =>
    cdp().send('Animation.setPlaybackRate', { playbackRate });
  await cdp().send('Animation.enable');
  await setRate(0);
  onTestFinished(async () => {
    await setRate(1);
  });
}

/** For tests: stops what plays on the element, and in it, at a moment after its start. */
export function standAt(element: Element, ms: number): void {
  for (const animation of element.getAnimations({ subtree: true })) {
    animation.pause();
    animation.currentTime = ms;
  }
}

/** For tests: plays everything on the page, or in the element, to its end. */
export function playOut(element?: Element): void {
  const playing = element?.getAnimations({ subtree: true }) ?? document.getAnimations();
  for (const animation of playing) animation.finish();
}
