import { KelvoGlassSurface } from '../glass/glass_surface';
import styles from './tab_bar.module.css';
import type { TabBarProps } from './tab_bar_item';
import { TabButton } from './tab_button';

/** The four places of the app, floating at the foot of a phone or of a tablet's list. */
export function KelvoTabBar({ items, current, onTap }: TabBarProps) {
  return (
    <KelvoGlassSurface glassKind="regular" radius={31} className={styles.bar}>
      {items.map((item, index) => (
        <TabButton
          key={item.icon}
          item={item}
          selected={index === current}
          iconSize={26}
          labelled
          className={styles.tab}
          onClick={() => onTap(index)}
        />
      ))}
    </KelvoGlassSurface>
  );
}

/** The same for a phone on its side: lower, with the labels beside the icons. */
export function CompactLandscapeTabBar({ items, current, onTap }: TabBarProps) {
  return (
    <KelvoGlassSurface
      glassKind="regular"
      radius={24}
      className={styles.lowBar}
      data-testid="compact-landscape-tabbar"
    >
      {items.map((item, index) => (
        <TabButton
          key={item.icon}
          item={item}
          selected={index === current}
          iconSize={20}
          labelled
          className={styles.lowTab}
          onClick={() => onTap(index)}
        />
      ))}
    </KelvoGlassSurface>
  );
}
