/*
 * Opens a menu with one current choice beside a control, and supplies a compact button for it to
 * hang from. The hook pushes a menu page on the root stack; picking an item pops the page with its
 * value, which the caller's promise yields. The button does not open anything itself: it hands its
 * element to the caller, who can pass it to the hook as the anchor.
 */
import type { ReactNode } from 'react';
import type { PanelPlacement } from '../../../motion/pages/motion_route';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import { Pressable } from '../../../motion/pressable';
import { ProjectUpDownGlyph } from '../../../widgets/cards/project_up_down_glyph';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import styles from './project_popup_menu.module.css';

interface ProjectPopupItem<T> {
  readonly value: T;
  /**
   * Also the React key of the item, so labels must differ within one menu.
   */
  readonly label: string;
  readonly testId?: string;
  /** After the label. */
  readonly count?: number;
  /** A line stands above it. */
  readonly sep?: boolean;
  /** It is about something that went wrong. */
  readonly alert?: boolean;
}

export interface ProjectPopupMenu<T> {
  /** What a screen reader calls the menu. */
  readonly label: string;
  readonly items: readonly ProjectPopupItem<T>[];
  /**
   * Compared with `===`, so an object must be the very one that stands in `items`. If none
   * matches, no item is ticked.
   */
  readonly current: T;
  /** A line over the items. */
  readonly head?: string;
}

const edge = 16;
const gap = 6;

/** Opens a menu beside the control that asks for a choice; undefined when the member chose nothing. */
export function useProjectPopupMenu() {
  const stack = useRootStack();
  return <T,>(anchor: Element, menu: ProjectPopupMenu<T>): Promise<T | undefined> =>
    stack.push(
      MotionRoutes.menu<T>(
        (page) => <MenuPanel menu={menu} onPick={(value) => page.pop(value)} />,
        { barrierLabel: '关闭菜单', placement: besideOf(anchor) },
      ),
    );
}

/** The compact button that such a menu hangs from. */
export function ProjectPopupButton({
  label,
  value,
  semanticLabel,
  alert = false,
  onTap,
}: {
  label: string;
  /** The present choice. */
  value: string;
  /**
   * Replaces the visible text for screen readers, so it has to name the present choice as well as
   * the label.
   */
  semanticLabel: string;
  alert?: boolean;
  onTap: (button: Element) => void;
}) {
  return (
    <Pressable
      kind="text"
      className={styles.button}
      aria-label={semanticLabel}
      onClick={({ currentTarget }) => onTap(currentTarget)}
    >
      <b>{label}</b>
      <span className={styles.value} data-alert={alert || undefined}>
        {alert && <KelvoLineIcon kind="triangleAlert" size={12} />}
        {value}
      </span>
      <span className={styles.glyph}>
        <ProjectUpDownGlyph />
      </span>
    </Pressable>
  );
}

function MenuPanel<T>({
  menu: { label, items, current, head },
  onPick,
}: {
  menu: ProjectPopupMenu<T>;
  onPick: (value: T) => void;
}): ReactNode {
  // A count is tested against undefined, not for being truthy, so 0 is shown and spoken too. The
  // item's own label for screen readers joins both: "A" with 3 becomes "A，3".
  return (
    <KelvoGlassSurface
      glassKind="regular"
      radius={22}
      className={styles.panel}
      role="menu"
      aria-label={label}
    >
      {head && (
        <div className={styles.head} data-testid="project-popup-head">
          {head}
        </div>
      )}
      {items.map(({ value, label, count, sep, alert, testId }) => (
        <Pressable
          key={label}
          kind="chrome"
          className={styles.item}
          role="menuitemradio"
          aria-checked={value === current}
          aria-label={count === undefined ? label : `${label}，${count}`}
          data-sep={sep || undefined}
          data-alert={alert || undefined}
          data-testid={testId}
          onClick={() => onPick(value)}
        >
          <span className={styles.check}>
            {value === current && <KelvoLineIcon kind="check" size={18} />}
          </span>
          {alert && <KelvoLineIcon kind="triangleAlert" size={14} />}
          <span className={styles.label}>{label}</span>
          {count !== undefined && <span className={styles.count}>{count}</span>}
        </Pressable>
      ))}
    </KelvoGlassSurface>
  );
}

/**
 * Unlike a stored rectangle, the element is measured whenever the panel is placed. It must
 * therefore still be in the document then, as a detached element measures as all zeros.
 */
function besideOf(anchor: Element): PanelPlacement {
  return {
    // Leaves a margin of 16 at the top and at the bottom: 768 in an area 800 high.
    maxHeight: ({ height }) => height - 2 * edge,
    place: (panel, area) => {
      const { left, top, bottom } = anchor.getBoundingClientRect();
      const below = bottom + gap;
      // In an area from 0 to 800, a control from 700 to 730 and a panel 200 high give 736 + 200 =
      // 936, more than 784. The panel then goes above, at 700 - 6 - 200 = 494.
      const fits = below + panel.height <= area.bottom - edge;
      // Starts at the control's left edge unless that passes the right margin: a control at 350
      // and a panel 250 wide in an area of 400 give 134. If there is too little room above as
      // well, the top stops at the margin and the panel may cover the control.
      return {
        left: Math.max(area.left + edge, Math.min(left, area.right - panel.width - edge)),
        top: fits ? below : Math.max(area.top + edge, top - gap - panel.height),
        origin: fits ? '16px top' : '16px bottom',
      };
    },
  };
}
