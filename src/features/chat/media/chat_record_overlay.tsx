import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useValue } from '../../../core/use_value';
import { popIn } from '../../../motion/keyframes';
import { useMotionReduce } from '../../../motion/motion_scope';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import type { VoiceRecording } from '../composer/voice_recording';
import * as ChatFormatUtil from '../model/chat_format_util';
import styles from './chat_record_overlay.module.css';

/** Lies over the messages while a voice message is recorded. The finger stays with the bar that it holds. */
export function ChatRecordOverlay({ recording }: { recording: Pick<VoiceRecording, 'state'> }) {
  const state = useValue(recording.state);
  return state && <Overlay cancelArmed={state.cancelArmed} />;
}

function Overlay({ cancelArmed }: { cancelArmed: boolean }) {
  const reduce = useMotionReduce();
  const panel = useRef<HTMLDivElement>(null);
  const enter = useEffectEvent(() => panel.current?.animate(...popIn(reduce)));
  useLayoutEffect(() => {
    enter();
  }, []);
  return (
    <div className={styles.overlay}>
      <KelvoGlassSurface
        ref={panel}
        glassKind="regular"
        radius={28}
        className={styles.panel}
        data-cancel={cancelArmed || undefined}
      >
        <span className={styles.spoken} role="status">
          {cancelArmed ? '松开取消' : '正在录音'}
        </span>
        <div className={styles.sign}>
          {cancelArmed ? (
            <span className={styles.cross} data-testid="rec-cancel-x">
              <ChatIcon kind="close" size={22} />
            </span>
          ) : (
            <Levels still={reduce} />
          )}
        </div>
        <Elapsed />
        <div className={styles.hint} aria-hidden>
          {cancelArmed ? '松开取消' : '松开发送 · 上滑取消'}
        </div>
      </KelvoGlassSurface>
    </div>
  );
}

function Elapsed() {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const ticking = setInterval(() => setSeconds((before) => before + 1), 1000);
    return () => clearInterval(ticking);
  }, []);
  return <div className={styles.elapsed}>{ChatFormatUtil.playTime(seconds * 1000)}</div>;
}

const barHeights = [8, 14, 20, 12, 24, 16, 10, 18, 22, 12, 8];

/** A wave that runs along the bars. It does not listen to the microphone. */
function Levels({ still }: { still: boolean }) {
  return (
    <span className={styles.levels} data-still={still || undefined}>
      {barHeights.map((height, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change
        <i key={i} className={styles.bar} style={{ height, animationDelay: `${70 * i - 900}ms` }} />
      ))}
    </span>
  );
}
