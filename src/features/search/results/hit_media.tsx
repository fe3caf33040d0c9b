/*
 * Shows the media of a found message in small: a picture as a thumbnail, a file as its tile with
 * name and size. The thumbnail checks bytes and pixels first and mounts the loading part only when
 * both are within their limits.
 */
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { AttachmentCache } from '../../../data/media/attachment_cache';
import { useImageSrc } from '../../../data/media/use_attachment';
import { useImageFailure } from '../../../data/media/use_image_failure';
import { overPixelLine } from '../../../data/messages/image_size_rule';
import type { MessageMedia } from '../../../protocol/message';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { MarkedText } from '../../../widgets/rows/marked_text';
import { fileSize } from '../../chat/model/chat_format_util';
import { FileTile } from './file_tile';
import styles from './hit_media.module.css';

/**
 * Exactly 20 MiB still passes, since the comparison asks for more than this.
 */
const byteLimit = 20 * 1024 * 1024;

/** A picture that was found, in small; only its frame when it is too large to be decoded for that. */
export function ImageThumb({ media }: { media: MessageMedia }) {
  const cache = useProvider(DataProviders.attachmentCache);
  // An unknown size counts as 0 and does not hold the picture back; the pixel rule is still asked.
  const tooLarge = (cache.imageBytesOf(media.url, media.size) ?? 0) > byteLimit;
  return (
    <span className={styles.thumb}>
      <ChatIcon kind="image" size={22} />
      {!tooLarge && !overPixelLine(media) && <Picture cache={cache} media={media} />}
    </span>
  );
}

/**
 * A component of its own, so that its hooks do not run, and no source is requested, for a picture
 * that is too large.
 */
function Picture({ cache, media: { url, name } }: { cache: AttachmentCache; media: MessageMedia }) {
  const src = useImageSrc(cache, url, name);
  const { hasFailed, noteFailure } = useImageFailure(cache, url, src);
  // Until there is a source, and after a failure, the icon in the frame is what remains to be
  // seen.
  if (!src || hasFailed) return null;
  return <img src={src} alt="" decoding="async" draggable={false} onError={noteFailure} />;
}

export function FileMini({ media, keyword }: { media: MessageMedia; keyword: string }) {
  // The defaults stand in for undefined only. A size of 0, given or by default, leaves out the
  // line below the name.
  const { name = '文件', size = 0 } = media;
  return (
    <span className={styles.file}>
      <FileTile name={name} />
      <span className={styles.words}>
        <span className={styles.name}>
          <MarkedText query={keyword}>{name}</MarkedText>
        </span>
        {size > 0 && <span className={styles.size}>{fileSize(size)}</span>}
      </span>
    </span>
  );
}
