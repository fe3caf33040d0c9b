import { useEffect } from 'react';
import { useValue } from '../../../core/use_value';
import styles from './hold_bar.module.css';
import type { VoiceRecording } from './voice_recording';

/** Records while it is held down; lifting the finger sends, unless it has gone far up. */
export function HoldBar({ recording }: { recording: VoiceRecording }) {
  const state = useValue(recording.state);
  // The chat can close under the finger, which then lifts from nothing.
  useEffect(() => () => recording.cancel(), [recording]);
  const look = state ? (state.cancelArmed ? 'cancel' : 'recording') : 'idle';
  return (
    <button
      type="button"
      className={styles.bar}
      data-testid="composer-hold"
      data-look={look}
      onContextMenu={(event) => event.preventDefault()}
      onPointerDown={(event) => {
        if (!event.isPrimary || event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        void recording.press(event.clientY);
      }}
      // Another finger decides nothing.
      onPointerMove={({ isPrimary, clientY }) => isPrimary && recording.move(clientY)}
      onPointerUp={({ isPrimary }) => void (isPrimary && recording.release())}
      onPointerCancel={({ isPrimary }) => isPrimary && recording.cancel()}
    >
      {texts[look]}
    </button>
  );
}

const texts = { idle: '按住 说话', recording: '松开 发送', cancel: '松开 取消' };
