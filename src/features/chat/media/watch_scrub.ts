/*
 * Turns pointer and key events on the scrubber into calls on the controls. A press or move goes to
 * `scrubTo` as a share of the width, and then lifting ends the scrub while a cancelled pointer
 * drops it. `finger` ties these handlers to one pointer, and one abort signal removes all the
 * listeners together.
 */
import type { VideoControls } from './video_controls';

const step = 5000;

/** Lets a finger, or the arrow keys, choose the place in the video. Returns what ends it. */
export function watchScrub(
  scrubber: HTMLElement,
  controls: Pick<VideoControls, 'duration' | 'position' | 'scrubTo' | 'endScrub' | 'cancelScrub'>,
): () => void {
  const watching = new AbortController();
  const { signal } = watching;
  let finger: number | undefined;

  const follow = ({ clientX }: PointerEvent) => {
    const { left, width } = scrubber.getBoundingClientRect();
    controls.scrubTo(width > 0 ? Math.min(1, Math.max(0, (clientX - left) / width)) : 0);
  };
  const onDown = (event: PointerEvent) => {
    // A finger that rests here is not pressing the message.
    event.stopPropagation();
    if (!event.isPrimary || event.button !== 0) return;
    finger = event.pointerId;
    // Capture keeps the moves and the lift coming here when the finger slides off the scrubber.
    scrubber.setPointerCapture(finger);
    follow(event);
  };
  const onMove = (event: PointerEvent) => {
    if (event.pointerId === finger) follow(event);
  };
  const onEnd = (event: PointerEvent) => {
    if (event.pointerId !== finger) return;
    finger = undefined;
    if (event.type === 'pointerup') controls.endScrub();
    else controls.cancelScrub();
  };
  const onKey = (event: KeyboardEvent) => {
    const { duration, position } = controls;
    const direction = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 }[event.key];
    // Other keys, and a video of unknown length, keep the browser's default action.
    if (!direction || duration <= 0) return;
    event.preventDefault();
    // Takes the same path as a finger, so the seek happens in `endScrub`. At 178,000 of 180,000 a
    // step forward would pass the end and is cut to 1.
    controls.scrubTo(Math.min(1, Math.max(0, (position + direction * step) / duration)));
    controls.endScrub();
  };
  const onMenu = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };

  scrubber.addEventListener('pointerdown', onDown, { signal });
  scrubber.addEventListener('pointermove', onMove, { signal });
  scrubber.addEventListener('pointerup', onEnd, { signal });
  scrubber.addEventListener('pointercancel', onEnd, { signal });
  scrubber.addEventListener('keydown', onKey, { signal });
  scrubber.addEventListener('contextmenu', onMenu, { signal });
  return () => watching.abort();
}
