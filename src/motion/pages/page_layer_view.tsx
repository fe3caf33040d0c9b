import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { afterFrame } from '../../core/after_frame';
import { ValueNotifier } from '../../core/notifier';
import { MotionMuteScope, useMotionReduce } from '../motion_scope';
import { FadingPanes, FadingPanesContext } from './fading_panes';
import { useHeadingName } from './heading_name';
import { useLayerFocus } from './layer_focus';
import { useRouteMotion, useUnderMotion } from './layer_motion';
import type { MotionRoute } from './motion_route';
import { PageBarrier } from './page_barrier';
import { PageEntryContext, usePageStack } from './page_context';
import { PageScope } from './page_scope';
import type { PageEntry } from './page_stack';
import styles from './page_stack_view.module.css';
import { usePanelPlacement } from './panel_placement';
import { UnderShiftContext } from './under_shift';
import { useUncovered } from './use_uncovered';

/** One page of a stack, or its root view, which has no entry. */
export function PageLayerView({
  entry,
  above,
  leaving = false,
  covered,
  active,
  underPanel,
  children,
}: {
  entry?: PageEntry;
  /** Slides over it, and moves it aside. */
  above: PageEntry | undefined;
  leaving?: boolean;
  /** Nothing of it can be seen. */
  covered: boolean;
  /** It is the one that takes touches and keys. */
  active: boolean;
  /** A sheet, an alert or a menu is open over it and has the focus. */
  underPanel: boolean;
  children: ReactNode;
}) {
  const layer = useRef<HTMLDivElement>(null);
  const page = useRef<HTMLDivElement>(null);
  const barrier = useRef<HTMLButtonElement>(null);
  const dim = useRef<HTMLDivElement>(null);
  const [panes] = useState(() => new FadingPanes());
  const reduced = useMotionReduce();
  const stack = usePageStack();
  const route = entry?.route;
  usePanelPlacement(page, route?.placement);
  // The root view holds several places, each with a heading of its own.
  useHeadingName(layer, entry !== undefined);
  const isShut = leaving || underPanel;
  const isPanel = route?.barrier !== undefined;
  useLayerFocus(layer, { active, isShut, isPanel, leavesFocus: route?.leavesFocus });
  useUncovered(layer, covered);

  const motion = reduced ? route?.reducedMotion : route?.motion;
  useRouteMotion({ page, barrier }, panes, { entry, motion, leaving });
  const shift = useUnderMotion({ page, dim }, route?.barrier || reduced ? undefined : above);
  const [underShift] = useState(() => new ValueNotifier(shift));
  useLayoutEffect(() => {
    underShift.value = shift;
  }, [underShift, shift]);

  useLayoutEffect(() => {
    if (!entry) return;
    if (stack.motionOf(entry.route).enter === 0) return stack.enter(entry);
    // The first frame pays for the new view; the movement must not begin with that pause.
    return afterFrame(() => stack.enter(entry));
  }, [stack, entry]);

  const isLeavingPanel = leaving && isPanel;
  useEffect(() => {
    if (!isLeavingPanel) return;
    // Touches go through it to what it uncovers. The first frame of its way out need not wait for that.
    return afterFrame(() => layer.current?.toggleAttribute('inert', true));
  }, [isLeavingPanel]);

  return (
    <section
      ref={layer}
      className={styles.layer}
      data-muted={covered || undefined}
      data-behind={!active || undefined}
      data-leaving={leaving || undefined}
      // Rather than `inert`, for which the browser works out the look of everything on a page anew: a panel's barrier
      // keeps the touches off, `useLayerFocus` the keys.
      aria-hidden={isShut || undefined}
      tabIndex={-1}
      role={route?.role ?? 'region'}
    >
      <div ref={page} className={pageClass(route)}>
        <MotionMuteScope mute={covered}>
          <UnderShiftContext value={underShift}>
            <FadingPanesContext value={panes}>
              <PageEntryContext value={entry}>
                <PageScope>{children}</PageScope>
              </PageEntryContext>
            </FadingPanesContext>
          </UnderShiftContext>
        </MotionMuteScope>
      </div>
      {!route?.barrier && <div ref={dim} className={styles.dim} />}
      {/* Last, for whoever listens: a sheet begins with its heading. */}
      {entry && route?.barrier && (
        <PageBarrier ref={barrier} barrier={route.barrier} onDismiss={() => entry.maybePop()} />
      )}
    </section>
  );
}

function pageClass(route: MotionRoute<unknown> | undefined): string | undefined {
  if (route?.placement) return styles.placed;
  return route?.barrier ? styles.floating : styles.page;
}
