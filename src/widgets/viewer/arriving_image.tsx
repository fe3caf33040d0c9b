import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { fadeIn } from '../../motion/keyframes';
import { useMuted } from '../../motion/motion_scope';
import styles from './arriving_image.module.css';

/** Fills its place with a picture. One that is at hand shows at once, any other fades in when it is whole. */
export function ArrivingImage({
  src,
  waiting,
  decoding = 'async',
  onLoad,
  onError,
}: {
  /** Of another one, the last picture stays until the new one is there. */
  src: string | undefined;
  /** Shows when the picture takes long. */
  waiting: ReactNode;
  /** `sync` for one that must not be missing for a moment. */
  decoding?: 'sync' | 'async';
  onLoad?: (image: HTMLImageElement) => void;
  onError: () => void;
}) {
  const image = useRef<HTMLImageElement>(null);
  const muted = useMuted();
  const [isHere, setIsHere] = useState(false);
  useLayoutEffect(() => {
    const { current } = image;
    if (current && !current.naturalWidth) current.style.opacity = '0';
  }, []);
  const arrive = () => {
    const { current } = image;
    if (!current) return;
    onLoad?.(current);
    if (isHere) return;
    setIsHere(true);
    const fades = current.style.opacity !== '' && !muted.value;
    current.style.opacity = '';
    if (fades) current.animate(...fadeIn());
  };
  return (
    <>
      {!isHere && <span className={styles.waiting}>{waiting}</span>}
      <img
        ref={image}
        className={styles.image}
        src={src}
        alt=""
        decoding={decoding}
        draggable={false}
        onLoad={arrive}
        onError={onError}
      />
    </>
  );
}
