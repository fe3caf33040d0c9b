import { type ReactNode, useContext, useLayoutEffect, useRef } from 'react';
import { useUnhurried } from '../../core/use_unhurried';
import { useValue } from '../../core/use_value';
import { useMotionMute, useMotionReduce } from '../motion_scope';
import { useMeantTaps } from './meant_taps';
import { PageStackContext, RootStackContext } from './page_context';
import { PageLayerView } from './page_layer_view';
import { isCovered, isUnderPanel, type PageEntry, type PageStack, slidingOver } from './page_stack';
import styles from './page_stack_view.module.css';
import { useBackGestures } from './predictive_back';

/**
 * Shows `root` and, over it, every page of the stack. Pages that are covered stay mounted, without motion
 * and out of reach. The outermost one is the stack for sheets, alerts and menus.
 */
export function PageStackView({ stack, root }: { stack: PageStack; root: ReactNode }) {
  const layers = useValue(stack.layers);
  const outermost = useContext(RootStackContext) ?? stack;
  const reduced = useMotionReduce();
  const muted = useMotionMute();
  useLayoutEffect(() => stack.setMotion({ reduced, muted }), [stack, reduced, muted]);

  const view = useRef<HTMLDivElement>(null);
  useBackGestures(stack, view);
  useMeantTaps(stack);

  const open = layers.findLastIndex((layer) => layer.phase !== 'leaving');
  return (
    <RootStackContext value={outermost}>
      <PageStackContext value={stack}>
        <div ref={view} className={styles.stack}>
          <PageLayerView
            above={slidingOver(layers, -1)}
            covered={isCovered(layers, -1)}
            active={open < 0}
            underPanel={isUnderPanel(layers, -1)}
          >
            {root}
          </PageLayerView>
          {layers.map(({ entry, phase }, index) => (
            <InSlices key={entry.id} of={entry}>
              <PageLayerView
                entry={entry}
                above={slidingOver(layers, index)}
                leaving={phase === 'leaving'}
                covered={isCovered(layers, index)}
                active={index === open}
                underPanel={isUnderPanel(layers, index)}
              >
                {entry.route.build(entry)}
              </PageLayerView>
            </InSlices>
          ))}
        </div>
      </PageStackContext>
    </RootStackContext>
  );
}

/**
 * A page is made in small steps, between which the app goes on answering, and is there when it is whole. Panels are
 * small and come at once.
 */
function InSlices({ of: { route }, children }: { of: PageEntry; children: ReactNode }) {
  const isPanel = route.barrier !== undefined || route.placement !== undefined;
  return useUnhurried(true, isPanel) && children;
}
