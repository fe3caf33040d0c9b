import type { ReactNode } from 'react';
import { useOverlayFrame } from '../overlays/overlay_frame';
import styles from './duo_safe_area.module.css';
import { SafeAreaContext } from './safe_area_context';

/**
 * Keeps its content clear of strips and cut-outs at the sides of the window, while its own background, given by
 * its class, reaches the edges. For views inside, the window ends where the content does.
 */
export function DuoSafeArea({
  className = '',
  strip,
  children,
}: {
  className?: string;
  /** Stands over the whole area, the sides included. */
  strip?: ReactNode;
  children: ReactNode;
}) {
  const { left, right } = useOverlayFrame();
  return (
    <div
      className={`${styles.area} ${className}`}
      style={{ paddingLeft: left, paddingRight: right }}
    >
      <SafeAreaContext value={true}>{children}</SafeAreaContext>
      {strip}
    </div>
  );
}
