/*
 * Draws one step with an icon, a heading, a time and, if there is one, a detail text that can be
 * folded. Whether the text is expanded comes from the row's data and is changed through onToggle;
 * whether it is long enough to need a button is measured here from the laid-out paragraph.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { Pressable } from '../../../motion/pressable';
import { ChatIcon, type ChatIconKind } from '../../../widgets/icons/chat_icon';
import type { ObserveStepVm } from '../model/observe_rows';
import styles from './step_row.module.css';

/** Lines that show of a long text. */
const shortLines = 4;

/** What the agent said, thought or was told. */
export function StepRow({ step, onToggle }: { step: ObserveStepVm; onToggle: () => void }) {
  const { typeText, tone, whoText, detailText, timeText, expanded } = step;
  return (
    <div className={styles.row} data-tone={tone}>
      <span className={styles.icon}>
        <ChatIcon kind={iconOf(step)} size={16} />
      </span>
      <span className={styles.head}>
        <b>{whoText ? `${typeText} · ${whoText}` : typeText}</b>
        <time>{timeText}</time>
      </span>
      {detailText && <Detail text={detailText} expanded={expanded} onToggle={onToggle} />}
    </div>
  );
}

/**
 * The tone decides first, then the shown label, which is compared word for word: a new wording of
 * 思考 or 自动重试 changes the icon too.
 */
function iconOf({ tone, typeText }: ObserveStepVm): ChatIconKind {
  if (tone === 'normal') return typeText === '思考' ? 'bolt' : 'pulse';
  if (tone === 'warn') return typeText === '自动重试' ? 'retry' : 'alertCircle';
  return 'chatBubble';
}

function Detail({
  text,
  expanded,
  onToggle,
}: {
  text: string;
  expanded: boolean;
  onToggle: () => void;
}) {
  const element = useRef<HTMLParagraphElement>(null);
  const [isLong, setIsLong] = useState(false);
  // A layout effect, so the first measurement is in before the browser paints and the fold button
  // doesn't pop in afterwards.
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    const measure = () => {
      const lineHeight = Number.parseFloat(getComputedStyle(current).lineHeight);
      // scrollHeight includes the lines that the clamp hides, so the answer is the same folded or
      // expanded. The half line absorbs rounding: at a line height of 20 the limit is 90, so four
      // lines (80) are short and five (100) are long.
      setIsLong(current.scrollHeight > (shortLines + 0.5) * lineHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, []);
  return (
    <div className={styles.detail}>
      <p ref={element} style={{ WebkitLineClamp: expanded ? undefined : shortLines }}>
        {text}
      </p>
      {isLong && (
        <Pressable kind="text" className={styles.fold} onClick={onToggle} aria-expanded={expanded}>
          {expanded ? '收起' : '展开'}
        </Pressable>
      )}
    </div>
  );
}
