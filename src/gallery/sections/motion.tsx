/*
 * Renders the motion components side by side so that their movement can be tried by hand. Most
 * groups go through Toggled, which owns one boolean and hands it to a render function; its button
 * moves whatever that function draws between two states. Scrolling works differently: its buttons
 * command a ScrollFollow held in a ref, which an effect rebuilds when the reduced-motion setting
 * changes.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ArriveFade } from '../../motion/arrive_fade';
import { BusyLabel } from '../../motion/busy_label';
import { ContentSwap, FadeOverSwap, PreserveSwitcher, TextSwap } from '../../motion/content_swap';
import { ExitHold, type ExitShape } from '../../motion/exit_out';
import { FoldArrow, FoldReveal } from '../../motion/fold';
import { MotionBadge } from '../../motion/motion_badge';
import { useMotionReduce } from '../../motion/motion_scope';
import { PopScale } from '../../motion/pop_scale';
import { PreserveTween } from '../../motion/preserve_tween';
import { Pressable, type PressKind } from '../../motion/pressable';
import { ScrollEdgeFade } from '../../motion/scroll_edge_fade';
import { ScrollFollow } from '../../motion/scroll_follow';
import { SettleIn } from '../../motion/settle_in';
import { SkeletonSwap } from '../../motion/skeleton';
import { StaleDim } from '../../motion/stale_dim';
import { useReduceTransparency } from '../../widgets/glass/kelvo_glass';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { Group } from '../group';
import styles from './motion.module.css';

/**
 * The element type rejects an unknown kind but doesn't demand a complete list, so a kind added to
 * PressKind has to be added here by hand to be shown. The same goes for the shapes below.
 */
const pressKinds: PressKind[] = ['chrome', 'text', 'send', 'object'];
const shapes: ExitShape[] = ['auto', 'chip', 'drop', 'fade'];

/**
 * Holds no state itself, so a change in one group doesn't render the others again. The pressable
 * boxes get a click handler that does nothing, because the one labelled disabled is set apart just
 * by having no handler. For the exits, off is passed to ExitHold as undefined and not as false.
 * The entrances are unmounted while off, so turning them on mounts them afresh and their arrival
 * can be watched again; the count of 3 given to SettleIn must match the length of the index array
 * beside it.
 */
function Demo() {
  return (
    <>
      <Group title="Press">
        {pressKinds.map((kind) => (
          <Pressable key={kind} kind={kind} className={styles.box} onClick={() => undefined}>
            {kind}
          </Pressable>
        ))}
        <Pressable kind="chrome" className={styles.box} delayed onClick={() => undefined}>
          delayed
        </Pressable>
        <Pressable kind="chrome" className={styles.box} foreground onClick={() => undefined}>
          foreground
        </Pressable>
        <Pressable kind="chrome" className={styles.box}>
          disabled
        </Pressable>
      </Group>
      <Toggled name="Exits">
        {(on) =>
          shapes.map((shape) => (
            <ExitHold key={shape} value={on || undefined} shape={shape}>
              {() => <div className={styles.box}>{shape}</div>}
            </ExitHold>
          ))
        }
      </Toggled>
      <Toggled name="Entrances">
        {(on) =>
          on && (
            <>
              <ArriveFade className={styles.box}>ArriveFade</ArriveFade>
              <PopScale className={styles.box}>PopScale</PopScale>
              {[0, 1, 2].map((index) => (
                <SettleIn key={index} arrival={{ index, count: 3 }} className={styles.box}>
                  SettleIn {index}
                </SettleIn>
              ))}
            </>
          )
        }
      </Toggled>
      <Toggled name="Swaps">
        {(on) => (
          <>
            <TextSwap text={on ? '正在输入…' : '在线'} />
            <ContentSwap swapKey={on} className={styles.box}>
              ContentSwap {on ? 'A' : 'B'}
            </ContentSwap>
            <FadeOverSwap swapKey={on} className={styles.box}>
              FadeOver {on ? 'A' : 'B'}
            </FadeOverSwap>
            <PreserveSwitcher swapKey={on} className={styles.box}>
              Switcher {on ? 'A' : 'B'}
            </PreserveSwitcher>
          </>
        )}
      </Toggled>
      <Toggled name="Fold">
        {(on) => (
          <>
            <FoldArrow open={on} turns={0.25}>
              <KelvoLineIcon kind="chevRight" size={18} />
            </FoldArrow>
            <FoldReveal open={on}>
              <div className={styles.tall}>
                <input placeholder="keeps its text" />
              </div>
            </FoldReveal>
          </>
        )}
      </Toggled>
      <Toggled name="Waiting">
        {(on) => (
          <>
            <div className={styles.box}>
              <BusyLabel busy={on} indicator={<KelvoSpinLoader size={16} />}>
                发送给所有成员
              </BusyLabel>
            </div>
            <SkeletonSwap loading={on} skeleton={<div className={styles.skeleton} />}>
              <div className={styles.box}>content</div>
            </SkeletonSwap>
            <StaleDim stale={on} className={styles.box}>
              StaleDim
            </StaleDim>
          </>
        )}
      </Toggled>
      <Toggled name="Numbers">
        {(on) => (
          <>
            <MotionBadge count={on ? 3 : 0}>
              {(count) => <div className={styles.badge}>{count}</div>}
            </MotionBadge>
            <PreserveTween
              value={on ? 120 : 0}
              duration={600}
              draw={(element, x) => {
                // Writes straight to the element, so a step of the tween needs no React render.
                // The value is taken as pixels: on heads for 120px to the right, off for 0px.
                element.style.translate = `${x}px`;
              }}
            >
              <div className={styles.box}>PreserveTween</div>
            </PreserveTween>
          </>
        )}
      </Toggled>
      <Scrolling />
    </>
  );
}

/**
 * Calls children as a plain function and not as a component, so what it returns belongs to this
 * group's own tree. Elements that appear in both states therefore stay mounted and receive changed
 * props, which is what lets swaps, folds and tweens run from one state to the other instead of
 * starting over.
 */
function Toggled({ name, children }: { name: string; children: (on: boolean) => ReactNode }) {
  const [on, setOn] = useState(false);
  return (
    <Group title={name}>
      <button type="button" onClick={() => setOn(!on)}>
        change
      </button>
      {children(on)}
    </Group>
  );
}

/**
 * The text doubles as the React key below, so the lines must differ; the number, from 1 to 60,
 * sees to that.
 */
const lines = Array.from({ length: 60 }, (_, line) => `第 ${line + 1} 行`);

function Scrolling() {
  const scroller = useRef<HTMLDivElement>(null);
  // A ref and not state, since replacing the follower changes nothing on screen. The buttons read
  // it at the moment of the click and so reach the current one; before the effect has run it is
  // null and a click does nothing.
  const follow = useRef<ScrollFollow>(null);
  const reduced = useMotionReduce();
  const solid = useReduceTransparency();
  useEffect(() => {
    if (!scroller.current) return;
    const following = new ScrollFollow(scroller.current);
    // Set before the follower is put in the ref, so no button can start a scroll with the setting
    // still missing.
    following.reduced = reduced;
    follow.current = following;
    // Runs before the effect builds a successor as well as on unmount, so two live followers don't
    // share the scroller.
    return () => following.dispose();
  }, [reduced]);
  return (
    <Group title="Scroll edge, and scrolling by the app">
      <ScrollEdgeFade
        scroller={scroller}
        bandHeight={32}
        fadeHeight={16}
        reduceTransparency={solid}
        className={styles.edge}
      >
        <div ref={scroller} className={styles.scroller}>
          {lines.map((line) => (
            <p key={line}>{line}</p>
          ))}
        </div>
      </ScrollEdgeFade>
      <button type="button" onClick={() => void follow.current?.toTop()}>
        to the top
      </button>
      <button type="button" onClick={() => void follow.current?.toOffset(200, { force: true })}>
        to 200
      </button>
      <button type="button" onClick={() => void follow.current?.toBottom()}>
        to the end
      </button>
    </Group>
  );
}

export default { title: 'Motion', Demo };
