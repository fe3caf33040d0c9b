import { type ComponentType, useEffect } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { AttachmentCache } from '../../../data/media/attachment_cache';
import type { MediaTicketManager } from '../../../data/media/media_ticket_manager';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { useChatPage } from '../chat_page_seam';
import * as ChatFormatUtil from '../model/chat_format_util';
import type { ChatMessageViewProps } from '../rows/message_views';
import { type ChatAudioFocus, chatAudioFocus } from './chat_audio_focus';
import styles from './chat_video_card.module.css';
import type { ChatVideoPlayer, VideoSource } from './chat_video_player';
import type { LentVideo } from './chat_video_stage';

/** A video in a conversation. Nothing of it is loaded before the member taps it; then it plays in its place. */
export function ChatVideoCard({ vm }: ChatMessageViewProps) {
  const { id, media } = vm.message;
  const { url = '', name = '', size } = media ?? {};
  const cache = useProvider(DataProviders.attachmentCache);
  const tickets = useProvider(DataProviders.mediaTicketManager);
  const messages = useProvider(DataProviders.messageRepository);
  const page = useChatPage();
  const { pad } = useOverlayFrame();
  const focus = useProvider(chatAudioFocus);
  const video = useOwned(() => new CardVideo(focus));
  const playing = useValue(video.playing);
  useEffect(() => cache.ensureQueried(url), [cache, url]);

  const start = async () => {
    const file = messages.localFileOf(id);
    const find = async () => (file ? lendFile(file) : lendCached(cache, tickets, url, name));
    if (await video.start(find)) return;
    void cache.lookAgain(url);
    page.hint('视频播放失败');
  };
  return (
    <div
      className={styles.card}
      data-pad={pad || undefined}
      data-mine={vm.senderKind === 'me' || undefined}
    >
      {playing === 'no' || playing === 'soon' ? (
        <Poster size={size} isLoading={playing === 'soon'} onPlay={() => void start()} />
      ) : (
        <playing.Stage video={playing.video} />
      )}
    </div>
  );
}

function Poster({
  size,
  isLoading,
  onPlay,
}: {
  size: number | undefined;
  isLoading: boolean;
  onPlay: () => void;
}) {
  return (
    <button
      type="button"
      className={styles.poster}
      aria-label="播放视频"
      aria-busy={isLoading}
      // Stays enabled, so that it keeps the focus.
      onClick={isLoading ? undefined : onPlay}
    >
      {isLoading ? (
        <span className={styles.cover}>
          <KelvoSpinLoader size={24} />
        </span>
      ) : (
        <>
          <KelvoGlassSurface
            glassKind="clear"
            radius={28}
            className={styles.play}
            data-testid="video-play"
          >
            <ChatIcon kind="play" size={22} />
          </KelvoGlassSurface>
          {size !== undefined && (
            <KelvoGlassSurface glassKind="clear" radius={12} className={styles.size}>
              {ChatFormatUtil.fileSize(size)}
            </KelvoGlassSurface>
          )}
        </>
      )}
    </button>
  );
}

interface PlayingVideo {
  readonly video: LentVideo;
  readonly Stage: ComponentType<{ video: LentVideo }>;
}

/** The way of a card from the tap to the playing video. */
class CardVideo {
  readonly playing = new ValueNotifier<'no' | 'soon' | PlayingVideo>('no');
  readonly #focus: ChatAudioFocus;
  #isGone = false;

  constructor(focus: ChatAudioFocus) {
    this.#focus = focus;
  }

  /** False when the video cannot be played. */
  async start(findSource: () => Promise<VideoSource>): Promise<boolean> {
    this.playing.value = 'soon';
    let player: ChatVideoPlayer | undefined;
    try {
      const { ChatVideoPlayer, ChatVideoStage, LentVideo } = await import('./chat_video_stage');
      player = new ChatVideoPlayer(this.#focus);
      this.#focus.claim(player);
      await player.initialize(await findSource());
      // The member may have left, or begun to listen to something else.
      if (!this.#isGone && this.#focus.isHeldBy(player)) await player.play();
      if (this.#isGone) player.dispose();
      else this.playing.value = { video: new LentVideo(player), Stage: ChatVideoStage };
      return true;
    } catch (error) {
      console.warn('video: cannot be played', error);
      player?.dispose();
      this.playing.value = 'no';
      return this.#isGone;
    }
  }

  dispose(): void {
    this.#isGone = true;
    const { value: playing } = this.playing;
    if (typeof playing === 'object') playing.video.dispose();
  }
}

function lendFile(file: Blob): VideoSource {
  const url = URL.createObjectURL(file);
  return { url, release: () => URL.revokeObjectURL(url) };
}

/** The file on the device; without one the video comes from the server, and the file is fetched for the next time. */
async function lendCached(
  cache: AttachmentCache,
  tickets: MediaTicketManager,
  url: string,
  name: string,
): Promise<VideoSource> {
  const loan = cache.lend(url);
  const file = await loan?.url;
  if (loan && file) return { url: file, release: () => loan.release() };
  loan?.release();
  // A player can't ask for a new one when it is refused.
  if (!tickets.isFresh) await tickets.refreshNow();
  void cache.download(url, name);
  return { url: cache.signedRemoteUrl(url) };
}
