import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useRead, useValue } from '../../../core/use_value';
import { useMotionReduce } from '../../../motion/motion_scope';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import type { PageEntry, PageStack } from '../../../motion/pages/page_stack';
import { useEscape } from '../../../motion/pages/use_escape';
import { watchDrag } from '../../../motion/pointer_drag';
import { Pressable } from '../../../motion/pressable';
import { useDuoTopBar } from '../../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../../widgets/duo/duo_top_bar_motion';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { useViewerLook } from '../../../widgets/viewer/chat_viewer_look';
import * as ChatViewerTransform from '../../../widgets/viewer/chat_viewer_transform';
import { useDarkBars } from '../../../widgets/viewer/use_dark_bars';
import { VideoPull } from '../../../widgets/viewer/video_pull';
import styles from './chat_video_fullscreen_page.module.css';
import type { ChatVideoPlayer } from './chat_video_player';
import { VideoBar, VideoBarButton } from './video_bar';
import { VideoControls } from './video_controls';
import { ChatVideoCornerIcon } from './video_corner_icon';
import { VideoPicture } from './video_picture';

/**
 * Shows a video that plays already over everything else; the player stays the caller's. The picture comes out of
 * `frame`, and goes back there.
 */
export function openVideoFullscreen(
  stack: PageStack,
  player: ChatVideoPlayer,
  frame: HTMLElement,
): PageEntry<void> {
  const route = MotionRoutes.overlayFade((page) => (
    <ChatVideoFullscreenPage page={page} player={player} frame={frame} />
  ));
  // The page paints its way itself: the picture flies instead of fading.
  return stack.open({ ...route, motion: { ...route.motion, fades: false } });
}

function ChatVideoFullscreenPage({
  page,
  player,
  frame,
}: {
  page: PageEntry<void>;
  player: ChatVideoPlayer;
  frame: HTMLElement;
}) {
  useDarkBars();
  const { left, right, bottom } = useOverlayFrame();
  const topBar = useDuoTopBar({ barHeight: 44, leadPad: left + 16 + 44 });
  const controls = useOwned(() => new VideoControls(player));
  const isShown = useRead(controls, (controls) => controls.isShown);
  const leave = () => page.pop();

  const root = useRef<HTMLDivElement>(null);
  const touched = useRef<HTMLButtonElement>(null);
  const moved = useRef<HTMLDivElement>(null);
  useEscape(root, leave);
  const reduce = useMotionReduce();
  const stage = useStage(player);
  const pull = useVideoPull(touched, stage, leave);
  const isPulled = useValue(pull.isHeld);
  // With reduced motion the page just fades.
  useViewerLook(
    reduce ? undefined : page.driver,
    pull,
    { root, moved },
    reduce ? undefined : frame,
  );
  return (
    <div
      ref={root}
      className={styles.page}
      data-chrome={isShown || undefined}
      data-touchable={(isShown && !isPulled) || undefined}
    >
      <div className={styles.backdrop} />
      <button
        ref={touched}
        type="button"
        className={styles.stage}
        data-testid="video-fs-stage"
        // Only shows and hides the controls, which those who don't see them need not do.
        tabIndex={-1}
        aria-hidden="true"
        onClick={() => controls.toggle()}
      >
        <div
          ref={moved}
          className={styles.picture}
          style={stage.contain}
          data-testid="video-fs-drag"
        >
          <VideoPicture player={player} className={styles.video} />
        </div>
      </button>
      <DuoTopBarMotion layout={topBar}>
        <Pressable
          kind="chrome"
          foreground
          className={styles.close}
          style={{ left: left + 16 }}
          aria-label="退出全屏"
          data-testid="video-fs-close"
          onClick={leave}
        >
          <KelvoGlassSurface glassKind="clear" radius={22} className={styles.face}>
            <ChatIcon kind="close" size={20} />
          </KelvoGlassSurface>
        </Pressable>
      </DuoTopBarMotion>
      <div
        className={styles.controls}
        style={{ left: left + 16, right: right + 16, bottom: bottom + 8 }}
      >
        <VideoBar controls={controls} place="page" className={styles.chrome}>
          <VideoBarButton label="退出全屏" data-testid="video-fs-min" onClick={leave}>
            <ChatVideoCornerIcon kind="minimize" />
          </VideoBarButton>
        </VideoBar>
      </div>
    </div>
  );
}

function useStage(player: ChatVideoPlayer): ChatViewerTransform.Stage {
  const { width, height } = useOverlayFrame();
  const ratio = useRead(player.changes, () => player.aspectRatio);
  const view = { width, height };
  return { contain: ChatViewerTransform.containSize({ width: ratio, height: 1 }, view), view };
}

function useVideoPull(
  touched: RefObject<HTMLElement | null>,
  stage: ChatViewerTransform.Stage,
  onLeave: () => void,
): VideoPull {
  const pull = useOwned(() => new VideoPull(stage, onLeave));
  const reduce = useMotionReduce();
  useLayoutEffect(() => {
    pull.stage = stage;
  }, [pull, stage]);
  useLayoutEffect(() => {
    if (touched.current && !reduce) return watchDrag(touched.current, { axis: 'y' }, pull);
  }, [pull, touched, reduce]);
  return pull;
}
