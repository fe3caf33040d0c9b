import { useValue } from '../../../../core/use_value';
import type { TaskPartProps } from '../task_part';
import { TaskPlace } from '../task_place';
import { useTaskPeople } from '../use_task_people';
import { activityContext } from './activity_context';
import { ProjectTimeSection } from './project_time_section';
import { taskRows } from './time_rows';

/** Where the time went. */
export function TaskTimeSection({ controller }: TaskPartProps) {
  const { task, events = [] } = useValue(controller.snapshot) ?? {};
  const { knownNameOf } = useTaskPeople(controller);
  const { status, timeLedger: ledger, missionId } = task ?? {};
  const id =
    task?.coordinatorId || task?.inputRoute?.coordinatorId || task?.clock.coordinatorNote?.byId;
  const name = knownNameOf(id) ?? activityContext(events, { task, knownNameOf }).coordinatorKnown;
  const shows =
    ledger && status !== 'todo'
      ? { ledger, rows: taskRows(ledger, name, { inMission: missionId !== undefined }) }
      : undefined;
  return (
    <TaskPlace shows={shows} arrival="fade" steady>
      {(shown) => <ProjectTimeSection {...shown} />}
    </TaskPlace>
  );
}
