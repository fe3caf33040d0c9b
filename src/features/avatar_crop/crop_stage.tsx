/*
 * Draws the picture under a fixed window and ties it to the `CropHand` that the page shares with
 * it. Measures of the stage go into `hand.frame`, touches go to the hand's gesture methods, and
 * the hand's notices come back as styles written straight to the image, without a render. The work
 * is done in layout effects, so the first measures are in place before the first paint.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { useOwned } from '../../core/use_owned';
import { useMotionReduce } from '../../motion/motion_scope';
import { watchViewerTouches } from '../../widgets/viewer/chat_viewer_touches';
import { type AvatarShape, baseScaleOf, type Size } from './crop_geometry';
import { CropHand } from './crop_hand';
import type { CropPicture } from './crop_picture';
import styles from './crop_stage.module.css';

/** The hand of a page that shows a `CropStage`. */
export function useCropHand(
  { size }: CropPicture,
  { maxZoom, holds }: { maxZoom: number; holds: boolean },
): CropHand {
  // The side is 1 and not 0 because the zoom is a scale divided by the base scale. With 0 that
  // would be 0 / 0, and the NaN would carry over into the first true frame.
  const hand = useOwned(
    () =>
      // The stage gives it its true measures before anything is seen.
      new CropHand({ stage: { width: 0, height: 0 }, side: 1, picture: size, maxZoom }, { holds }),
  );
  const reduce = useMotionReduce();
  useLayoutEffect(() => {
    hand.glides = !reduce;
  }, [hand, reduce]);
  return hand;
}

/** The picture, moved by the fingers under a fixed window. */
export function CropStage({
  picture,
  hand,
  shape,
  sideIn,
  busy,
}: {
  picture: CropPicture;
  hand: CropHand;
  shape: AvatarShape;
  /** How large the window is on a stage of this size. */
  sideIn: (stage: Size) => number;
  busy: boolean;
}) {
  const stage = useRef<HTMLDivElement>(null);
  const image = useRef<HTMLImageElement>(null);
  const [side, setSide] = useState(0);

  useLayoutEffect(() => {
    const element = stage.current;
    if (!element) return;
    const measure = () => {
      const size = { width: element.clientWidth, height: element.clientHeight };
      const side = sideIn(size);
      // A stage without room keeps the last usable frame; the observer measures again once its
      // size changes.
      if (side <= 0) return;
      hand.frame = { ...hand.frame, stage: size, side };
      setSide(side);
    };
    measure();
    const watch = new ResizeObserver(measure);
    watch.observe(element);
    return () => watch.disconnect();
  }, [hand, sideIn]);

  useLayoutEffect(() => {
    const show = () => {
      if (!image.current) return;
      const { frame, placement } = hand;
      // The image is laid out at the base scale, and the transform adds only the zoom: scale 0.9
      // over base 0.3 gives 3. The transform origin has to be the upper left corner, because that
      // is the corner `placement` locates.
      const base = baseScaleOf(frame);
      const { style } = image.current;
      style.width = `${frame.picture.width * base}px`;
      style.height = `${frame.picture.height * base}px`;
      style.transform = `translate(${placement.x}px, ${placement.y}px) scale(${placement.scale / base})`;
    };
    show();
    return hand.listen(show);
  }, [hand]);

  useLayoutEffect(() => {
    // When `busy` turns true the previous cleanup detaches the touches, and they are attached
    // again once it turns false.
    if (!stage.current || busy) return;
    const touches = {
      onStart: hand.onStart.bind(hand),
      onMove: hand.onMove.bind(hand),
      onEnd: () => hand.onEnd(),
      onDoubleTap: () => {},
    };
    return watchViewerTouches(stage.current, touches, () => {});
  }, [hand, busy]);

  return (
    <div ref={stage} className={styles.stage} data-testid="crop-stage">
      <img
        ref={image}
        className={styles.picture}
        src={picture.image.src}
        alt=""
        draggable={false}
      />
      <div className={styles.window} style={{ width: side, height: side }} data-shape={shape} />
    </div>
  );
}
