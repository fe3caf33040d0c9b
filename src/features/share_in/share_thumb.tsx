import { useEffect, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import { hostOf, type ShareEntry } from '../../data/share_in/share_item_rule';
import { MessageMedia } from '../../protocol/message';
import { ChatIcon } from '../../widgets/icons/chat_icon';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { usePictureSource } from '../../widgets/viewer/chat_picture';
import { chatAudioFocus } from '../chat/media/chat_audio_focus';
import { ChatFileTile } from '../chat/media/chat_file_tile';
import { ChatVideoPlayer } from '../chat/media/chat_video_player';
import { VideoPicture } from '../chat/media/video_picture';
import styles from './share_thumb.module.css';

/** In the preview, in the question before sending, and in the pill of the login page. */
type ThumbSize = 64 | 44 | 24;

const byteLimit = 20 * 1024 * 1024;

/** One shared thing as a small square. */
export function ShareThumb({ entry, size }: { entry: ShareEntry; size: ThumbSize }) {
  const { block } = entry;
  return (
    <span
      className={styles.thumb}
      style={{ width: size, height: size }}
      data-size={size}
      role="img"
      aria-label={labelOf(entry) + (block ? '，不会发送' : '')}
    >
      <span className={styles.content} data-blocked={block !== undefined || undefined}>
        <Content entry={entry} size={size} />
      </span>
      {block && size >= 44 && (
        <span className={styles.badge} data-testid="share-blocked-badge">
          !
        </span>
      )}
    </span>
  );
}

function Content({ entry, size }: { entry: ShareEntry; size: ThumbSize }) {
  const { kind, text } = entry;
  if (entry.block === 'folder') return <KelvoLineIcon kind="folder" size={size >= 44 ? 24 : 14} />;
  switch (kind) {
    case 'image':
      return <Picture entry={entry} size={size} />;
    case 'video':
      return size >= 44 ? (
        <Video entry={entry} size={size} />
      ) : (
        <MediaIcon kind="film" size={size} />
      );
    case 'file':
      return (
        <span className={styles.file}>
          <ChatFileTile mime={entry.mime} fileName={entry.name} />
        </span>
      );
    case 'text':
      return size >= 64 && <span className={styles.text}>{text}</span>;
    case 'link':
      return (
        <span className={styles.link}>
          <ChatIcon kind="globe" size={size >= 44 ? 20 : 14} />
          {size >= 64 && <span>{hostOf(text)}</span>}
        </span>
      );
  }
}

function MediaIcon({ kind, size }: { kind: 'film' | 'image'; size: ThumbSize }) {
  return <ChatIcon kind={kind} size={size >= 44 ? 22 : 14} />;
}

function Picture({ entry, size }: { entry: ShareEntry; size: ThumbSize }) {
  const { file, media, ...about } = entry;
  const picture = { file, media: media ?? MessageMedia.of({ ...about, url: '' }) };
  const { src, hasFailed, noteFailure } = usePictureSource(picture, byteLimit);
  if (!src || hasFailed) return <MediaIcon kind="image" size={size} />;
  return (
    <img
      className={styles.picture}
      // What is on the server covers the square; what is about to be sent is seen whole.
      data-covers={media !== undefined || undefined}
      src={src}
      alt=""
      decoding="async"
      draggable={false}
      onError={noteFailure}
    />
  );
}

const mostPlayers = 4;
let players = 0;

/** The first picture of the video, as long as there are not too many of them. */
function Video({ entry: { file }, size }: { entry: ShareEntry; size: ThumbSize }) {
  const focus = useProvider(chatAudioFocus);
  const [player, setPlayer] = useState<ChatVideoPlayer>();
  useEffect(() => {
    if (!file || players >= mostPlayers) return;
    players += 1;
    const url = URL.createObjectURL(file);
    const opened = new ChatVideoPlayer(focus);
    opened.initialize({ url, release: () => URL.revokeObjectURL(url) }).then(
      () => setPlayer(opened),
      () => {},
    );
    return () => {
      players -= 1;
      setPlayer(undefined);
      opened.dispose();
    };
  }, [file, focus]);
  if (!player) return <MediaIcon kind="film" size={size} />;
  return <VideoFrame player={player} showsTime={size >= 64} />;
}

function VideoFrame({ player, showsTime }: { player: ChatVideoPlayer; showsTime: boolean }) {
  const duration = useRead(player.changes, () => player.duration);
  return (
    <>
      <VideoPicture player={player} className={styles.video} />
      {showsTime && duration > 0 && (
        <span className={styles.time} data-testid="share-video-tag">
          <ChatIcon kind="play" size={10} />
          {clockText(duration)}
        </span>
      )}
    </>
  );
}

function clockText(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${`${seconds % 60}`.padStart(2, '0')}`;
}

function labelOf({ kind, name, text }: ShareEntry): string {
  if (kind === 'text') return `文字：${[...text].slice(0, 20).join('')}`;
  return kind === 'link' ? `链接：${hostOf(text)}` : name;
}
