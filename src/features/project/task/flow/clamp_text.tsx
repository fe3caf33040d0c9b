import { useRef, useState } from 'react';
import { Pressable } from '../../../../motion/pressable';
import styles from './clamp_text.module.css';
import { useIsLong } from './use_is_long';

/** Lines that show of a long text. */
const shortLines = 3;

/** What somebody wrote: with `clamp`, only the beginning of a long text until the member asks for the rest. */
export function ProjectTaskClampText({ text, clamp }: { text: string; clamp: boolean }) {
  return clamp ? <Clamped text={text} /> : <p className={styles.text}>{text}</p>;
}

function Clamped({ text }: { text: string }) {
  const element = useRef<HTMLParagraphElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  const isLong = useIsLong(element, text, shortLines);
  return (
    <>
      <p ref={element} className={styles.text} data-clamped={!isExpanded || undefined}>
        {text}
      </p>
      {isLong && (
        <Pressable
          kind="text"
          className={styles.toggle}
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {isExpanded ? '收起' : '展开'}
        </Pressable>
      )}
    </>
  );
}
