import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { usePanelPlacement } from '../../../motion/pages/panel_placement';
import { Pressable } from '../../../motion/pressable';
import { type KelvoGlassKind, KelvoGlassSurface } from '../../glass/glass_surface';
import { useGlassQuality, useReduceTransparency } from '../../glass/kelvo_glass';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../icons/line_icon';
import { MenuName } from '../menu_name';
import { useOverlayFrame } from '../overlay_frame';
import styles from './context_menu.module.css';
import type { ContextMenuLift } from './context_menu_lift';
import { type MenuGrowth, useContextMenuMotion } from './context_menu_motion';
import { contextMenuPlacement, type MenuSide } from './context_menu_placement';

export interface KelvoContextMenuItem<T> {
  /** What the menu answers when this one is chosen. */
  readonly value: T;
  readonly label: string;
  readonly icon: KelvoLineIconKind;
  readonly destructive?: boolean;
}

export interface KelvoContextMenu<T> {
  readonly lift: ContextMenuLift;
  /** Groups of items, with a band between them. */
  readonly items: readonly (readonly KelvoContextMenuItem<T>[])[];
  readonly growth: MenuGrowth;
  readonly side?: Omit<MenuSide, 'hasHeader'>;
  readonly glassKind?: KelvoGlassKind;
  /** Stands over the menu. */
  readonly header?: ReactNode;
  readonly rowDivider?: boolean;
}

/** The pressed item over the darkened page, and the menu beside it. */
export function ContextMenuView<T>({
  page,
  menu: { lift, items, growth, side = {}, glassKind = 'regular', header, rowDivider },
}: {
  page: PageEntry<T>;
  menu: KelvoContextMenu<T>;
}) {
  const parts = {
    backdrop: useRef<HTMLDivElement>(null),
    lifted: useRef<HTMLDivElement>(null),
    menu: useRef<HTMLDivElement>(null),
    header: useRef<HTMLDivElement>(null),
    pane: useRef<HTMLDivElement>(null),
  };
  useContextMenuMotion(page.driver, parts, growth, lift);
  useLiftedCopy(parts.lifted, lift);

  const frame = useOverlayFrame();
  const placement = contextMenuPlacement(lift.rect, frame, { ...side, hasHeader: !!header });
  usePanelPlacement(parts.menu, placement);
  const solid = useReduceTransparency();
  const quality = useGlassQuality();
  return (
    <>
      <MenuName>菜单</MenuName>
      <div ref={parts.backdrop} className={styles.backdrop} data-look={solid ? 'solid' : quality} />
      <div ref={parts.lifted} className={styles.lifted} />
      <div ref={parts.menu} className={styles.menu}>
        {header && <div ref={parts.header}>{header}</div>}
        <KelvoGlassSurface
          ref={parts.pane}
          glassKind={glassKind}
          radius={22}
          className={styles.body}
          data-dividers={rowDivider || undefined}
        >
          {items.map((group) => (
            <div key={group[0]?.label} className={styles.group}>
              {group.map((item) => (
                <MenuRow key={item.label} item={item} onClick={() => page.pop(item.value)} />
              ))}
            </div>
          ))}
        </KelvoGlassSurface>
      </div>
    </>
  );
}

function MenuRow<T>({ item, onClick }: { item: KelvoContextMenuItem<T>; onClick: () => void }) {
  return (
    <Pressable
      kind="chrome"
      className={styles.row}
      data-destructive={item.destructive || undefined}
      onClick={onClick}
    >
      <span className={styles.label}>{item.label}</span>
      <KelvoLineIcon kind={item.icon} size={20} />
    </Pressable>
  );
}

/** Puts the copy exactly over the item, wherever the stack stands in the window. */
function useLiftedCopy(place: RefObject<HTMLElement | null>, lift: ContextMenuLift) {
  useLayoutEffect(() => {
    const element = place.current;
    const area = element?.parentElement?.getBoundingClientRect();
    if (!element || !area) return;
    const { left, top, width, height } = lift.rect;
    Object.assign(element.style, {
      left: `${left - area.left}px`,
      top: `${top - area.top}px`,
      width: `${width}px`,
      height: `${height}px`,
    });
    element.replaceChildren(lift.copy);
    lift.show();
    return () => lift.hide();
  }, [place, lift]);
}
