import {
  type CSSProperties,
  type ReactNode,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { DuoTopBarLayout } from '../../core/duo_top_bar_rule';
import { sameValue } from '../../core/same_value';
import { useRead } from '../../core/use_value';
import { fadeIn } from '../../motion/keyframes';
import { useMotionMute, useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { useOverlayHost } from '../overlays/overlay_context';
import styles from './duo_top_bar_motion.module.css';

/**
 * Puts a page's top bar where `layout` says. A bar that is lifted, or comes down again, fades out and in. What is
 * on it finds the insets for its ends and its title in `--bar-right`, `--title-left` and `--title-right`; the
 * latter two only beside the system's corner.
 */
export function DuoTopBarMotion({
  layout,
  children,
}: {
  layout: DuoTopBarLayout;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const { shown, glides } = useShownBar(layout, element);
  const { lifted, crossesSystemCorner, rightInset, titleLeft, titleRight } = shown;
  const reduce = useMotionReduce();
  const place = {
    top: shown.barTop,
    height: shown.barHeight,
    '--bar-right': `${rightInset}px`,
    '--title-left': titleLeft === undefined ? undefined : `${titleLeft}px`,
    '--title-right':
      titleRight === undefined
        ? undefined
        : `calc(var(--bar-right) + ${titleRight - rightInset}px)`,
  };
  return (
    <div
      ref={element}
      className={styles.bar}
      style={place as CSSProperties}
      data-lifted={lifted || undefined}
      data-crosses={crossesSystemCorner || undefined}
      data-glides={(glides && !reduce) || undefined}
    >
      {children}
    </div>
  );
}

interface ShownBar {
  readonly shown: DuoTopBarLayout;
  /** The bar was lifted before too: its insets move to their new places. */
  readonly glides: boolean;
  /** Fades out, to come back with the latest layout. */
  readonly leaving: boolean;
  /** How often the bar has faded in. */
  readonly arrivals: number;
  readonly width: number;
  readonly height: number;
  /** The window has another size since the bar last rose or came down: the device was turned. */
  readonly turned: boolean;
}

interface Now {
  readonly layout: DuoTopBarLayout;
  readonly width: number;
  readonly height: number;
  readonly mute: boolean;
  readonly reduce: boolean;
}

function useShownBar(
  layout: DuoTopBarLayout,
  element: { readonly current: HTMLElement | null },
): ShownBar {
  const { metrics } = useOverlayHost();
  const width = useRead(metrics, (metrics) => metrics.value.width);
  const height = useRead(metrics, (metrics) => metrics.value.height);
  const now = { layout, width, height, mute: useMotionMute(), reduce: useMotionReduce() };
  const [bar, setBar] = useState<ShownBar>({
    shown: layout,
    glides: false,
    leaving: false,
    arrivals: 0,
    width,
    height,
    turned: false,
  });
  const next = follow(bar, now);
  if (next !== bar) setBar(next);

  const { leaving, arrivals } = next;
  const arrive = useEffectEvent(() => setBar((old) => arrived(old, layout)));
  useLayoutEffect(() => {
    if (leaving && element.current) return fadeOut(partsOf(element.current), () => arrive());
  }, [leaving, element]);
  useLayoutEffect(() => {
    if (arrivals === 0 || !element.current) return;
    for (const part of partsOf(element.current))
      part.animate([{ opacity: 0, offset: 0 }], fadeIn()[1]);
  }, [arrivals, element]);
  return next;
}

/** What is on show now that the page asks for this layout. The same object when nothing changes. */
function follow(bar: ShownBar, { layout, width, height, mute, reduce }: Now): ShownBar {
  const resized = Math.abs(width - bar.width) > 1 || Math.abs(height - bar.height) > 1;
  const turned = bar.turned || resized;
  const seen = resized ? { ...bar, width, height, turned } : bar;
  if (!bar.leaving && sameValue(layout, bar.shown)) return seen;

  const risesOrFalls = layout.lifted !== bar.shown.lifted;
  const atOnce = { ...seen, shown: layout, leaving: false, glides: !risesOrFalls && layout.lifted };
  if (mute) return { ...atOnce, turned: false };
  if (!risesOrFalls) return { ...atOnce, turned: turned && !layout.lifted };
  if (resized && !layout.lifted) return atOnce;
  if (bar.leaving) return seen;
  if (reduce || (layout.lifted && turned)) return arrived(seen, layout);
  return { ...seen, leaving: true, turned: false };
}

function arrived(bar: ShownBar, shown: DuoTopBarLayout): ShownBar {
  const arrivals = bar.arrivals + 1;
  return { ...bar, shown, glides: false, leaving: false, turned: false, arrivals };
}

/** Calls `onGone` at the end. What this returns ends it, and brings back what is half gone. */
function fadeOut(parts: readonly Element[], onGone: () => void): () => void {
  let waiting = true;
  const timing = {
    duration: MotionTokens.exit,
    easing: MotionTokens.quint.css,
    fill: 'forwards',
  } as const;
  const fades = parts.map((part) => part.animate({ opacity: 0 }, timing));
  void Promise.allSettled(fades.map((fade) => fade.finished)).then(() => {
    if (waiting) onGone();
  });
  return () => {
    waiting = false;
    for (const fade of fades) {
      if (fade.playState === 'running') fade.updatePlaybackRate(-1);
      else fade.cancel();
    }
  };
}

/** What fades in place of the bar: opacity around a pane of glass would cut its blur off. */
function partsOf(element: Element): readonly Element[] {
  const isWhole = element.matches('[data-glass]') || !element.querySelector('[data-glass]');
  return isWhole ? [element] : [...element.children].flatMap(partsOf);
}
