import { type RefObject, useLayoutEffect, useState } from 'react';
import { useOwned } from '../../core/use_owned';
import { useRead } from '../../core/use_value';
import { useMotionReduce } from '../../motion/motion_scope';
import type { MessageMedia } from '../../protocol/message';
import { ChatIcon } from '../icons/chat_icon';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import { useOverlayHost } from '../overlays/overlay_context';
import { ArrivingImage } from './arriving_image';
import { type ChatPicture, usePictureSource } from './chat_picture';
import { ChatViewerHand } from './chat_viewer_hand';
import styles from './chat_viewer_picture.module.css';
import type { Size, Stage } from './chat_viewer_transform';
import * as ChatViewerTransform from './chat_viewer_transform';

const mostBytes = 52_428_800;

/** The hand that moves one picture of a viewer. */
export function useViewerHand(onDismiss: () => void): ChatViewerHand {
  const hand = useOwned(() => new ChatViewerHand(onDismiss));
  const reduce = useMotionReduce();
  useLayoutEffect(() => {
    hand.glides = !reduce;
  }, [hand, reduce]);
  return hand;
}

/** A picture as large as the screen lets it be; `useViewerLook` moves it as `hand` tells. */
export function ChatViewerPicture({
  picture,
  preview,
  hand,
  moved,
}: {
  picture: ChatPicture;
  /** Stands in until the whole picture is there. */
  preview?: HTMLImageElement;
  hand: ChatViewerHand;
  moved: RefObject<HTMLDivElement | null>;
}) {
  const [seenSize, setSeenSize] = useState(() => preview && sizeOf(preview));
  const stage = useStage(picture.media, seenSize);
  useLayoutEffect(() => {
    hand.stage = stage;
  }, [hand, stage]);
  const { src, tooLarge, hasFailed, noteFailure } = usePictureSource(picture, mostBytes);
  return (
    <div ref={moved} className={styles.picture} style={stage.contain} data-testid="viewer-scale">
      {tooLarge || hasFailed ? (
        <ChatIcon kind="image" size={44} />
      ) : (
        <ArrivingImage
          src={src ?? preview?.currentSrc}
          decoding="sync"
          waiting={<KelvoSpinLoader size={32} />}
          onLoad={(image) => setSeenSize(sizeOf(image))}
          onError={noteFailure}
        />
      )}
    </div>
  );
}

/** `seen` is the size of the picture itself, which counts more than what its message states. */
function useStage({ w = 0, h = 0 }: MessageMedia, seen: Size | undefined): Stage {
  const { metrics } = useOverlayHost();
  const width = useRead(metrics, (metrics) => metrics.value.width);
  const height = useRead(metrics, (metrics) => metrics.value.height);
  const view = { width, height };
  return { contain: ChatViewerTransform.containSize(seen ?? { width: w, height: h }, view), view };
}

function sizeOf({ naturalWidth, naturalHeight }: HTMLImageElement): Size | undefined {
  return naturalWidth > 0 ? { width: naturalWidth, height: naturalHeight } : undefined;
}
