/*
 * Keeps a cursor mounted past the end of streaming until its leaving transition has ended, then
 * renders nothing.
 */
import { useRef, useState } from 'react';
import { useTransitionEnd } from '../../../motion/element_motion';
import { useMotionMute, useMotionReduce } from '../../../motion/motion_scope';
import styles from './stream_cursor.module.css';

/** Blinks where an answer is being written, and fades away when it is done. */
export function StreamCursor({ streaming }: { streaming: boolean }) {
  const element = useRef<HTMLSpanElement>(null);
  const reduce = useMotionReduce();
  const mute = useMotionMute();
  // An answer that is already complete starts out gone, so nothing fades.
  const [gone, setGone] = useState(!streaming);
  // Set while rendering, so React renders again before it commits, and a resumed stream shows its
  // cursor at once.
  if (streaming && gone) setGone(false);
  useTransitionEnd(element, !streaming, () => setGone(true));
  if (gone) return null;
  return (
    <span
      ref={element}
      className={styles.cursor}
      data-leaving={!streaming || undefined}
      data-reduce={reduce || undefined}
      data-still={reduce || mute || undefined}
      data-testid="chat-stream-cursor"
    >
      <span
        className={styles.light}
        role="img"
        aria-label={streaming ? '正在生成回复' : undefined}
      />
    </span>
  );
}
