import { useEffect, useRef, useState } from 'react';
import * as ImageSizeRule from '../../../data/messages/image_size_rule';
import { useTransitionEnd } from '../../../motion/element_motion';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as ChatFileKind from '../media/chat_file_kind';
import type { StagedImage } from './draft_extras';
import styles from './staged_bar.module.css';

const side = 64;
/** Larger pictures are sent as files. */
const largestImage = 52_428_800;
const largestPreview = 20_971_520;

/** The pictures that go with the next message. One that is removed fades out while the others close up. */
export function StagedBar({
  images,
  onRemove,
}: {
  images: readonly StagedImage[];
  onRemove: (id: string) => void;
}) {
  const [shown, setShown] = useState(images);
  const added = images.filter((one) => !shown.includes(one));
  if (added.length > 0) setShown([...shown, ...added]);
  return (
    <div className={styles.bar}>
      {shown.map((staged, index) => (
        <StagedTile
          key={staged.id}
          staged={staged}
          index={index}
          leaving={!images.includes(staged)}
          onRemove={() => onRemove(staged.id)}
          onGone={() => setShown((last) => last.filter((one) => one !== staged))}
        />
      ))}
    </div>
  );
}

function StagedTile({
  staged: { image },
  index,
  leaving,
  onRemove,
  onGone,
}: {
  staged: StagedImage;
  index: number;
  leaving: boolean;
  onRemove: () => void;
  onGone: () => void;
}) {
  const element = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const [delay] = useState(50 + 30 * Math.min(index, 7));
  useTransitionEnd(element, leaving, onGone);
  return (
    <div
      ref={element}
      className={styles.place}
      inert={leaving}
      data-leaving={leaving || undefined}
      data-reduce={reduce || undefined}
    >
      <div className={styles.tile} style={{ animationDelay: `${delay}ms` }}>
        <Preview {...image} />
        <Pressable kind="text" className={styles.remove} aria-label="移除" onClick={onRemove}>
          <span>
            <KelvoLineIcon kind="x" size={10} strokeWidth={3} />
          </span>
        </Pressable>
      </div>
    </div>
  );
}

function Preview({ file, name, mime, w, h }: StagedImage['image']) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const decodes = file.size <= largestPreview && !ImageSizeRule.overPixelLine({ w, h, mime, name });
  useEffect(() => {
    if (!decodes) return;
    let waiting = true;
    const { width } = ImageSizeRule.cover(
      { width: side, height: side },
      { pixelRatio: devicePixelRatio, w, h },
    );
    createImageBitmap(file, { resizeWidth: width, resizeQuality: 'high' }).then(
      (bitmap) => {
        if (waiting && canvas.current) show(bitmap, canvas.current);
        else bitmap.close();
      },
      () => console.debug(`[staged] no preview of ${name}`),
    );
    return () => {
      waiting = false;
    };
  }, [file, name, w, h, decodes]);
  if (decodes) return <canvas ref={canvas} className={styles.preview} />;
  if (file.size > largestImage) {
    return (
      <span
        className={`${styles.preview} ${styles.file}`}
        style={{ background: ChatFileKind.tileColorOf(mime, name) }}
      >
        {ChatFileKind.tileLabelOf(mime, name)}
      </span>
    );
  }
  return (
    <span className={styles.preview}>
      <ChatIcon kind="image" size={22} />
    </span>
  );
}

function show(bitmap: ImageBitmap, canvas: HTMLCanvasElement): void {
  canvas.width = bitmap.width;
  canvas.height = bitmap.height;
  // A `bitmaprenderer` would leave photos taken upright on their side.
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0);
  bitmap.close();
}
