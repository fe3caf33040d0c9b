import { type CSSProperties, useState } from 'react';
import { TextSwap } from '../../../motion/content_swap';
import { FoldReveal } from '../../../motion/fold';
import { useMotionReduce } from '../../../motion/motion_scope';
import { Pressable } from '../../../motion/pressable';
import styles from './project_question.module.css';

const openLines = 3;

/** A question: its first line, more of it when it is open, and all of it when the member asks for that. */
export function ProjectQuestion({ text, open }: { text: string; open: boolean }) {
  const still = useMotionReduce();
  /** Without them the window has the height of its text, so that nothing moves when they are known. */
  const [lines, setLines] = useState<number>();
  const [full, setFull] = useState(false);
  const measure = (element: HTMLElement | null) => {
    if (!element) return;
    const count = () => {
      const line = Number.parseFloat(getComputedStyle(element).lineHeight);
      setLines(Math.max(1, Math.round(element.scrollHeight / line)));
    };
    count();
    const observer = new ResizeObserver(count);
    observer.observe(element);
    return () => observer.disconnect();
  };
  const most = open ? (full ? Number.POSITIVE_INFINITY : openLines) : 1;
  const isCut = lines !== undefined && lines > most;
  return (
    <div className={styles.question} data-testid="needs-me-question">
      <div
        className={styles.window}
        data-still={still || undefined}
        style={{ '--lines': lines && Math.min(lines, most) } as CSSProperties}
      >
        {/* Another text may be longer in a box of the same size. */}
        <p key={text} ref={measure} style={{ WebkitLineClamp: isCut ? most : undefined }}>
          {text}
        </p>
      </div>
      {lines !== undefined && (
        <FoldReveal open={open && lines > openLines}>
          <Pressable
            kind="text"
            className={styles.toggle}
            data-testid="needs-me-qtoggle"
            onClick={() => setFull(!full)}
          >
            <TextSwap text={full ? '收起' : '展开全文'} />
          </Pressable>
        </FoldReveal>
      )}
    </div>
  );
}
