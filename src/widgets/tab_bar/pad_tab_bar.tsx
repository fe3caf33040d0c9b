/*
 * Picks one of three forms of the tab bar by density and puts it into a slot as wide as the pane
 * of that density. The forms take the same props, so the rest of the props pass through untouched.
 */
import { type ChatListDensity, densityMeasures } from '../chat_row/chat_list_density';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { AvatarTabFab } from './avatar_tab_fab';
import styles from './pad_tab_bar.module.css';
import { KelvoTabBar } from './tab_bar';
import type { TabBarProps } from './tab_bar_item';
import { TabButton } from './tab_button';

/** The tab bar at the foot of a tablet's list. It always has the width for its density, also while the list grows. */
export function PadTabBar({ density, ...bar }: { density: ChatListDensity } & TabBarProps) {
  // Each density has a component of its own, so a change of density mounts a new bar and drops the
  // state of the old one.
  const Form = forms[density];
  return (
    <div
      className={styles.slot}
      data-density={density}
      style={{ width: densityMeasures[density].paneWidth }}
    >
      <Form {...bar} />
    </div>
  );
}

/**
 * A new density needs an entry here as well as in `densityMeasures`.
 */
const forms = { full: KelvoTabBar, compact: CompactPadTabBar, avatar: AvatarTabFab } as const;

/**
 * Items are keyed by icon, so no two tabs may share one; taps report the position in `items`.
 */
function CompactPadTabBar({ items, current, onTap }: TabBarProps) {
  return (
    <KelvoGlassSurface
      glassKind="regular"
      radius={26}
      className={styles.bar}
      data-testid="pad-tabbar-compact"
    >
      {items.map((item, index) => (
        <TabButton
          key={item.icon}
          item={item}
          selected={index === current}
          iconSize={24}
          compactBadge
          className={styles.tab}
          data-testid={`pad-tab-compact-${index}`}
          onClick={() => onTap(index)}
        />
      ))}
    </KelvoGlassSurface>
  );
}
