import { type RefObject, useLayoutEffect } from 'react';
import type { ValueListenable } from '../../core/notifier';
import { flightLook, type Spot } from './chat_viewer_flight';
import type { ChatViewerHand } from './chat_viewer_hand';
import * as ChatViewerTransform from './chat_viewer_transform';

/** What moves the picture while it stands. */
type MovedPicture = Pick<ChatViewerHand, 'pull' | 'stand' | 'stage' | 'listen'>;

/**
 * Paints every step of the viewer: as it comes and goes with `driver`, the picture flies out of its frame and back
 * into it; while it stands, it follows the hand. What else is on `root` fades by its `--left`. Without `frame` the
 * picture fades as well.
 */
export function useViewerLook(
  driver: ValueListenable<number> | undefined,
  hand: MovedPicture,
  { root, moved }: Record<'root' | 'moved', RefObject<HTMLElement | null>>,
  frame: HTMLElement | undefined,
): void {
  useLayoutEffect(() => {
    const view = root.current;
    const picture = moved.current;
    if (!view || !picture) return;
    const paint = () => {
      const v = driver?.value ?? 1;
      const backdrop = ChatViewerTransform.dismissOpacity(hand.pull);
      view.style.setProperty('--left', `${backdrop * v}`);
      const place = placeOf(hand);
      const start = v < 1 ? spotIn(view, frame) : undefined;
      const look = flightLook(
        { middle: middleOf(hand), size: hand.stage.contain },
        start ?? place,
        place,
        v,
      );
      // Only what comes out of a frame has its corners.
      if (!start) look.clipPath = '';
      Object.assign(picture.style, look, { opacity: start || v === 1 ? '' : `${v}` });
    };
    paint();
    const stops = [driver?.listen(paint), hand.listen(paint)];
    return () => {
      for (const stop of stops) stop?.();
    };
  }, [driver, hand, root, moved, frame]);

  useLayoutEffect(() => {
    if (!frame) return;
    // There is only one picture, and it has left.
    frame.style.visibility = 'hidden';
    return () => {
      frame.style.visibility = '';
    };
  }, [frame]);
}

function middleOf({ stage: { view } }: MovedPicture) {
  return { x: view.width / 2, y: view.height / 2 };
}

function placeOf(hand: MovedPicture): Spot {
  const { offset, scale } = hand.stand;
  const { width, height } = hand.stage.contain;
  const { x, y } = middleOf(hand);
  const size = scale * ChatViewerTransform.dismissScale(hand.pull);
  return {
    middle: { x: x + offset.x, y: y + offset.y },
    size: { width: width * size, height: height * size },
  };
}

/** Undefined when the frame has gone, or is not in sight. */
function spotIn(view: HTMLElement, frame: HTMLElement | undefined): Spot | undefined {
  if (!frame?.isConnected) return undefined;
  const area = view.getBoundingClientRect();
  const { left, top, right, bottom, width, height } = frame.getBoundingClientRect();
  const isInSight =
    bottom > area.top && top < area.bottom && right > area.left && left < area.right;
  if (!isInSight || width === 0 || height === 0) return undefined;
  return {
    middle: { x: (left + right) / 2 - area.left, y: (top + bottom) / 2 - area.top },
    size: { width, height },
  };
}
