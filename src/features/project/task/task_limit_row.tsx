import { useRef, useState } from 'react';
import { TextSwap } from '../../../motion/content_swap';
import { FoldReveal } from '../../../motion/fold';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { ProjectUpDownGlyph } from '../../../widgets/cards/project_up_down_glyph';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import * as ProjectLiveText from '../cards/project_live_text';
import { useElapsed } from '../clock/use_elapsed';
import * as ProjectLimitRule from '../rules/project_limit_rule';
import styles from './task_limit_row.module.css';

/** Whether time limits matter to the task: it has a time of its own, or its project works with them. */
export function showsLimit({ clock }: ProjectTaskView, counts?: ProjectTaskCounts): boolean {
  if (clock.limitMinutes !== undefined || clock.workedMs !== undefined) return true;
  return counts?.waitFieldsSent ?? false;
}

/** A row of the task's page: its time limit, and how much of it is used. It folds away where limits don't matter. */
export function TaskLimitRow({
  task,
  counts,
  busy,
  onEdit,
}: {
  task: ProjectTaskView;
  /** Those of the project, once they are known. */
  counts: ProjectTaskCounts | undefined;
  /** Another limit is being saved. */
  busy: boolean;
  /** Opens the menu with other limits beside the value. */
  onEdit: (value: Element) => void;
}) {
  const { limitMinutes } = task.clock;
  const valueElement = useRef<HTMLDivElement>(null);
  const isFixed = ProjectLimitRule.editOf(task.status, limitMinutes) === 'none';
  const value = ProjectLimitRule.value(limitMinutes);
  const edit = () => valueElement.current && onEdit(valueElement.current);
  return (
    <FoldReveal open={showsLimit(task, counts)}>
      <KelvoGroupDivided>
        <KelvoPressableRow
          aria-label={`上限：${value}`}
          data-testid="task-limit-row"
          disabled={busy}
          onClick={isFixed ? undefined : edit}
        >
          <div className={styles.row}>
            <span className={styles.title}>上限</span>
            <div className={styles.end}>
              <div ref={valueElement} className={styles.value}>
                {busy && (
                  <span className={styles.busy}>
                    <KelvoSpinLoader size={14} />
                  </span>
                )}
                <TextSwap text={value} className={styles.text} data-testid="task-limit-value" />
                {!isFixed && <ProjectUpDownGlyph />}
              </div>
              <LimitNote task={task} />
            </div>
          </div>
        </KelvoPressableRow>
      </KelvoGroupDivided>
    </FoldReveal>
  );
}

function LimitNote({ task }: { task: ProjectTaskView }) {
  const { status, clock } = task;
  const isRunning = status === 'in_progress';
  const workedMs =
    useElapsed(isRunning ? ProjectLiveText.workSpan(task) : undefined) ?? clock.workedMs;
  const note = ProjectLimitRule.note({ limitMinutes: clock.limitMinutes, status, workedMs });
  // The last one stays while the line closes.
  const [last, setLast] = useState(note);
  if (note && note.text !== last?.text) setLast(note);
  const { text = '', over = false } = note ?? last ?? {};
  return (
    <FoldReveal open={note !== undefined}>
      <div className={styles.note} data-over={over || undefined} data-testid="task-limit-note">
        <KelvoLineIcon kind="alert" size={14} />
        <TextSwap text={text} className={styles.text} />
      </div>
    </FoldReveal>
  );
}
