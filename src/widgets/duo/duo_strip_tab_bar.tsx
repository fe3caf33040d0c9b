import { useState } from 'react';
import type { DuoStripDockLayout } from '../../core/duo_strip_dock';
import { BarSwitcher } from '../tab_bar/bar_switcher';
import type { TabBarProps } from '../tab_bar/tab_bar_item';
import { DuoStripCapsule } from './duo_strip_capsule';
import styles from './duo_strip_tab_bar.module.css';

/**
 * The tab bar while it stands in a strip at the side of the window, which it covers whole; nothing otherwise. It
 * fades in where it was last, and pops in on the other side.
 */
export function DuoStripTabBar({ layout, ...bar }: { layout: DuoStripDockLayout } & TabBarProps) {
  const { capsule } = layout;
  const pops = usePops(layout);
  return (
    <BarSwitcher form={(capsule && layout.side) ?? 'away'} returns={!pops} className={styles.strip}>
      {capsule && <DuoStripCapsule capsule={capsule} layout={layout} {...bar} />}
    </BarSwitcher>
  );
}

/** Whether the bar came to the other side than before. Without any strip, the side is forgotten. */
function usePops({ mode, side, capsule }: DuoStripDockLayout): boolean {
  const shownSide = capsule && side;
  const [seen, setSeen] = useState({ mode, shownSide, lastSide: shownSide, pops: false });
  if (seen.mode === mode && seen.shownSide === shownSide) return seen.pops;
  const { lastSide } = seen;
  const moved = shownSide !== undefined && lastSide !== undefined && shownSide !== lastSide;
  const next = {
    mode,
    shownSide,
    lastSide: shownSide ?? (mode === 'none' ? undefined : lastSide),
    pops: shownSide === seen.shownSide ? seen.pops : moved,
  };
  setSeen(next);
  return next.pops;
}
