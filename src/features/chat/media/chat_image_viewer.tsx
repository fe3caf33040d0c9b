import { useLayoutEffect, useRef, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useRead } from '../../../core/use_value';
import * as LocalMediaUrl from '../../../data/messages/local_media_url';
import { useMotionReduce } from '../../../motion/motion_scope';
import type { PageEntry } from '../../../motion/pages/page_stack';
import type { MessageMedia } from '../../../protocol/message';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { ArrivingImage } from './arriving_image';
import styles from './chat_image_viewer.module.css';
import { usePictureSource } from './chat_picture';
import { ChatViewerButtons } from './chat_viewer_buttons';
import { ChatViewerHand } from './chat_viewer_hand';
import { useViewerLook } from './chat_viewer_look';
import { watchViewerTouches } from './chat_viewer_touches';
import type { Size, Stage } from './chat_viewer_transform';
import * as ChatViewerTransform from './chat_viewer_transform';
import type { PictureToOpen } from './open_image_viewer';
import { useDarkBars } from './use_dark_bars';

const mostBytes = 52_428_800;

/** A picture over the whole screen, to look at closely; see `openImageViewer`. */
export function ChatImageViewer({
  page,
  picture,
  frame,
}: PictureToOpen & { page: PageEntry<void> }) {
  useDarkBars();
  // What the conversation shows already stands in until the whole picture is there.
  const [preview] = useState(() => frame?.querySelector('img') ?? undefined);
  const [seenSize, setSeenSize] = useState(() => preview && sizeOf(preview));
  const stage = useStage(picture.media, seenSize);
  const { src, tooLarge } = usePictureSource(picture, mostBytes);
  const [failedSrc, setFailedSrc] = useState<string>();

  const root = useRef<HTMLDivElement>(null);
  const touched = useRef<HTMLDivElement>(null);
  const moved = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const hand = useHand(touched, stage, page);
  // With reduced motion the page just fades.
  useViewerLook(
    reduce ? undefined : page.driver,
    hand,
    { root, moved },
    reduce ? undefined : frame,
  );

  const isSent = LocalMediaUrl.unwrap(picture.media.url) === undefined;
  return (
    <div ref={root} className={styles.viewer}>
      <div className={styles.backdrop} />
      <div ref={touched} className={styles.touched}>
        <div
          ref={moved}
          className={styles.picture}
          style={stage.contain}
          data-testid="viewer-scale"
        >
          {tooLarge || (src !== undefined && src === failedSrc) ? (
            <ChatIcon kind="image" size={44} />
          ) : (
            <ArrivingImage
              src={src ?? preview?.currentSrc}
              decoding="sync"
              waiting={<KelvoSpinLoader size={32} />}
              onLoad={(image) => setSeenSize(sizeOf(image))}
              onError={() => setFailedSrc(src)}
            />
          )}
        </div>
      </div>
      <ChatViewerButtons media={isSent ? picture.media : undefined} onClose={() => page.pop()} />
    </div>
  );
}

/** `seen` is the size of the picture itself, which counts more than what its message states. */
function useStage({ w = 0, h = 0 }: MessageMedia, seen: Size | undefined): Stage {
  const { metrics } = useOverlayHost();
  const width = useRead(metrics, () => metrics.value.width);
  const height = useRead(metrics, () => metrics.value.height);
  const view = { width, height };
  return { contain: ChatViewerTransform.containSize(seen ?? { width: w, height: h }, view), view };
}

function useHand(
  touched: { readonly current: HTMLElement | null },
  stage: Stage,
  page: PageEntry<void>,
): ChatViewerHand {
  const hand = useOwned(() => new ChatViewerHand(() => page.pop()));
  const reduce = useMotionReduce();
  useLayoutEffect(() => {
    hand.glides = !reduce;
  }, [hand, reduce]);
  useLayoutEffect(() => {
    hand.stage = stage;
  }, [hand, stage]);
  useLayoutEffect(() => {
    if (touched.current) return watchViewerTouches(touched.current, hand, () => page.pop());
  }, [hand, touched, page]);
  return hand;
}

function sizeOf({ naturalWidth, naturalHeight }: HTMLImageElement): Size | undefined {
  return naturalWidth > 0 ? { width: naturalWidth, height: naturalHeight } : undefined;
}
