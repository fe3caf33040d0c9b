import { TextSwap } from '../../motion/content_swap';
import { MotionBadge } from '../../motion/motion_badge';
import { KelvoTag } from '../controls/tag';
import styles from './project_swarm_marks.module.css';
import * as ProjectSwarmRule from './project_swarm_rule';
import { ProjectUpDownGlyph } from './project_up_down_glyph';

/*
 * Marks of work that runs side by side, read as `<ProjectSwarmMarks.Concurrent>`. They come and go with what they
 * count, and keep their distance from what stands before them.
 */

/** How many things a task does at once; the count comes from `ProjectSwarmRule`. */
export function Concurrent({ count }: { count: number }) {
  return (
    <MotionBadge count={count} className={styles.mark}>
      {(shown) => (
        <div data-testid="concurrent-badge">
          <KelvoTag label={ProjectSwarmRule.concurrent(shown)} />
        </div>
      )}
    </MotionBadge>
  );
}

/** A mission whose tasks run as a swarm. Its class may set `--gap`, the distance. */
export function Swarm({ on, className = '' }: { on: boolean; className?: string }) {
  return (
    <MotionBadge count={on ? 1 : 0} steady className={`${styles.mark} ${className}`}>
      {() => (
        <div data-testid="swarm-badge">
          <KelvoTag label="蜂群" />
        </div>
      )}
    </MotionBadge>
  );
}

/** How many tasks an agent works on, for the corner of its picture. */
export function InFlight({ count }: { count: number }) {
  return (
    <MotionBadge count={count}>
      {(shown) => <div className={styles.bubble}>{ProjectSwarmRule.inFlight(shown)}</div>}
    </MotionBadge>
  );
}

/** The chosen value at the end of a row that opens a menu. */
export function PickValue({ text }: { text: string }) {
  return (
    <div className={styles.value}>
      <TextSwap text={text} className={styles.text} />
      <ProjectUpDownGlyph />
    </div>
  );
}
