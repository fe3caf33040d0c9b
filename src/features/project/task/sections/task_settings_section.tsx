/*
 * Draws the group of settings for how a task is carried out: its own row for parallel work, then
 * the rows of the caller. The current choice comes in as a prop and is turned into a label; a
 * press only asks the caller to open a menu, so a new choice shows once the props change.
 */
import { type ReactNode, useRef } from 'react';
import * as ProjectSwarmMarks from '../../../../widgets/cards/project_swarm_marks';
import * as ProjectSwarmRule from '../../../../widgets/cards/project_swarm_rule';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import { BusySlot } from './task_act_row';
import styles from './task_settings_section.module.css';

export interface TaskParallel {
  readonly status: string;
  readonly inMission: boolean;
  /** Undefined follows the default. */
  readonly parallel: boolean | undefined;
}

/** How the task is carried out. */
export function TaskSettingsSection({
  parallel: { status, inMission, parallel },
  busy,
  onParallel,
  children,
}: {
  parallel: TaskParallel;
  busy: boolean;
  /** Opens the menu beside the value. */
  onParallel: (value: Element) => void;
  /** The rows after the first. */
  children: ReactNode;
}) {
  const valueElement = useRef<HTMLDivElement>(null);
  const label = parallelLabel(parallel, inMission);
  // Decides two things that must agree: whether the row reacts to a press, and whether the value
  // looks like something to pick.
  const canEdit = ProjectSwarmRule.parallelEditable(status);
  // The whole row is pressed, but the menu belongs to the value, hence the ref instead of the
  // event's target. It is null while nothing is mounted.
  const edit = () => valueElement.current && onParallel(valueElement.current);
  return (
    <KelvoGroupSection>
      <KelvoPressableRow
        aria-label={`并行：${label}`}
        data-testid="task-parallel-row"
        disabled={busy}
        onClick={canEdit ? edit : undefined}
      >
        <div className={styles.row}>
          <span className={styles.title}>并行</span>
          <BusySlot busy={busy} size={14} />
          <div ref={valueElement} className={styles.value}>
            {canEdit ? <ProjectSwarmMarks.PickValue text={label} /> : label}
          </div>
        </div>
      </KelvoPressableRow>
      {children}
    </KelvoGroupSection>
  );
}

/**
 * Undefined and false must stay apart: false is a choice made for this task and reads 独占, while
 * undefined reads 跟随 Mission within a mission and 默认（独占） outside one.
 */
function parallelLabel(parallel: boolean | undefined, inMission: boolean): string {
  if (parallel !== undefined) return parallel ? '可并行' : '独占';
  return inMission ? '跟随 Mission' : '默认（独占）';
}
