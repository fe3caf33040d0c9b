import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { PreserveSwitcher } from '../../motion/content_swap';
import { useElementMotion } from '../../motion/element_motion';
import * as MotionTokens from '../../motion/motion_tokens';
import styles from './card_stack.module.css';

/** Shows one page of a card at a time; a deeper one comes in from the right, and leaves there again. */
export function CardStack({ depth, children }: { depth: number; children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  const [last, setLast] = useState({ depth, goesBack: false });
  if (last.depth !== depth) setLast({ depth, goesBack: depth < last.depth });
  useHeightMotion(box);
  return (
    <div ref={box} className={styles.box}>
      <PreserveSwitcher
        swapKey={depth}
        className={styles.pages}
        look={`${styles.page} ${last.goesBack ? styles.back : styles.forth}`}
      >
        {children}
      </PreserveSwitcher>
    </div>
  );
}

/** With each rendering, the element grows or shrinks to the height that its new content needs. */
function useHeightMotion(element: RefObject<HTMLElement | null>): void {
  const { reduce, muted, play, isPlaying } = useElementMotion(element);
  const height = useRef<number>(undefined);
  const running = useRef<Animation>(undefined);
  useLayoutEffect(() => {
    const from = isPlaying() ? element.current?.offsetHeight : height.current;
    running.current?.cancel();
    const to = element.current?.offsetHeight;
    height.current = to;
    if (from === undefined || from === to || reduce || muted.value) return;
    running.current = play([{ height: `${from}px` }, { height: `${to}px` }], {
      duration: 250,
      easing: MotionTokens.glide.css,
    });
  });
}
