import { useEffect, useRef, useState } from 'react';
import type { DuoStripDockLayout } from '../../core/duo_strip_dock';
import type { Rect } from '../../core/duo_strip_regions';
import { ExitHold } from '../../motion/exit_out';
import { PopScale } from '../../motion/pop_scale';
import { countText } from '../controls/count_text';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { useOverlayFrame } from '../overlays/overlay_frame';
import { countOf, glowOf, type TabBarItem } from '../tab_bar/tab_bar_item';
import styles from './strip_tip.module.css';

const holdTime = 420;

/** The tab under a finger that stays. Lifting the finger then is no tap. */
export function useHeldTab() {
  const [index, setIndex] = useState<number>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const wasHeld = useRef(false);
  useEffect(() => () => clearTimeout(timer.current), []);
  const release = () => {
    clearTimeout(timer.current);
    setIndex(undefined);
  };
  const eventsOf = (tab: number, onTap: () => void) => ({
    onPointerDown: () => {
      release();
      wasHeld.current = false;
      timer.current = setTimeout(() => {
        wasHeld.current = true;
        setIndex(tab);
      }, holdTime);
    },
    onPointerUp: release,
    onPointerCancel: release,
    onPointerLeave: release,
    onClick: () => {
      if (!wasHeld.current) onTap();
      wasHeld.current = false;
    },
  });
  return { index, eventsOf };
}

/** Names the held tab beside the bar. */
export function StripTip({
  items,
  held,
  layout: { side, slots },
  capsule,
}: {
  items: readonly TabBarItem[];
  held: number | undefined;
  layout: DuoStripDockLayout;
  capsule: Rect;
}) {
  const { width, height } = useOverlayFrame();
  const beside =
    side === 'right' ? { right: width - capsule.left + 8 } : { left: capsule.right + 8 };
  return (
    <ExitHold value={held} shape="chip">
      {(index) => {
        const slot = slots[index];
        const item = items[index];
        if (!slot || !item) return null;
        const middle = (slot.top + slot.bottom) / 2;
        const top = Math.min(Math.max(middle - 16, 8), Math.max(8, height - 40));
        return (
          <div className={styles.place} style={{ top, ...beside }} data-testid="duo-strip-tab-tip">
            <PopScale className={styles[side ?? 'left']}>
              <KelvoGlassSurface glassKind="thick" radius={16} className={styles.tip}>
                {textOf(item)}
              </KelvoGlassSurface>
            </PopScale>
          </div>
        );
      }}
    </ExitHold>
  );
}

function textOf(item: TabBarItem): string {
  const count = countOf(item);
  if (count > 0) return `${item.label} · ${countText(count)}`;
  return glowOf(item).value ? `${item.label} · 运行中` : item.label;
}
