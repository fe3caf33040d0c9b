/*
 * Lets a picture be framed under a round window and offers to cut or cancel. The stage moves the
 * shared hand, and `useCut` is given the same hand for the cut. The round shape is only how the
 * window looks: the geometry works with the square around it.
 */
import type { PageEntry } from '../../motion/pages/page_stack';
import { Pressable } from '../../motion/pressable';
import { DuoSafeArea } from '../../widgets/duo/duo_safe_area';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { useDarkBars } from '../../widgets/viewer/use_dark_bars';
import type { Size } from './crop_geometry';
import type { CropPicture } from './crop_picture';
import { CropStage, useCropHand } from './crop_stage';
import styles from './round_crop_page.module.css';
import { useCut } from './use_cut';

/**
 * A fixed side, whatever the zoom: `cutOut` takes a given side as it is, so 200 picture pixels
 * would be enlarged to 512.
 */
const outputSide = 512;
/**
 * A stage of 390 by 700 gives 358, which leaves 16 pixels at either edge of the shorter side.
 */
const widest = ({ width, height }: Size) => Math.min(width, height) - 32;

/** Where the member frames their own picture. */
export function RoundCropPage({ page, picture }: { page: PageEntry<Blob>; picture: CropPicture }) {
  useDarkBars();
  const { top, bottom } = useOverlayFrame();
  // With `holds` each move is corrected at once, so the window is never partly empty.
  const hand = useCropHand(picture, { maxZoom: 5, holds: true });
  const { busy, cut } = useCut(page, picture, hand);
  return (
    <DuoSafeArea className={styles.page}>
      <div className={styles.column} style={{ paddingTop: top, paddingBottom: bottom }}>
        <CropStage picture={picture} hand={hand} shape="round" sideIn={widest} busy={busy} />
        <div className={styles.bar}>
          <Pressable
            kind="text"
            className={styles.button}
            disabled={busy}
            onClick={() => page.maybePop()}
          >
            取消
          </Pressable>
          <Pressable
            kind="text"
            className={styles.button}
            disabled={busy}
            data-primary
            onClick={() => cut(outputSide)}
          >
            完成
          </Pressable>
        </div>
      </div>
    </DuoSafeArea>
  );
}
