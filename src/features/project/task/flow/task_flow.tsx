/*
 * Chooses how a task's work is shown, from the task and whether its agent is one of the member's
 * own. `modeOf` decides: nothing, the live flow, a line saying that work has not begun, or a
 * digest of events.
 */
import { useProvider } from '../../../../core/use_provider';
import { useRead, useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import type { TaskPartProps } from '../task_part';
import { FlowCard, FlowSection, FlowStateRow } from './flow_section';
import { TaskFlowDigest } from './task_flow_digest';
import { modeOf } from './task_flow_mode';
import { TaskLiveFlowSection } from './task_live_flow_section';

/** How the agent carries the task out. */
export function ProjectTaskFlow({ controller }: TaskPartProps) {
  const task = useValue(controller.snapshot)?.task;
  const myAgents = useProvider(DataProviders.myAgents);
  const agentId = task?.assigneeId ?? '';
  // Read again when `myAgents.changes` tells of a change, so the view can switch between live and
  // digest.
  const isMine = useRead(myAgents.changes, () => myAgents.has(agentId));
  const mode = modeOf(task, isMine);
  if (!task || mode === 'none') return null;
  if (mode === 'live') {
    // The key gives another agent a fresh section, with no state kept from the former one.
    return <TaskLiveFlowSection key={agentId} controller={controller} agentId={agentId} />;
  }
  return (
    <FlowSection title="执行流" testId="task-flow">
      {mode === 'zero' ? (
        <FlowCard>
          <FlowStateRow text="开工后，执行过程实时显示在这里。" />
        </FlowCard>
      ) : (
        <TaskFlowDigest controller={controller} task={task} isOver={mode === 'end'} />
      )}
    </FlowSection>
  );
}
