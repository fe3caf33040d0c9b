import { type CSSProperties, useRef, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useRootStack } from '../../../motion/pages/page_context';
import { Pressable } from '../../../motion/pressable';
import { MessageMedia } from '../../../protocol/message';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import { ArrivingImage } from '../../../widgets/viewer/arriving_image';
import { type ChatPicture, usePictureSource } from '../../../widgets/viewer/chat_picture';
import { useChatPage } from '../chat_page_seam';
import type { ChatMessageViewProps } from '../rows/message_views';
import { displaySize } from './chat_image_size';
import styles from './chat_image_view.module.css';
import { openImageViewer, preloadImageViewer } from './open_image_viewer';

const mostBytes = 20_971_520;
const noMedia = MessageMedia.of({});

/** A picture in a conversation, in a frame that has its size before the picture comes. A tap shows it in full. */
export function ChatImageView(props: ChatMessageViewProps) {
  const [attempt, setAttempt] = useState(0);
  return <Picture key={attempt} {...props} onRetry={() => setAttempt(attempt + 1)} />;
}

function Picture({
  vm: { message, senderKind },
  onRetry,
}: ChatMessageViewProps & { onRetry: () => void }) {
  const { id, media = noMedia } = message;
  const messages = useProvider(DataProviders.messageRepository);
  const [file] = useState(() => messages.localFileOf(id));
  const picture = { media, file };
  const { src, tooLarge, hasFailed, noteFailure } = usePictureSource(picture, mostBytes);
  // What is on the device will not get better.
  const canRetry = hasFailed && !/^(blob|file):/.test(src ?? '');

  const { metrics } = useOverlayHost();
  const pad = useRead(metrics, (metrics) => overlayFrameOf(metrics.value).pad);
  const { width, height } = displaySize(media, pad);
  const frame = useRef<HTMLSpanElement>(null);
  const open = useOpenPicture(picture);
  return (
    <Pressable
      kind="object"
      className={styles.picture}
      style={{ width, '--ratio': width / height } as CSSProperties}
      data-mine={senderKind === 'me' || undefined}
      aria-label={canRetry ? undefined : media.name || '图片'}
      onPointerDown={preloadImageViewer}
      onClick={media.url ? () => (canRetry ? onRetry() : open(frame.current)) : undefined}
    >
      <span ref={frame} className={styles.frame}>
        {tooLarge && (
          <span data-testid="chat-image-type-icon">
            <ChatIcon kind="image" size={22} />
          </span>
        )}
        {hasFailed && <Failure canRetry={canRetry} />}
        {!tooLarge && !hasFailed && (
          <ArrivingImage src={src} onError={noteFailure} waiting={<KelvoSpinLoader size={20} />} />
        )}
      </span>
    </Pressable>
  );
}

function Failure({ canRetry }: { canRetry: boolean }) {
  return (
    <span className={styles.failure}>
      <ChatIcon kind={canRetry ? 'retry' : 'image'} size={22} />
      加载失败
      {canRetry && <b>重试</b>}
    </span>
  );
}

/** The viewer's picture comes out of the frame, and goes back into it. */
function useOpenPicture(picture: ChatPicture): (frame: HTMLElement | null) => void {
  const stack = useRootStack();
  const page = useChatPage();
  return (frame) => {
    openImageViewer(stack, { picture, frame: frame ?? undefined }).catch(() =>
      page.hint('操作失败，请稍后重试'),
    );
  };
}
