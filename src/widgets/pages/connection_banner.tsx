import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useValue } from '../../core/use_value';
import { popIn } from '../../motion/keyframes';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { useFloaterTop } from '../duo/duo_top_bar';
import { KelvoGlassSurface } from '../glass/glass_surface';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './connection_banner.module.css';
import type { BannerPhase, ConnectionWatch } from './connection_watch';

/** Floats under the top bar of the view that it is in, while the live link is lost. */
export function ConnectionBanner({ watch }: { watch: ConnectionWatch }) {
  const phase = useValue(watch);
  const top = useFloaterTop();
  return (
    // Always there: screen readers only tell of changes in a region that they know.
    <div role="status" className={styles.place} style={{ top }}>
      {phase !== 'hidden' && <Pill phase={phase} onGone={() => watch.gone()} />}
    </div>
  );
}

function Pill({ phase, onGone }: { phase: BannerPhase; onGone: () => void }) {
  const pane = useRef<HTMLDivElement>(null);
  usePillMotion(pane, phase === 'leaving', onGone);
  return (
    <KelvoGlassSurface ref={pane} glassKind="regular" radius={18} className={styles.pill}>
      <KelvoSpinLoader size={16} />
      连接已断开，正在重连…
    </KelvoGlassSurface>
  );
}

/** Pops the pane in, and lets it sink away; when the link is lost again meanwhile, it is back at once. */
function usePillMotion(pane: RefObject<HTMLElement | null>, leaving: boolean, onGone: () => void) {
  const reduce = useMotionReduce();
  const enter = useEffectEvent(() => pane.current?.animate(...popIn(reduce)));
  const exit = useEffectEvent(() => {
    const sink = { opacity: 0, translate: reduce ? 'none' : '0 4px' };
    const duration = reduce ? MotionTokens.quick : MotionTokens.exit;
    const timing = { duration, easing: MotionTokens.quint.css, fill: 'forwards' as const };
    const animation = pane.current?.animate(sink, timing);
    if (animation) animation.onfinish = () => onGone();
    return animation;
  });
  useLayoutEffect(() => {
    enter();
  }, []);
  useLayoutEffect(() => {
    if (!leaving) return;
    const animation = exit();
    return () => animation?.cancel();
  }, [leaving]);
}
