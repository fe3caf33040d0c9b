/*
 * Builds the route on which a model is picked, in one of two forms around the same ModelPicker. A
 * request with an anchor gives a popover of fixed width, placed by pickerPlacement; one without
 * gives a sheet that can be dragged.
 */
import type { ReactNode } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import type { MotionRoute } from '../../../motion/pages/motion_route';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import type { WindowMetrics } from '../../../platform/window_metrics';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { SheetDrag } from '../../../widgets/overlays/sheet_drag';
import type { ModelPickerRequest, PickedModel } from '../open';
import { ModelPicker } from './model_picker';
import { opensBelow, pickerPlacement, popoverWidth } from './model_picker_placement';
import styles from './model_picker_sheet.module.css';

/** A popover beside the anchor of the request, or else a sheet as high as the screen. */
export function modelPickerRoute(
  request: ModelPickerRequest,
  metrics: ValueListenable<WindowMetrics>,
): MotionRoute<PickedModel> {
  // The title doubles as the label of the barrier, so both forms fall back to the same text. The
  // leftInset matters to the sheet alone.
  const { anchor, leftInset = 0, titleText: barrierLabel = '选择模型' } = request;
  if (anchor) {
    // Taken once, from the window height at the time the route is made, by the same rule that the
    // placement uses. For a row from 370 to 700 in a window 768 high, 68 is less than 370, so it
    // grows up.
    const growsUp = !opensBelow(anchor, metrics.value.height);
    return MotionRoutes.popover(
      () => (
        <KelvoGlassSurface
          glassKind="thick"
          radius={24}
          className={styles.pane}
          style={{ width: popoverWidth }}
        >
          <ModelPicker title={barrierLabel} request={request} popover growsUp={growsUp} />
        </KelvoGlassSurface>
      ),
      { barrierLabel, placement: pickerPlacement(anchor, metrics), exit: 200 },
    );
  }
  // The inset is used twice and has to match: as the margin of the sheet and as the clear part of
  // the barrier. The last stop of 0 lies before the one at leftInset, so CSS moves it up to that
  // point and the scrim starts with a hard edge.
  return MotionRoutes.sheet(
    () => (
      <FullSheet leftInset={leftInset}>
        <ModelPicker title={barrierLabel} request={request} />
      </FullSheet>
    ),
    {
      barrierLabel,
      // What the sheet leaves free stays as light as it was.
      barrierColor: `linear-gradient(to right, transparent ${leftInset}px, var(--scrim) 0)`,
    },
  );
}

function FullSheet({ leftInset, children }: { leftInset: number; children: ReactNode }) {
  // The frame is read inside the component, as a hook can't run in modelPickerRoute, which is a
  // plain function.
  const { top, sheetBottom } = useOverlayFrame();
  return (
    <div className={styles.area} style={{ marginLeft: leftInset }}>
      <SheetDrag bottom={sheetBottom} side={8} top={top + 10} closingDistance={64}>
        <KelvoGlassSurface
          glassKind="thick"
          radius={36}
          className={`${styles.pane} ${styles.sheet}`}
        >
          <div className={styles.grabber} />
          {children}
        </KelvoGlassSurface>
      </SheetDrag>
    </div>
  );
}
