/*
 * Renders one button per view mode and puts the position and width of the chosen one into two CSS
 * variables on the track. The chosen mode comes from the parent: a press goes out through
 * `onSelect`, and the new mode has to come back as a prop before the measured place changes. A
 * `ResizeObserver` does the measuring, so the variables also follow a track whose size changes.
 */
import { useLayoutEffect, useRef } from 'react';
import { useMotionReduce } from '../../../motion/motion_scope';
import { useChanges } from '../../../motion/use_changes';
import type { ProjectTaskViewMode } from './project_task_choice';
import styles from './project_task_segmented.module.css';

/**
 * The order here is the order of the buttons. Each `mode` is also written to `data-mode`, which
 * the effect below uses to find the chosen button.
 */
const modes: readonly { readonly mode: ProjectTaskViewMode; readonly label: string }[] = [
  { mode: 'board', label: '看板' },
  { mode: 'group', label: '负责人' },
  { mode: 'list', label: '列表' },
];

/** Switches between the ways of looking at tasks. */
export function ProjectTaskSegmented({
  mode: chosen,
  onSelect,
}: {
  mode: ProjectTaskViewMode;
  onSelect: (mode: ProjectTaskViewMode) => void;
}) {
  const track = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  // Off while `useChanges` gives 0 and whenever motion is reduced.
  const glides = useChanges(chosen) > 0 && !reduce;
  useLayoutEffect(() => {
    const element = track.current;
    if (!element) return;
    const place = () => {
      const segment = element.querySelector<HTMLElement>(`[data-mode="${chosen}"]`);
      if (!segment) return;
      const { offsetLeft, offsetWidth } = segment;
      element.style.setProperty('--at', `${offsetLeft}px`);
      element.style.setProperty('--width', `${offsetWidth}px`);
    };
    // It tells of the first size too, when the page has been laid out.
    const sizes = new ResizeObserver(place);
    // Nothing calls `place` directly. When `chosen` changes, the effect runs again with a new
    // observer, whose first report moves the variables to the newly chosen segment.
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [chosen]);
  return (
    <div ref={track} className={styles.track} data-glides={glides || undefined}>
      {modes.map(({ mode, label }) => (
        <button
          key={mode}
          type="button"
          className={styles.segment}
          aria-pressed={mode === chosen}
          aria-label={label}
          data-mode={mode}
          data-label={label}
          data-testid={`task-seg-${mode}`}
          onClick={() => {
            // Pressing the mode that is already chosen reports nothing.
            if (mode !== chosen) onSelect(mode);
          }}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
