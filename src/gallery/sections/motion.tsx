import { type ReactNode, useRef, useState } from 'react';
import { ArriveFade } from '../../motion/arrive_fade';
import { BusyLabel } from '../../motion/busy_label';
import { ContentSwap, FadeOverSwap, PreserveSwitcher, TextSwap } from '../../motion/content_swap';
import { ExitHold, type ExitShape } from '../../motion/exit_out';
import { FoldArrow, FoldReveal } from '../../motion/fold';
import { MotionBadge } from '../../motion/motion_badge';
import { PopScale } from '../../motion/pop_scale';
import { PreserveTween } from '../../motion/preserve_tween';
import { Pressable, type PressKind } from '../../motion/pressable';
import { ScrollEdgeFade } from '../../motion/scroll_edge_fade';
import { SettleIn } from '../../motion/settle_in';
import { SkeletonSwap } from '../../motion/skeleton';
import { StaleDim } from '../../motion/stale_dim';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import styles from './motion.module.css';

const pressKinds: PressKind[] = ['chrome', 'text', 'send', 'object'];
const shapes: ExitShape[] = ['auto', 'chip', 'drop', 'fade'];

function Demo() {
  return (
    <>
      <div className={styles.row}>
        {pressKinds.map((kind) => (
          <Pressable key={kind} kind={kind} className={styles.box} onClick={() => undefined}>
            {kind}
          </Pressable>
        ))}
        <Pressable kind="chrome" className={styles.box}>
          disabled
        </Pressable>
      </div>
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
                element.style.translate = `${x}px`;
              }}
            >
              <div className={styles.box}>PreserveTween</div>
            </PreserveTween>
          </>
        )}
      </Toggled>
      <EdgeFade />
    </>
  );
}

function Toggled({ name, children }: { name: string; children: (on: boolean) => ReactNode }) {
  const [on, setOn] = useState(false);
  return (
    <div className={styles.row}>
      <button type="button" onClick={() => setOn(!on)}>
        {name}
      </button>
      {children(on)}
    </div>
  );
}

function EdgeFade() {
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <ScrollEdgeFade scroller={scroller} bandHeight={32} fadeHeight={16} className={styles.edge}>
      <div ref={scroller} className={styles.scroller}>
        {Array.from({ length: 20 }, (_, line) => `第 ${line + 1} 行`).map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </ScrollEdgeFade>
  );
}

export default { title: 'Motion', Demo };
