import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import { usePageStack } from '../../../../motion/pages/page_context';
import type { ProjectTaskReworkOf } from '../../../../protocol/project_rework';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import { projectOpener } from '../../project_opener';
import type { TaskPartProps } from '../task_part';
import { TaskPlace } from '../task_place';
import { FlowCard, FlowSection } from './flow_section';
import { ProjectReworkRows } from './rework_rows';
import { reworkNote } from './rework_text';

/** The rework that came of the task, or the task that it reworks. */
export function TaskReworkSection({ controller }: TaskPartProps) {
  const task = useValue(controller.snapshot)?.task;
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  const onOpen = (taskId: string) => opener.task(stack, controller.projectId, taskId);
  const { reworkOf, reworks = [], reworksTotal } = task ?? {};
  const shows = reworkOf || reworks.length > 0 ? { reworkOf, reworks, reworksTotal } : undefined;
  return (
    <TaskPlace shows={shows}>
      {({ reworkOf, reworks, reworksTotal = reworks.length }) => (
        <FlowSection
          title="返修"
          note={reworkNote(reworkOf, reworksTotal)}
          noteTestId="rework-tail"
          testId="rework-section"
        >
          <FlowCard>
            {reworkOf ? (
              <Origin of={reworkOf} onOpen={onOpen} />
            ) : (
              <ProjectReworkRows
                reworks={reworks}
                unit="轮"
                testId="rework-round"
                onOpen={onOpen}
              />
            )}
          </FlowCard>
        </FlowSection>
      )}
    </TaskPlace>
  );
}

/** What is done over, and the task that showed the need for it. */
function Origin({
  of: { taskId, title, viaTaskId, viaTitle },
  onOpen,
}: {
  of: ProjectTaskReworkOf;
  onOpen: (taskId: string) => void;
}) {
  return (
    <>
      <KelvoGroupRow
        data-testid="rework-origin"
        title={`原单：${title}`}
        chevron
        onClick={() => onOpen(taskId)}
      />
      {viaTaskId && (
        <KelvoGroupRow
          data-testid="rework-via"
          topDivider
          title={`查出：${viaTitle}`}
          chevron
          onClick={() => onOpen(viaTaskId)}
        />
      )}
    </>
  );
}
