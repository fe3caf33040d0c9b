/*
 * Picks which floating tab bar stands at the foot of the window and hands it the bar's items,
 * current index and tap handler unchanged. A docked strip comes first and leaves the place empty,
 * then the tablet, then a low landscape window, then the plain phone. The outer switcher changes
 * between docked and floating, the inner one between the densities of the tablet's bar.
 */
import type { ChatListDensity } from '../../widgets/chat_row/chat_list_density';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { BarSwitcher } from '../../widgets/tab_bar/bar_switcher';
import { PadTabBar } from '../../widgets/tab_bar/pad_tab_bar';
import { CompactLandscapeTabBar, KelvoTabBar } from '../../widgets/tab_bar/tab_bar';
import { useTabBarDocked } from '../../widgets/tab_bar/tab_bar_docked';
import type { TabBarProps } from '../../widgets/tab_bar/tab_bar_item';
import { useTabBarRoom } from '../../widgets/tab_bar/use_tab_bar_room';
import styles from './home_tab_bar.module.css';

/** The floating bar, at the foot of the window or of a tablet's list. It goes while a strip holds the tabs. */
export function HomeTabBar({
  pad,
  density,
  ...bar
}: {
  pad: boolean;
  density: ChatListDensity;
} & TabBarProps) {
  const { compactLandscape } = useOverlayFrame();
  const docked = useTabBarDocked();
  const { bottom } = useTabBarRoom(pad);
  // A tablet is `pad` even when `compactLandscape` is true as well. The form does not depend on
  // `docked`.
  const form = pad ? 'pad' : compactLandscape ? 'low' : 'phone';
  return (
    <nav
      aria-label="导航标签栏"
      className={styles.place}
      inert={docked}
      data-form={form}
      style={{ bottom }}
    >
      <BarSwitcher form={docked ? 'docked' : 'floating'} returns>
        {docked ? null : pad ? (
          <BarSwitcher form={density}>
            <PadTabBar density={density} {...bar} />
          </BarSwitcher>
        ) : compactLandscape ? (
          <CompactLandscapeTabBar {...bar} />
        ) : (
          <KelvoTabBar {...bar} />
        )}
      </BarSwitcher>
    </nav>
  );
}
