/*
 * Draws one toast pill and plays its entrance and exit. The host keys it by round, so a toast
 * replaced in place changes icon, text and button within the same mounted pane, while a new round
 * mounts afresh and pops in. Once `leaving` is true the pane sinks, and then `gone` clears the
 * pill and presents the toast that waits.
 */
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useValue } from '../../core/use_value';
import { ArriveFade } from '../../motion/arrive_fade';
import { ContentSwap } from '../../motion/content_swap';
import { popIn } from '../../motion/keyframes';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { Pressable } from '../../motion/pressable';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { KelvoLineIcon } from '../icons/line_icon';
import type { ToastPill } from './kelvo_toast';
import { useToast } from './overlay_context';
import { useOverlayFrame } from './overlay_frame';
import styles from './toast.module.css';

export function ToastPillView({ pill }: { pill: ToastPill }) {
  const { toast, round, leaving } = pill;
  const toasts = useToast();
  const pane = useRef<HTMLDivElement>(null);
  // The round goes along because `gone` ignores any but the current one, so a late exit cannot
  // clear a newer pill.
  usePillMotion(pane, leaving, () => toasts.gone(round));

  const frame = useOverlayFrame();
  const sheetTop = useValue(toasts.sheetTop);
  // With a sheet reaching up to 400 and a `toastBottom` of 90, the pill stands at 412. Where the
  // asked distance is larger, that one wins.
  const above = toast.aboveSheet && sheetTop > 0 ? sheetTop + 12 : 0;
  // `pill.bottom` is kept from the round's first toast, so a replacement does not make the pill
  // jump. A toast with `aboveSheet` false goes by its own distance instead.
  const asked = toast.aboveSheet ? pill.bottom : toast.bottom;
  const place = {
    top: frame.top + 8,
    bottom: Math.max(asked ?? frame.toastBottom, above),
    left: frame.stripLeft + 24,
    right: frame.stripRight + 24,
  };
  return (
    <div className={styles.slot} style={place}>
      <KelvoGlassSurface
        ref={pane}
        glassKind="hud"
        radius={22}
        className={styles.pill}
        data-action={toast.action && true}
        data-failed={toast.failed || undefined}
      >
        <ArriveFade arrive={false} token={toast.id} className={styles.icon}>
          {typeof toast.icon === 'string' ? (
            <KelvoLineIcon kind={toast.icon} size={18} />
          ) : (
            toast.icon
          )}
        </ArriveFade>
        <ContentSwap swapKey={toast.text}>
          <div className={styles.text}>{toast.text}</div>
        </ContentSwap>
        {toast.action && (
          <Pressable
            kind="text"
            className={styles.action}
            data-testid="toast-action"
            onClick={() => toasts.takeAction()}
          >
            {toast.action.label}
          </Pressable>
        )}
      </KelvoGlassSurface>
    </div>
  );
}

/** Pops the pill in, and lets it sink away once it is leaving. The pane moves itself, to keep its blur. */
function usePillMotion(
  pane: React.RefObject<HTMLElement | null>,
  leaving: boolean,
  onGone: () => void,
) {
  const reduce = useMotionReduce();
  const enter = useEffectEvent(() => pane.current?.animate(...popIn(reduce)));
  const exit = useEffectEvent(async () => {
    const sink = { opacity: 0, translate: reduce ? 'none' : '0 8px' };
    const timing = {
      duration: MotionTokens.quick,
      easing: MotionTokens.quint.css,
      fill: 'forwards' as const,
    };
    // `onGone` has to wait for the end, as clearing the pill unmounts the pane. Until that
    // happens, the forwards fill keeps it from showing again at full opacity.
    await pane.current?.animate(sink, timing).finished;
    onGone();
  });
  // Layout effects run before the browser paints, so the pane is not seen at rest before it pops
  // in. The empty list keeps a replaced toast from playing the entrance again.
  useLayoutEffect(() => {
    enter();
  }, []);
  useLayoutEffect(() => {
    if (leaving) void exit();
  }, [leaving]);
}
