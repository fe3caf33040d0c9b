/*
 * Shows a picture under a square window, with a slider for the zoom and a line about its size, and
 * offers to cut or cancel. One `CropHand` is shared by the stage, the slider, the size line and
 * `useCut`. The placement lives in that hand and not in React state: fingers and slider write to
 * it, and whatever shows the zoom follows it from there. While `busy` is true the stage, the
 * slider and both buttons take no input, so the member cannot move the picture during the cut.
 */
import { useLayoutEffect, useRef } from 'react';
import { useRead } from '../../core/use_value';
import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import type { PageEntry } from '../../motion/pages/page_stack';
import { Pressable } from '../../motion/pressable';
import { DuoSafeArea } from '../../widgets/duo/duo_safe_area';
import { useDuoTopBar } from '../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../widgets/duo/duo_top_bar_motion';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { useDarkBars } from '../../widgets/viewer/use_dark_bars';
import styles from './avatar_crop_page.module.css';
import * as CropGeometry from './crop_geometry';
import type { CropHand } from './crop_hand';
import type { CropPicture } from './crop_picture';
import { CropStage, useCropHand } from './crop_stage';
import { useCut } from './use_cut';

/** On a phone that is held sideways there is less room. */
const sideFor = (most: number) => (stage: CropGeometry.Size) =>
  Math.min(most, stage.width - 32, stage.height - 32);
/**
 * Both are made once, outside the component, because `CropStage` sets up its measuring again
 * whenever the function it gets is a new one. A phone stage of 390 by 500 gives min(300, 358, 468)
 * = 300, and one of 700 by 250 gives 218. A stage under 32 pixels gives a negative side, which
 * `CropStage` ignores.
 */
const padSide = sideFor(400);
const phoneSide = sideFor(300);
/** A picture with fewer pixels than this on a side makes a blurred avatar. */
const sharpSide = 512;

/** Where the member cuts an agent's avatar out of a picture. */
export function AvatarCropPage({ page, picture }: { page: PageEntry<Blob>; picture: CropPicture }) {
  useDarkBars();
  const { pad, bottom } = useOverlayFrame();
  const bar = useDuoTopBar({ barHeight: 44, leadPad: 90, trailWidth: 90, normalRightPad: 8 });
  // Without `holds` the picture can be dragged off the square and comes back on release. Its scale
  // stays between one and six times the base scale even during the drag.
  const hand = useCropHand(picture, { maxZoom: 6, holds: false });
  const { busy, cut } = useCut(page, picture, hand);
  // Only the spinner goes by this value. The controls are disabled by `busy` itself.
  const spinning = useBusyGrace(busy);
  return (
    <DuoSafeArea className={styles.page}>
      <div className={styles.column} style={{ paddingTop: bar.contentTop }}>
        <CropStage
          picture={picture}
          hand={hand}
          shape="square"
          sideIn={pad ? padSide : phoneSide}
          busy={busy}
        />
        <div className={styles.panel} style={{ paddingBottom: bottom + 12 }}>
          <div className={styles.zoom}>
            <KelvoLineIcon kind="image" size={16} />
            <ZoomSlider hand={hand} disabled={busy} />
            <KelvoLineIcon kind="image" size={22} />
          </div>
          <SizeLine picture={picture} hand={hand} />
        </div>
      </div>
      <DuoTopBarMotion layout={bar}>
        <h1 className={styles.title}>裁剪头像</h1>
        <div className={styles.pills} data-lifted={bar.lifted || undefined}>
          <Pressable
            kind="chrome"
            className={styles.pill}
            disabled={busy}
            onClick={() => page.maybePop()}
          >
            取消
          </Pressable>
          <Pressable
            kind="chrome"
            className={styles.pill}
            data-primary
            disabled={busy}
            onClick={() => cut()}
          >
            <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={16} stillOnReduce />}>
              设为头像
            </BusyLabel>
          </Pressable>
        </div>
      </DuoTopBarMotion>
    </DuoSafeArea>
  );
}

/**
 * The input is uncontrolled: the hand's notices write to the element through the ref, so a pinch
 * moves the thumb without a render. Dragging the thumb goes the other way, to `zoomTo`, whose
 * notice comes back to `show`. It ends there, because setting `value` from a script fires no input
 * event.
 */
function ZoomSlider({ hand, disabled }: { hand: CropHand; disabled: boolean }) {
  const slider = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const show = () => {
      // The slider is logarithmic, so equal steps multiply the scale equally. With a `maxZoom` of
      // 6 the middle, 0.5, is about 2.45 times the base scale, not 3.5.
      const value = CropGeometry.sliderOfScale(hand.frame, hand.placement.scale);
      if (!slider.current) return;
      slider.current.value = `${value}`;
      slider.current.style.setProperty('--zoom', `${value}`);
    };
    show();
    return hand.listen(show);
  }, [hand]);
  return (
    <input
      ref={slider}
      type="range"
      aria-label="缩放"
      className={styles.slider}
      min={0}
      max={1}
      step={0.001}
      disabled={disabled}
      onInput={({ currentTarget }) =>
        hand.zoomTo(CropGeometry.scaleOfSlider(hand.frame, currentTarget.valueAsNumber))
      }
    />
  );
}

/** How sharp the avatar will be. */
function SizeLine({ picture: { size }, hand }: { picture: CropPicture; hand: CropHand }) {
  // The side divided by the scale is what the window covers in picture pixels. A window of 300 at
  // scale 0.5 covers 600, which is capped to 512; at scale 3 it covers 100, and 100 is the output.
  const output = useRead(hand, (hand) =>
    CropGeometry.outputSideOf(hand.frame.side / hand.placement.scale),
  );
  const source = `${size.width}×${size.height}`;
  // This goes by the whole picture and not by the window: 400×300 is warned about at every zoom,
  // while 1800×600 is not, even when zoomed in to 100 pixels.
  if (Math.min(size.width, size.height) < sharpSide) {
    return (
      <p className={styles.size} data-small>
        <KelvoLineIcon kind="alert" size={14} />
        源图较小（{source}），头像清晰度可能受限
      </p>
    );
  }
  return (
    <p className={styles.size}>
      原图 {source} · 输出 {output}×{output}
    </p>
  );
}
