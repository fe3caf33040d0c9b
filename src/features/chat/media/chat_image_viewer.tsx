import { useLayoutEffect, useRef, useState } from 'react';
import * as LocalMediaUrl from '../../../data/messages/local_media_url';
import { useMotionReduce } from '../../../motion/motion_scope';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { useEscape } from '../../../motion/pages/use_escape';
import { ChatViewerButtons } from '../../../widgets/viewer/chat_viewer_buttons';
import { useViewerLook } from '../../../widgets/viewer/chat_viewer_look';
import { ChatViewerPicture, useViewerHand } from '../../../widgets/viewer/chat_viewer_picture';
import { watchViewerTouches } from '../../../widgets/viewer/chat_viewer_touches';
import { useDarkBars } from '../../../widgets/viewer/use_dark_bars';
import styles from './chat_image_viewer.module.css';
import type { PictureToOpen } from './open_image_viewer';

/** A picture over the whole screen, to look at closely; see `openImageViewer`. */
export function ChatImageViewer({
  page,
  picture,
  frame,
}: PictureToOpen & { page: PageEntry<void> }) {
  useDarkBars();
  // What the conversation shows already stands in until the whole picture is there.
  const [preview] = useState(() => frame?.querySelector('img') ?? undefined);
  const root = useRef<HTMLDivElement>(null);
  const touched = useRef<HTMLDivElement>(null);
  const moved = useRef<HTMLDivElement>(null);
  const hand = useViewerHand(() => page.pop());
  useEscape(root, () => page.pop());
  useLayoutEffect(() => {
    if (touched.current) return watchViewerTouches(touched.current, hand, () => page.pop());
  }, [hand, page]);
  const reduce = useMotionReduce();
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
        <ChatViewerPicture picture={picture} preview={preview} hand={hand} moved={moved} />
      </div>
      <ChatViewerButtons media={isSent ? picture.media : undefined} onClose={() => page.pop()} />
    </div>
  );
}
