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
  const [lines, setLines] = useState(1);
  const [full, setFull] = useState(false);
  const shown = open ? Math.min(lines, full ? lines : openLines) : 1;
  const measure = (element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(() => {
      const line = Number.parseFloat(getComputedStyle(element).lineHeight);
      setLines(Math.max(1, Math.round(element.offsetHeight / line)));
    });
    observer.observe(element);
    return () => observer.disconnect();
  };
  return (
    <div className={styles.question} data-testid="needs-me-question">
      <div
        className={styles.window}
        data-still={still || undefined}
        style={{ '--lines': shown } as CSSProperties}
      >
        <p ref={measure}>{text}</p>
      </div>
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
    </div>
  );
}
