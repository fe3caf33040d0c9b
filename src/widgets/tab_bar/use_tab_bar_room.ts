import { useValue } from '../../core/use_value';
import { useOverlayHost } from '../overlays/overlay_context';
import * as TabBarGeometry from './tab_bar_geometry';

/** Where the floating bar stands, above the lower edge of the window, and how high it is. */
export function useTabBarRoom(pad: boolean): { bottom: number; height: number } {
  const window = useValue(useOverlayHost().metrics);
  return {
    bottom: TabBarGeometry.bottomFor(window, pad),
    height: TabBarGeometry.heightFor(window, pad),
  };
}
