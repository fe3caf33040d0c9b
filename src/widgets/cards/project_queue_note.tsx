import { useState } from 'react';
import { TextSwap } from '../../motion/content_swap';
import { ExitHold } from '../../motion/exit_out';
import { useMotionReduce } from '../../motion/motion_scope';
import { KelvoLineIcon, type KelvoLineIconKind } from '../icons/line_icon';
import styles from './project_queue_note.module.css';

/**
 * A line under a task that comes and goes, such as the reason why it waits. Without a text it takes no room, once
 * the last one has left. Its class may set `color` and `margin-top`.
 */
export function ProjectQueueNote({
  text,
  icon,
  className = '',
  testId,
  onGone,
}: {
  text: string | undefined;
  /** Stands before the text. */
  icon?: KelvoLineIconKind;
  className?: string;
  testId?: string;
  /** The last text has left, and with it the room that it took. */
  onGone?: () => void;
}) {
  const reduce = useMotionReduce();
  // A note that is there from the start does not arrive.
  const [wasEmpty, setWasEmpty] = useState(false);
  if (text === undefined && !wasEmpty) setWasEmpty(true);
  return (
    <ExitHold
      value={text === undefined ? undefined : { text, icon }}
      onGone={onGone}
      className={className}
    >
      {(shown) => (
        <div
          className={styles.note}
          data-arrives={wasEmpty || undefined}
          data-reduce={reduce || undefined}
          data-testid={testId}
        >
          {shown.icon && <KelvoLineIcon kind={shown.icon} size={12} />}
          <TextSwap text={shown.text} className={styles.text} />
        </div>
      )}
    </ExitHold>
  );
}
