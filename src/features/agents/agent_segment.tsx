/*
 * Draws two buttons side by side and marks the pressed one. The choice itself lives with the
 * caller: a press reports the other value through `onPick`, and the look changes once that comes
 * back as `chosen`.
 */
import { useMotionReduce } from '../../motion/motion_scope';
import styles from './agent_segment.module.css';

interface Segment<T> {
  readonly value: T;
  readonly label: string;
  readonly testId?: string;
}

/** Switches between the two sides of a page; it stands in the page's bar. */
export function AgentSegment<T extends string>({
  segments,
  chosen,
  onPick,
}: {
  segments: readonly [Segment<T>, Segment<T>];
  chosen: T;
  onPick: (value: T) => void;
}) {
  const reduce = useMotionReduce();
  // A `chosen` that matches neither segment leaves the track on the first side.
  const isSecond = chosen === segments[1].value;
  return (
    <div
      className={styles.track}
      data-second={isSecond || undefined}
      data-still={reduce || undefined}
    >
      {segments.map(({ value, label, testId }) => (
        <button
          key={value}
          type="button"
          className={styles.segment}
          aria-pressed={value === chosen}
          data-testid={testId}
          onClick={() => {
            // Pressing the side already chosen is ignored, so each `onPick` means a change.
            if (value !== chosen) onPick(value);
          }}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
