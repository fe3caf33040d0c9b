import { type CSSProperties, useRef } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useRead, useValue } from '../../../core/use_value';
import { useRootStack } from '../../../motion/pages/page_context';
import { openVideoFullscreen } from './chat_video_fullscreen_page';
import { ChatVideoPlayer } from './chat_video_player';
import styles from './chat_video_stage.module.css';
import { VideoBar, VideoBarButton } from './video_bar';
import { VideoControls } from './video_controls';
import { ChatVideoCornerIcon } from './video_corner_icon';
import { VideoPicture } from './video_picture';

export { ChatVideoPlayer };

/** A video that plays in its card, and from there over the whole screen. */
export function ChatVideoStage({ video }: { video: LentVideo }) {
  const stack = useRootStack();
  const screen = useRef<HTMLButtonElement>(null);
  const { controls, player } = video;
  const isAway = useValue(video.isAway);
  const isShown = useRead(controls, (controls) => controls.isShown);
  const ratio = useRead(player.changes, () => player.aspectRatio);
  const enterFullscreen = () => {
    const frame = screen.current?.firstElementChild as HTMLElement;
    void video.lend(() => openVideoFullscreen(stack, player, frame).gone);
  };
  return (
    <div className={styles.stage} data-away={isAway || undefined}>
      <button
        ref={screen}
        type="button"
        className={styles.screen}
        style={{ '--ratio': ratio } as CSSProperties}
        // Only shows and hides the controls, which those who don't see them need not do.
        tabIndex={-1}
        aria-hidden="true"
        onClick={() => controls.toggle()}
      >
        <VideoPicture player={player} className={styles.picture} />
      </button>
      <VideoBar
        controls={controls}
        place="card"
        className={isShown ? styles.bar : `${styles.bar} ${styles.hidden}`}
      >
        <VideoBarButton label="全屏" data-testid="video-fs" onClick={enterFullscreen}>
          <ChatVideoCornerIcon kind="maximize" />
        </VideoBarButton>
      </VideoBar>
    </div>
  );
}

/** The player of a card, which may go while another view still has the player: it ends with the last of them. */
export class LentVideo {
  readonly player: ChatVideoPlayer;
  readonly controls: VideoControls;
  readonly isAway = new ValueNotifier(false);
  #isGone = false;

  constructor(player: ChatVideoPlayer) {
    this.player = player;
    this.controls = new VideoControls(player);
  }

  /** `borrow` resolves when the player is given back. */
  async lend(borrow: () => Promise<void>): Promise<void> {
    if (this.isAway.value) return;
    this.controls.hold();
    this.isAway.value = true;
    await borrow();
    this.isAway.value = false;
    if (this.#isGone) this.player.dispose();
    else this.controls.show();
  }

  dispose(): void {
    this.#isGone = true;
    this.controls.dispose();
    if (!this.isAway.value) this.player.dispose();
  }
}
