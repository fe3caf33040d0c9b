import type { ProjectTaskView } from '../../../../protocol/project_task';
import * as ProjectSwarmRule from '../../../../widgets/cards/project_swarm_rule';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import * as ProjectHoldText from '../../rules/project_hold_text';

/** The names are those of whoever is to release the task, and of whoever did. */
interface HoldNames {
  readonly releaser: string | undefined;
  readonly releasedBy: string;
}

/** Whether the task is held once it is done: a switch until its work begins, then what became of it. */
export function TaskHoldRow({
  task,
  names,
  busy,
  onHold,
}: {
  task: ProjectTaskView;
  names: HoldNames;
  busy: boolean;
  onHold: (holdAfterDone: boolean) => void;
}) {
  const { holdAfterDone } = task.hold;
  const mode = holdModeOf(task);
  if (mode === 'none') return null;
  if (mode === 'edit') {
    return (
      <KelvoGroupRow
        topDivider
        title="做完先停"
        switchValue={holdAfterDone}
        switchBusy={busy}
        data-testid="task-hold-row"
        onClick={() => !busy && onHold(!holdAfterDone)}
      />
    );
  }
  return (
    <KelvoGroupRow
      topDivider
      title="做完先停"
      value={holdAfterDone ? '开' : '关'}
      detail={holdNoteOf(task, names)}
      detailLines={2}
      valueWidthFactor={0.7}
      data-testid="task-hold-row"
    />
  );
}

function holdModeOf({ status, hold }: ProjectTaskView): 'edit' | 'read' | 'none' {
  if (ProjectSwarmRule.parallelEditable(status)) return hold.editFieldsSent ? 'edit' : 'none';
  return hold.holdAfterDone || hold.holdRelease ? 'read' : 'none';
}

function holdNoteOf({ hold }: ProjectTaskView, names: HoldNames): string | undefined {
  if (hold.holdRelease) return ProjectHoldText.releasedNote(hold.holdRelease, names.releasedBy);
  return hold.holdAfterDone ? ProjectHoldText.consequence(names.releaser) : undefined;
}
