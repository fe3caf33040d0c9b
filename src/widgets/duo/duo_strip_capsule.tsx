/*
 * Draws the tab bar as an upright glass capsule at the place that the layout gives, with a lens
 * driven by the current index. Taps and long presses go through one shared hook, whose held index
 * tells `StripTip` which tab to name. While a page slides over the shell, a layout effect writes
 * styles straight to the elements.
 */
import { type CSSProperties, type RefObject, useLayoutEffect, useRef } from 'react';
import type { DuoStripDockLayout } from '../../core/duo_strip_dock';
import type { Rect } from '../../core/duo_strip_regions';
import { useRead } from '../../core/use_value';
import { followDriver } from '../../motion/follow_driver';
import { underShift, useUnderShift } from '../../motion/pages/under_shift';
import { countText } from '../controls/count_text';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { useReduceTransparency } from '../glass/kelvo_glass';
import { countOf, newsOf, type TabBarItem, type TabBarProps } from '../tab_bar/tab_bar_item';
import { TabButton } from '../tab_bar/tab_button';
import styles from './duo_strip_capsule.module.css';
import { StripTip, useHeldTab } from './strip_tip';

/** The tabs below each other, without their labels: a long press tells those. */
export function DuoStripCapsule({
  capsule,
  layout,
  items,
  current,
  onTap,
}: { capsule: Rect; layout: DuoStripDockLayout } & TabBarProps) {
  // The outer element is shifted and the glass inside it is faded and scaled, so each needs its
  // own ref.
  const place = useRef<HTMLElement>(null);
  const pane = useRef<HTMLDivElement>(null);
  useStayWhenCovered(place, pane);
  const solid = useReduceTransparency();
  const held = useHeldTab();
  return (
    <>
      <nav
        ref={place}
        aria-label="导航标签栏"
        className={styles.place}
        data-tight={layout.mode === 'tight' || undefined}
        data-solid={solid || undefined}
      >
        <KelvoGlassSurface
          ref={pane}
          glassKind="regular"
          radius={28}
          className={styles.capsule}
          style={{ left: capsule.left, top: capsule.top }}
          data-testid="duo-strip-tabbar"
        >
          <div
            className={styles.lens}
            style={{ '--current': current } as CSSProperties}
            data-testid="duo-strip-tab-lens"
          />
          {items.map((item, index) => (
            <StripTab
              key={item.icon}
              item={item}
              selected={index === current}
              data-testid={`duo-strip-tab-${index}`}
              {...held.eventsOf(index, () => onTap(index))}
            />
          ))}
        </KelvoGlassSurface>
      </nav>
      <StripTip items={items} held={held.index} layout={layout} capsule={capsule} />
    </>
  );
}

/**
 * The rest props, such as `selected` and the press handlers, are spread last on `TabButton` and so
 * win over the ones set here.
 */
function StripTab({
  item,
  ...button
}: { item: TabBarItem; selected: boolean } & React.ComponentProps<'button'>) {
  const count = useRead(newsOf(item), () => countOf(item));
  // Without a `counted` text or with a count of zero, no spoken text is passed. With 150 unread it
  // reads "消息，99+ 条未读".
  const counted = item.counted && count > 0;
  return (
    <TabButton
      item={item}
      iconSize={24}
      compactBadge
      className={styles.tab}
      spoken={counted ? `${item.label}，${countText(count)} ${item.counted}` : undefined}
      {...button}
    />
  );
}

/** Under a page that slides over the shell, the bar keeps its place beside it and fades. */
function useStayWhenCovered(
  place: RefObject<HTMLElement | null>,
  pane: RefObject<HTMLElement | null>,
): void {
  const above = useUnderShift();
  useLayoutEffect(() => {
    const moved = place.current;
    const faded = pane.current;
    // Nothing to follow unless a page is above.
    if (!above || !moved || !faded) return;
    // At v = 0 the bar looks as usual; at 0.5 its opacity is 0.5 and its scale 0.96; at 1 it is
    // invisible at 0.92. The shift is a percentage of the outer element's own width.
    const stop = followDriver(above, (v) => [
      [moved, { translate: `${100 * underShift * v}%` }],
      [faded, { opacity: `${1 - v}`, transform: `scale(${1 - 0.08 * v})` }],
    ]);
    // Stops following first, so that no later step writes the styles again after they are cleared.
    // Without the clearing, the bar could stay faded once the page is gone. The elements are held
    // in constants because the refs may be null by now.
    return () => {
      stop();
      moved.style.translate = '';
      faded.style.opacity = '';
      faded.style.transform = '';
    };
  }, [above, place, pane]);
}
