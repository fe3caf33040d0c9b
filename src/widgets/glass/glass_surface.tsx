import { type ComponentProps, type RefObject, useRef } from 'react';
import { FadingPanesContext, useFadingPane } from '../../motion/pages/fading_panes';
import styles from './glass_surface.module.css';
import { useGlassQuality, useReduceTransparency } from './kelvo_glass';

/**
 * `regular` for buttons, chips and alerts; `thick` for cards and menus; `hud` for toasts, dark in both
 * themes; `sheet` for sheets; `clear` for controls over pictures and video.
 */
export type KelvoGlassKind = 'regular' | 'thick' | 'hud' | 'sheet' | 'clear';

/**
 * A pane of glass around its children. Never put it into an element with opacity, a filter or a mask: that
 * cuts the blur off. What should fade, fades the pane itself; what should move, moves the element around it.
 */
export function KelvoGlassSurface({
  glassKind,
  radius,
  className = '',
  style,
  children,
  ref,
  ...rest
}: {
  glassKind: KelvoGlassKind;
  radius: number;
  ref?: RefObject<HTMLDivElement | null>;
} & Omit<ComponentProps<'div'>, 'ref'>) {
  const own = useRef<HTMLDivElement>(null);
  const pane = ref ?? own;
  const quality = useGlassQuality();
  const solid = useReduceTransparency();
  useFadingPane(pane);
  return (
    <div
      {...rest}
      ref={pane}
      className={`${styles.pane} ${className}`}
      style={{ ...style, borderRadius: radius }}
      data-glass={glassKind}
      data-look={solid ? 'solid' : quality}
    >
      <FadingPanesContext value={undefined}>{children}</FadingPanesContext>
    </div>
  );
}
