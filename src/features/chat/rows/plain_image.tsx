/*
 * Shows a message's picture from the local file if the repository has one, and otherwise from the
 * server through the attachment cache. Both ways end in the same `Picture`, which takes its
 * proportions from the media and can be drawn before there is a source.
 */
import { type CSSProperties, useEffect, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { useImageSrc } from '../../../data/media/use_attachment';
import type { MessageMedia } from '../../../protocol/message';
import type { ChatMessageViewProps } from './message_views';
import styles from './plain_image.module.css';

/** A picture in a conversation, in a frame that has its size before the picture comes. */
export function PlainImage({ vm }: ChatMessageViewProps) {
  const { id, media } = vm.message;
  // The lookup below runs once per mount, so the picture does not change its source midway if the
  // repository's answer changes later.
  const messages = useProvider(DataProviders.messageRepository);
  // Of a message that is still on its way.
  const [file] = useState(() => messages.localFileOf(id));
  if (!media) return null;
  return file ? <LocalPicture file={file} media={media} /> : <ServerPicture media={media} />;
}

function LocalPicture({ file, media }: { file: Blob; media: MessageMedia }) {
  const [src, setSrc] = useState<string>();
  // The object url keeps the blob alive until it is revoked, which happens on a new file or on
  // unmounting.
  useEffect(() => {
    const url = URL.createObjectURL(file);
    setSrc(url);
    return () => URL.revokeObjectURL(url);
  }, [file]);
  return <Picture src={src} media={media} />;
}

function ServerPicture({ media }: { media: MessageMedia }) {
  const cache = useProvider(DataProviders.attachmentCache);
  return <Picture src={useImageSrc(cache, media.url, media.name)} media={media} />;
}

function Picture({ src, media }: { src: string | undefined; media: MessageMedia }) {
  const { name, w, h } = media;
  // Both sides must be known and nonzero: 800 by 600 sets `--w: 800` and `--h: 600`, while a
  // missing height sets neither.
  const size = w && h ? { '--w': w, '--h': h } : undefined;
  return (
    <img
      className={styles.picture}
      style={size as CSSProperties}
      src={src}
      alt={name ?? ''}
      decoding="async"
      draggable={false}
    />
  );
}
