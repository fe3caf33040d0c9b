import { useLayoutEffect, useRef, useState } from 'react';
import { Pressable } from '../../../../motion/pressable';
import styles from './clamp_text.module.css';

/** Lines that show of a long text. */
const shortLines = 3;

/** What somebody wrote: with `clamp`, only the beginning of a long text until the member asks for the rest. */
export function ProjectTaskClampText({ text, clamp }: { text: string; clamp: boolean }) {
  return clamp ? <Clamped text={text} /> : <p className={styles.text}>{text}</p>;
}

function Clamped({ text }: { text: string }) {
  const element = useRef<HTMLParagraphElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  const isLong = useIsLong(element, text);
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

function useIsLong(element: { readonly current: HTMLElement | null }, text: string): boolean {
  const [isLong, setIsLong] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text may be longer in a box of the same size
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    const measure = () => {
      const lineHeight = Number.parseFloat(getComputedStyle(current).lineHeight);
      setIsLong(current.scrollHeight > (shortLines + 0.5) * lineHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [element, text]);
  return isLong;
}
