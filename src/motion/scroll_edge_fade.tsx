import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import styles from './scroll_edge_fade.module.css';

/**
 * Lays a blurred band and a short gradient over the top of a list once it is scrolled; a plain bar with a
 * hairline when the member wants less transparency.
 */
export function ScrollEdgeFade({
  scroller,
  bandHeight = 0,
  fadeHeight = 0,
  always = false,
  reduceTransparency = false,
  className = '',
  children,
}: {
  scroller: RefObject<HTMLElement | null>;
  /** Of the bar that floats over the list, the safe area included. */
  bandHeight?: number;
  fadeHeight?: number;
  /** Also while the list is at its top. */
  always?: boolean;
  reduceTransparency?: boolean;
  className?: string;
  /** The list, with `scroller` in it. */
  children: ReactNode;
}) {
  const frame = useRef<HTMLDivElement>(null);
  const [away, setAway] = useState(false);
  useLayoutEffect(() => {
    const list = scroller.current;
    const around = frame.current;
    if (!list || !around) return;
    const update = () => setAway(list.scrollTop > 2);
    // Heard on its way down: those who listen to the list itself change it, and then its offset takes a layout.
    const options = { capture: true, passive: true };
    around.addEventListener('scroll', update, options);
    return () => around.removeEventListener('scroll', update, options);
  }, [scroller]);
  return (
    <div ref={frame} className={`${styles.frame} ${className}`}>
      {children}
      {bandHeight + fadeHeight > 0 && (
        <div
          className={styles.edge}
          data-testid="scroll-edge-top"
          data-shown={always || away || undefined}
          data-solid={reduceTransparency || undefined}
        >
          <div className={styles.band} style={{ height: bandHeight }} />
          <div className={styles.fade} style={{ height: fadeHeight }} />
        </div>
      )}
    </div>
  );
}
