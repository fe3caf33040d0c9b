/*
 * Builds two glass panes inside a `SheetDrag`, which lets them be dragged down to close and keeps
 * toasts above them. Both take their margins and width limits from `useOverlayFrame`. The sheet's
 * pane rises with the keyboard on a tablet, while the card's does not read the keyboard and marks
 * itself for the styles when something lies over it.
 */
import type { ReactNode } from 'react';
import { type ValueListenable, ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import { useMotionReduce } from '../../motion/motion_scope';
import { type KelvoGlassKind, KelvoGlassSurface } from '../glass/glass_surface';
import { useOverlayFrame } from './overlay_frame';
import styles from './sheet.module.css';
import { SheetDrag } from './sheet_drag';

/** The pane of a bottom sheet. */
export function SheetPane({
  glassKind,
  padKeyboardGap,
  children,
}: {
  glassKind: KelvoGlassKind;
  /** How far above the keyboard a tablet's sheet floats. */
  padKeyboardGap?: number;
  children: ReactNode;
}) {
  const { pad, compactLandscape: compact, keyboard, sheetBottom } = useOverlayFrame();
  // `padKeyboardGap` counts only while the keyboard is up, and only on a tablet. With a keyboard
  // of 300 and a gap of 16 the sheet stands 316 above the lower edge; without a keyboard it stands
  // at 120.
  const gap = keyboard > 0 ? (padKeyboardGap ?? 120) : 120;
  return (
    <SheetDrag
      bottom={pad ? keyboard + gap : sheetBottom}
      side={compact ? 12 : 8}
      top={compact ? 24 : 0}
      maxWidth={pad ? 540 : compact ? 440 : undefined}
    >
      <KelvoGlassSurface
        glassKind={glassKind}
        radius={compact ? 28 : 36}
        className={styles.sheet}
        data-compact={compact || undefined}
      >
        <div className={styles.grabber} />
        <div className={styles.content}>{children}</div>
      </KelvoGlassSurface>
    </SheetDrag>
  );
}

/**
 * Shared by the cards that pass no `behind`. Made once out here, since a default created during
 * render would give `useValue` another source each time.
 */
const nothingAbove = new ValueNotifier(false);

/** The pane of a card; it steps back while `behind` says that a sheet lies over it. */
export function CardPane({
  behind = nothingAbove,
  children,
}: {
  behind?: ValueListenable<boolean>;
  children: ReactNode;
}) {
  // With a `top` of 8 the card leaves 18 px free above; in compact landscape a fixed 24 takes its
  // place.
  const { compactLandscape: compact, sheetBottom, top } = useOverlayFrame();
  const reduce = useMotionReduce();
  const covered = useValue(behind);
  return (
    <SheetDrag
      bottom={sheetBottom}
      side={compact ? 12 : 8}
      top={compact ? 24 : top + 10}
      maxWidth={compact ? 440 : undefined}
    >
      <div
        className={styles.card}
        data-behind={covered || undefined}
        data-reduce={reduce || undefined}
      >
        <KelvoGlassSurface glassKind="thick" radius={compact ? 28 : 36} className={styles.cardPane}>
          <div className={styles.grabber} />
          <div className={styles.content}>{children}</div>
        </KelvoGlassSurface>
      </div>
    </SheetDrag>
  );
}
