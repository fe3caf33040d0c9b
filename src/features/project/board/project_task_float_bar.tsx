/*
 * Draws the floating toolbar for the state it is given. It stays in the document for the states
 * between "gone" and "shown", so the styles can move it by `data-state`.
 */
import type { ReactNode } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import { useMotionReduce } from '../../../motion/motion_scope';
import { useReduceTransparency } from '../../../widgets/glass/kelvo_glass';
import styles from './project_task_float_bar.module.css';
import type { ToolbarFloatState } from './toolbar_float';

/** The toolbar's copy, which slides out from under the tabs' bar. */
export function ProjectTaskFloatBar({
  state,
  children,
}: {
  state: ValueListenable<ToolbarFloatState>;
  children: ReactNode;
}) {
  const now = useValue(state);
  const reduce = useMotionReduce();
  const solid = useReduceTransparency();
  // Stands below the hooks, which React needs to run in the same order on each render.
  if (now === 'gone') return null;
  // Until it is fully shown, `inert` keeps focus and clicks off the copy.
  return (
    <div className={styles.place} inert={now !== 'shown'}>
      <div
        className={styles.bar}
        data-state={now}
        data-reduce={reduce || undefined}
        data-solid={solid || undefined}
      >
        {children}
      </div>
    </div>
  );
}
