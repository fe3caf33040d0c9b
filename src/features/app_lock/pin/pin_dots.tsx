/*
 * Shows how far a PIN entry has got as four dots and sets them in motion. The entry's state holds
 * running counts, and each animation hangs on one of them: the count of rejections shakes the
 * whole row, the number of the latest press pops the one dot it filled. Counts serve better than
 * flags here, because the same event twice in a row is still a change. Deleting a digit leaves
 * both counts alone, so a dot empties without moving.
 */
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useValue } from '../../../core/use_value';
import { useElementMotion } from '../../../motion/element_motion';
import type { ElementAnimation } from '../../../motion/keyframes';
import * as MotionTokens from '../../../motion/motion_tokens';
import { useChanges } from '../../../motion/use_changes';
import type { AppLockText } from '../app_lock_text';
import type { PinEntry } from './pin_entry';
import styles from './pin_panel.module.css';

/**
 * Without offsets the six keyframes are spread evenly, one at every fifth of the duration. The
 * first and the last are 0, so the row ends where it began.
 */
const shake: ElementAnimation = [
  [0, -6, 6, -4, 2, 0].map((x) => ({ translate: `${x}px` })),
  { duration: MotionTokens.page, easing: MotionTokens.quint.css },
];

/**
 * The easing of a keyframe governs the way to the next one: quint from 0.8 up to 1.06 in the first
 * 40% of the time, then the spring down to 1.
 */
const pop: ElementAnimation = [
  [
    { scale: 0.8, easing: MotionTokens.quint.css },
    { scale: 1.06, easing: MotionTokens.spring.css, offset: 0.4 },
    { scale: 1 },
  ],
  { duration: MotionTokens.base },
];

/** How many digits are entered; shakes when they were wrong. */
export function PinDots({ entry, text }: { entry: PinEntry; text: AppLockText }) {
  const { entered, phase, presses, lastIndex, rejections } = useValue(entry.state);
  const row = useMovedBy(rejections, shake);
  return (
    <div
      ref={row}
      className={styles.dots}
      data-testid="pin-dots"
      data-rejected={phase === 'rejected' || undefined}
      role="img"
      aria-label={text.dots(entered.length)}
    >
      {[0, 1, 2, 3].map((index) => (
        <Dot
          key={index}
          index={index}
          filled={index < entered.length}
          press={index === lastIndex ? presses : 0}
        />
      ))}
    </div>
  );
}

function Dot({
  index,
  filled,
  press,
}: {
  index: number;
  filled: boolean;
  /** The number of the press that filled it, when that was the last. */
  press: number;
}) {
  // After "12", dot 1 holds press 2 and the others 0. When a third digit comes, dot 1 falls back
  // to 0, which is a change too; the check for a count above 0 keeps it still.
  const dot = useMovedBy(press, pop);
  return (
    <span
      ref={dot}
      className={styles.dot}
      data-testid={`pin-dot-${index}`}
      data-filled={filled || undefined}
    />
  );
}

/** Plays the animation whenever the count grows. */
function useMovedBy(count: number, animation: ElementAnimation) {
  const element = useRef<HTMLDivElement>(null);
  const { reduce, muted, play } = useElementMotion(element);
  const changes = useChanges(count);
  // As an effect event it reads the count and the motion settings of the latest render, without
  // these having to be dependencies that would start the effect again.
  const move = useEffectEvent(() => {
    if (count > 0 && !reduce && !muted.value) play(...animation);
  });
  // A layout effect runs before the browser paints, so a newly filled dot is not seen at full size
  // before its pop begins.
  useLayoutEffect(() => {
    if (changes > 0) move();
  }, [changes]);
  return element;
}
