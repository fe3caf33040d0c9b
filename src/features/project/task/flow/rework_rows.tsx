import type { ProjectTaskRework } from '../../../../protocol/project_rework';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import * as TaskStatusLook from '../task_status_look';
import { FoldedRows } from './folded_rows';
import { roundLabel } from './rework_text';

/** The tasks that did others over, as rows of a card; `testId` is what their ids begin with. */
export function ProjectReworkRows({
  reworks,
  unit,
  testId,
  firstDivider = false,
  onOpen,
}: {
  reworks: readonly ProjectTaskRework[];
  /** What they are counted in. */
  unit: string;
  testId: string;
  /** Other rows stand above them. */
  firstDivider?: boolean;
  onOpen: (taskId: string) => void;
}) {
  return (
    <FoldedRows
      items={reworks}
      most={3}
      moreLabel={(count) => `另外 ${count} ${unit}`}
      testId={`${testId}-more`}
    >
      {(rework, index) => (
        <KelvoGroupRow
          key={rework.taskId}
          data-testid={`${testId}-${rework.taskId}`}
          topDivider={firstDivider || index > 0}
          title={roundLabel(rework)}
          value={TaskStatusLook.text(rework.status)}
          chevron
          onClick={() => onOpen(rework.taskId)}
        />
      )}
    </FoldedRows>
  );
}
