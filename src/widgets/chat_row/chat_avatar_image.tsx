import type { AttachmentCache } from '../../data/media/attachment_cache';
import { useImageSrc } from '../../data/media/use_attachment';
import styles from './chat_avatar.module.css';

/**
 * The picture of an avatar, over its glyph. It shows nothing until it is whole, and nothing when it cannot be
 * loaded.
 */
export function ChatAvatarImage({ cache, avatar }: { cache: AttachmentCache; avatar: string }) {
  const src = useImageSrc(cache, avatar);
  if (!src) return null;
  return (
    <img
      // One that is in memory shows at once.
      ref={(image) => {
        if (image?.complete && image.naturalWidth > 0) image.dataset.loaded = 'at once';
      }}
      className={styles.picture}
      src={src}
      alt=""
      draggable={false}
      onLoad={({ currentTarget: image }) => {
        image.dataset.loaded ??= 'late';
      }}
      onError={() => console.debug(`[avatar-image] 头像图加载失败：${avatar}`)}
    />
  );
}
