import { useLayoutEffect, useRef } from 'react';
import { useValue } from '../../core/use_value';
import { useOverlayHost } from '../overlays/overlay_context';
import { useTabBarDocked } from './tab_bar_docked';
import * as TabBarGeometry from './tab_bar_geometry';

/**
 * The last thing in the list of a tab, so that its rows can be scrolled clear of the tab bar; those that get the focus
 * are.
 */
export function TabBarBottomReserve() {
  const window = useValue(useOverlayHost().metrics);
  const height = TabBarGeometry.listBottomReserve(window, useTabBarDocked());
  const end = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const list = end.current?.parentElement;
    if (list) list.style.scrollPaddingBottom = `${height}px`;
  }, [height]);
  return <div ref={end} style={{ height }} />;
}
