import { createContext, useContext, useLayoutEffect } from 'react';
import type { DuoTopBarRegion } from '../../core/duo_strip_regions';
import * as DuoTopBarRule from '../../core/duo_top_bar_rule';
import { ValueNotifier } from '../../core/notifier';
import { useRead, useValue } from '../../core/use_value';
import { useOverlayHost } from '../overlays/overlay_context';
import { useOverlayFrame } from '../overlays/overlay_frame';
import { SafeAreaContext } from './safe_area_context';

/** Where top bars may rise to; undefined on nearly all devices. */
export const DuoTopBarRegionContext = createContext<DuoTopBarRegion | undefined>(undefined);

/** The part of the window that the views below take, where it is not all of it. */
export const DuoPaneBounds = createContext<DuoTopBarRule.DuoPane | undefined>(undefined);

type LiftedBar = ValueNotifier<DuoTopBarRule.DuoTopBarLayout | undefined>;

/** Holds the lifted top bar of the page in a pane, for what floats over the pane without being in the page. */
export const DuoTopBarHost = createContext<LiftedBar | undefined>(undefined);

const noBar: LiftedBar = new ValueNotifier<DuoTopBarRule.DuoTopBarLayout | undefined>(undefined);

/** Where the page's top bar stands. */
export function useDuoTopBar(
  bar: Omit<DuoTopBarRule.DuoTopBar, 'barTop'>,
): DuoTopBarRule.DuoTopBarLayout {
  const region = useContext(DuoTopBarRegionContext);
  return DuoTopBarRule.of(region, usePane(), { ...bar, barTop: useOverlayFrame().top });
}

/** Tells the pane's host of the page's top bar. */
export function useTellTopBar(layout: DuoTopBarRule.DuoTopBarLayout): void {
  const host = useContext(DuoTopBarHost);
  const { lifted } = layout;
  useLayoutEffect(() => {
    if (!host || !lifted) return;
    host.value = layout;
    return () => {
      host.value = undefined;
    };
  }, [host, lifted, layout]);
}

/** Where something begins that floats under the top bar of the pane, whatever page is in it. */
export function useFloaterTop(): number {
  const host = useContext(DuoTopBarHost);
  const pageBar = useValue(host ?? noBar);
  const ownBar = useDuoTopBar({ barHeight: 44 });
  const { top } = useOverlayFrame();
  const bar = host ? pageBar : ownBar;
  const follows = bar?.lifted && (host || !bar.crossesSystemCorner);
  return follows ? bar.floaterTop : top + 50;
}

/** Where the me tab begins. */
export function useMeTabTop(): number {
  const region = useContext(DuoTopBarRegionContext);
  const { top } = useOverlayFrame();
  return DuoTopBarRule.meTabHeroTopPadding(region, usePane()) ?? top + 44;
}

/** The part of the window that the view's page takes. */
export function usePane(): DuoTopBarRule.DuoPane {
  const { metrics } = useOverlayHost();
  const width = useRead(metrics, (metrics) => metrics.value.width);
  const left = useRead(metrics, (metrics) => metrics.value.viewPadding.left);
  const right = useRead(metrics, (metrics) => metrics.value.viewPadding.right);
  const clearOfSides = useContext(SafeAreaContext);
  const bounds = useContext(DuoPaneBounds);
  return bounds ?? (clearOfSides ? { left, right: width - right } : { left: 0, right: width });
}
