import { useValue } from '../../core/use_value';
import { useOverlayHost } from '../overlays/overlay_context';
import { useTabBarDocked } from './tab_bar_docked';
import * as TabBarGeometry from './tab_bar_geometry';

/** The last thing in the list of a tab, so that its rows can be scrolled clear of the tab bar. */
export function TabBarBottomReserve() {
  const window = useValue(useOverlayHost().metrics);
  return <div style={{ height: TabBarGeometry.listBottomReserve(window, useTabBarDocked()) }} />;
}
