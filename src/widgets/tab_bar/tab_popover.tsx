import type { PanelPlacement } from '../../motion/pages/motion_route';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { MenuName } from '../overlays/menu_name';
import type { TabBarProps } from './tab_bar_item';
import { TabButton } from './tab_button';
import styles from './tab_popover.module.css';

/** The places as a list, with what is new in each. */
export function TabPopover({ items, current, onTap }: TabBarProps) {
  return (
    <KelvoGlassSurface
      glassKind="thick"
      radius={22}
      className={styles.popover}
      data-testid="pad-tabbar-popover"
    >
      <MenuName>切换页面</MenuName>
      {items.map((item, index) => (
        <TabButton
          key={item.icon}
          item={item}
          selected={index === current}
          iconSize={22}
          labelled
          className={styles.row}
          data-testid={`pad-tab-pop-${index}`}
          onClick={() => onTap(index)}
        />
      ))}
    </KelvoGlassSurface>
  );
}

const edge = 12;

/** Above the button, at the left edge of the window, and growing from there. */
export function tabPopoverPlacement({ top }: { top: number }): PanelPlacement {
  return {
    place: ({ height }, area) => {
      const lowest = Math.max(area.top + edge, area.bottom - height - edge);
      return {
        left: area.left + edge,
        top: Math.min(Math.max(top - 8 - height, area.top + edge), lowest),
        origin: '24px 188px',
      };
    },
  };
}
