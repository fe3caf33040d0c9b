import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import * as ChatFormatUtil from '../model/chat_format_util';
import type { ChatMessageViewProps } from '../rows/message_views';
import { AudioSign, useAudioSign } from './audio_sign';
import type { ChatAudioCard } from './chat_audio_card';
import styles from './chat_music_card.module.css';
import { progressOf, useAudioCard } from './use_audio_card';

/** Music that an agent made, with its lyrics if it is a song. */
export function ChatMusicCard({ vm: { message } }: ChatMessageViewProps) {
  const { name = '', mediaMeta } = message.media ?? {};
  const instrumental = mediaMeta?.role === 'instrumental';
  const lyrics = instrumental ? '' : (mediaMeta?.lyrics?.trim() ?? '');
  return (
    <div className={styles.card}>
      <div className={styles.head}>
        <span className={styles.tile}>
          <ChatIcon kind="music" size={22} />
        </span>
        <div className={styles.words}>
          <div className={styles.titleLine}>
            <span className={styles.title}>{titleOf(name)}</span>
            {instrumental && <span className={styles.tag}>纯音乐</span>}
          </div>
          <div className={styles.note}>{lyrics ? 'AI 生成音乐 · 含歌词' : 'AI 生成音乐'}</div>
        </div>
      </div>
      <PlayerRow {...useAudioCard(message, '音乐播放失败')} />
      {lyrics && <Lyrics text={lyrics} />}
    </div>
  );
}

function PlayerRow({ card, toggle }: { card: ChatAudioCard; toggle: () => void }) {
  const sign = useAudioSign(card);
  const duration = useValue(card.duration);
  const position = useRead(card.position, () => ChatFormatUtil.playTime(card.position.value));
  return (
    <div className={styles.player}>
      <button
        type="button"
        className={styles.toggle}
        aria-label={sign === 'pause' ? '暂停' : '播放'}
        aria-busy={sign === 'loading'}
        data-sign={sign}
        onClick={toggle}
      >
        <AudioSign sign={sign} />
      </button>
      <Track card={card} />
      <span className={styles.note}>
        {position} / {duration === undefined ? '--:--' : ChatFormatUtil.playTime(duration)}
      </span>
    </div>
  );
}

function Track({ card }: { card: ChatAudioCard }) {
  const progress = useRead(card.position, () => progressOf(card));
  return (
    <span className={styles.track}>
      <span className={styles.played} style={{ '--progress': progress } as CSSProperties} />
    </span>
  );
}

/** The first lines; the others on demand. */
function Lyrics({ text }: { text: string }) {
  const [open, setOpen] = useState(false);
  const [isLong, setLong] = useState(false);
  const words = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = words.current;
    if (!element) return;
    // All of the text counts, whether it is folded or not.
    const measure = () => {
      const lineHeight = Number.parseFloat(getComputedStyle(element).lineHeight);
      setLong(element.scrollHeight > (foldedLines + 0.5) * lineHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return (
    <div className={styles.lyrics}>
      <div ref={words} className={open ? styles.unfolded : styles.folded}>
        {text}
      </div>
      {isLong && (
        <button type="button" className={styles.fold} onClick={() => setOpen(!open)}>
          {open ? '收起歌词' : '展开歌词'}
        </button>
      )}
    </div>
  );
}

const foldedLines = 3;

/** The name of the file without its ending. */
function titleOf(fileName: string): string {
  const dot = fileName.lastIndexOf('.');
  return (dot > 0 ? fileName.slice(0, dot) : fileName) || '音频';
}
