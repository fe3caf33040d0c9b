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
        // Any other address gives way to the file's in a moment.
        if (src.startsWith('blob:')) keepInMemory(src);
      }}
      onError={() => {
        console.debug(`[avatar-image] 头像图加载失败：${avatar}`);
        void cache.lookAgain(avatar);
      }}
    />
  );
}

const maxKept = 400;
const kept = new Map<string, HTMLImageElement>();

/** The browser forgets a picture with its last element, and reading it anew holds up a list that is scrolled. */
function keepInMemory(src: string): void {
  const image = kept.get(src) ?? Object.assign(new Image(), { src });
  kept.delete(src);
  kept.set(src, image);
  const [oldest] = kept.keys();
  if (kept.size > maxKept && oldest !== undefined) kept.delete(oldest);
}
