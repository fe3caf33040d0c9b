import type { CSSProperties } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import type { ChatMessageViewProps } from '../rows/message_views';
import { AudioSign, useAudioSign } from './audio_sign';
import type { ChatAudioCard } from './chat_audio_card';
import styles from './chat_audio_strip.module.css';
import { progressOf, useAudioCard } from './use_audio_card';

/** A voice message: a tap anywhere plays or pauses it. The longer it is, the wider. */
export function ChatAudioStrip({ vm: { message, senderKind } }: ChatMessageViewProps) {
  const { card, toggle } = useAudioCard(message, '语音播放失败');
  const sign = useAudioSign(card);
  const duration = useValue(card.duration);
  const seconds = duration === undefined ? undefined : secondsOf(duration);
  const width = widthFor(seconds);
  return (
    <button
      type="button"
      className={styles.strip}
      style={{ width }}
      aria-label={seconds === undefined ? '语音' : `语音 ${seconds} 秒`}
      data-mine={senderKind === 'me' || undefined}
      data-playing={sign === 'pause' || undefined}
      aria-busy={sign === 'loading'}
      onClick={toggle}
    >
      <span className={styles.button} data-sign={sign}>
        <AudioSign sign={sign} />
      </span>
      <Waveform card={card} bars={barsFor(width - besideWaveform)} />
      <span className={styles.length}>{seconds !== undefined && `${seconds}″`}</span>
    </button>
  );
}

/** Its bars take on colour, one by one, as the message plays. */
function Waveform({ card, bars }: { card: ChatAudioCard; bars: number }) {
  const played = useRead(card.position, () => Math.floor(progressOf(card) * bars));
  const counts = { '--bars': bars, '--played': played };
  return <span className={styles.waveform} style={counts as CSSProperties} />;
}

/** Nobody says anything in no time. */
function secondsOf(duration: number): number {
  return Math.max(1, Math.round(duration / 1000));
}

function widthFor(seconds = 0): number {
  return Math.min(232, 120 + 4 * seconds);
}

/** What the button, the length and the gaps take of the width. */
const besideWaveform = 102;

/** Bars of 3 with gaps of 2. */
function barsFor(width: number): number {
  return Math.floor((width + 2) / 5);
}
