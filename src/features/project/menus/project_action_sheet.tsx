/*
 * Opens a sheet of actions beside a control and resolves to the value of the chosen one. The hook
 * puts a popover on the root stack; a pick pops that page with its value, which settles the
 * caller's promise. The position is worked out from the control's rectangle and the size of the
 * panel.
 */
import type { ReactNode } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import type { PanelPlacement } from '../../../motion/pages/motion_route';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import { useRestedTaps } from '../../../motion/pages/rested_taps';
import { Pressable } from '../../../motion/pressable';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import styles from './project_action_sheet.module.css';

interface ProjectActionSheetAction<T> {
  readonly value: T;
  /**
   * Also the React key of the button, so labels must differ within one sheet.
   */
  readonly label: string;
  readonly danger?: boolean;
  readonly testId?: string;
}

export interface ProjectActionSheet<T> {
  readonly title: string;
  /** Under the title. */
  readonly extra?: ReactNode;
  readonly actions: readonly ProjectActionSheetAction<T>[];
  /** On tablets a tap beside the sheet does the same. */
  readonly cancelLabel: string;
  /** Once it is not any more, the sheet goes. */
  readonly atStake?: ValueListenable<boolean>;
}

const edge = 16;
const gap = 8;
/** Kept free at the lower edge of the window. */
const lowest = 42;

/** Asks what to do, beside the control that was tapped; undefined when the member wants none of it. */
export function useProjectActionSheet() {
  const stack = useRootStack();
  const { pad } = useOverlayFrame();
  return <T,>(
    anchor: Pick<Element, 'getBoundingClientRect'>,
    sheet: ProjectActionSheet<T>,
  ): Promise<T | undefined> =>
    stack.ask(
      MotionRoutes.popover<T>(
        (page) => <SheetPanel sheet={sheet} pad={pad} onPick={(value) => page.pop(value)} />,
        { barrierLabel: '不取消', placement: besideOf(anchor.getBoundingClientRect(), pad) },
      ),
      sheet.atStake,
    );
}

function SheetPanel<T>({
  sheet: { title, extra, actions, cancelLabel },
  pad,
  onPick,
}: {
  sheet: ProjectActionSheet<T>;
  pad: boolean;
  /**
   * Called without a value by the cancel button. An action whose own value is undefined could not
   * be told from that.
   */
  onPick: (value?: T) => void;
}) {
  const restedTaps = useRestedTaps();
  return (
    <KelvoGlassSurface
      glassKind="regular"
      radius={pad ? 24 : 36}
      className={styles.sheet}
      data-pad={pad || undefined}
    >
      <h2 className={styles.title}>{title}</h2>
      {extra && <div className={styles.extra}>{extra}</div>}
      <div ref={restedTaps} className={styles.actions}>
        {actions.map(({ value, label, danger, testId }) => (
          <Pressable
            key={label}
            kind="chrome"
            className={styles.action}
            data-danger={danger || undefined}
            data-testid={testId}
            onClick={() => onPick(value)}
          >
            {label}
          </Pressable>
        ))}
        {!pad && (
          <Pressable
            kind="chrome"
            className={styles.action}
            data-strong
            data-autofocus
            data-testid="project-action-sheet-cancel"
            onClick={() => onPick()}
          >
            {cancelLabel}
          </Pressable>
        )}
      </div>
    </KelvoGlassSurface>
  );
}

/**
 * Works from a rectangle that was measured when the sheet was asked for, so the control may move
 * or vanish meanwhile without shifting the sheet.
 */
function besideOf(anchor: DOMRectReadOnly, pad: boolean): PanelPlacement {
  return {
    maxHeight: ({ height }) => height - 2 * edge,
    place: (panel, area) => {
      // Compares the two centres, both doubled. A control from 600 to 640 in an area from 0 to 800
      // gives 1240 > 800, so the sheet goes above it.
      const above = anchor.top + anchor.bottom > area.top + area.bottom;
      // The furthest down that the top may be. A panel 300 high in that area gets 800 - 42 - 300 =
      // 458; for a very high panel the upper edge wins.
      const lowestTop = Math.max(area.top + edge, area.bottom - lowest - panel.height);
      // Keeps the top of the area free, but gives way to `lowestTop` so that the limits below
      // cannot cross.
      const highestTop = Math.min(area.top + (pad ? 76 : 105), lowestTop);
      const beside = above ? anchor.top - gap - panel.height : anchor.bottom + gap;
      // In the example 600 - 8 - 300 = 292 lies within 105 and 458 and stays. Below a control that
      // ends at 50, the 58 would be raised to 105 on a phone.
      const top = Math.min(Math.max(beside, highestTop), lowestTop);
      const rightmost = area.right - panel.width - edge;
      // Phones use a fixed margin. On a pad the sheet starts at the control's left edge and moves
      // left if it would pass the right margin; in a narrow area the left margin wins.
      const left = pad ? Math.max(area.left + edge, Math.min(anchor.left, rightmost)) : edge;
      // The control's centre, counted from the panel's left edge: with left 300, width 40 and a
      // panel at 16 it is 304. The vertical side is the one that faces the control.
      const x = anchor.left + anchor.width / 2 - left;
      return { left, top, origin: `${x}px ${above ? 'bottom' : 'top'}` };
    },
  };
}
