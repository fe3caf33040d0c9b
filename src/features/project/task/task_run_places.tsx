import { useRead, useValue } from '../../../core/use_value';
import { useWorkClock } from '../clock/use_work_clock';
import * as ProjectLimitRule from '../rules/project_limit_rule';
import { TaskHoldRow } from './hold/task_hold_row';
import { TaskWaitSection } from './sections/task_link_sections';
import { TaskResourceSection } from './sections/task_resource_section';
import { TaskSettingsSection } from './sections/task_settings_section';
import { TaskLimitRow } from './task_limit_row';
import { TaskOverLine } from './task_over_line';
import type { TaskPlaceProps } from './task_part';
import { TaskPlace } from './task_place';
import { releaserNameOf, resourcesOf, waitsOf } from './task_section_data';
import { useSpinning } from './use_spinning';
import { useTaskPeople } from './use_task_people';

/** The coordinator was called over the time limit, or has looked at the task. */
export function OverLinePlace({ controller, task }: TaskPlaceProps) {
  const { personOf } = useTaskPeople(controller);
  const clock = useWorkClock();
  const until = ProjectLimitRule.overLineUntil(task);
  const kind = useRead(until === undefined ? controller.snapshot : clock.reached(until), () =>
    ProjectLimitRule.overLineOf(task, clock.nowMs()),
  );
  const { byId = '' } = task.clock.coordinatorNote ?? {};
  return (
    <TaskPlace shows={kind && { kind, coordinator: personOf(byId) }} arrival="grow">
      {(shown) => <TaskOverLine task={task} {...shown} />}
    </TaskPlace>
  );
}

export function WaitPlace({ controller, task, actions, onOpen }: TaskPlaceProps) {
  const isStopping = useSpinning(controller, 'stopWaiting');
  return (
    <TaskPlace shows={waitsOf(task)}>
      {(shown) => (
        <TaskWaitSection
          waits={shown}
          stopping={isStopping}
          onOpen={onOpen}
          onStop={() => void actions.stopWaiting()}
        />
      )}
    </TaskPlace>
  );
}

export function ResourcePlace({ controller, task, actions, onOpen }: TaskPlaceProps) {
  const isStopping = useSpinning(controller, 'stopWaiting');
  const isReleasing = useSpinning(controller, 'releaseResources');
  return (
    <TaskPlace shows={resourcesOf(task)} steady>
      {(shown) => (
        <TaskResourceSection
          resources={shown}
          busy={shown.held ? isReleasing : isStopping}
          onOpen={onOpen}
          onAct={() => void (shown.held ? actions.releaseResources() : actions.stopWaiting())}
        />
      )}
    </TaskPlace>
  );
}

/** How the task is carried out: beside others, for how long, and whether it is held afterwards. */
export function SettingsPlace({ controller, task, actions }: TaskPlaceProps) {
  const people = useTaskPeople(controller);
  const home = useValue(controller.home);
  const isSettingParallel = useSpinning(controller, 'parallel');
  const isSettingLimit = useSpinning(controller, 'limit');
  const isSettingHold = useSpinning(controller, 'hold');
  const { status, missionId, parallel, hold } = task;
  const facts = { task, events: [], memberId: controller.memberId, people };
  return (
    <TaskPlace shows={{ status, inMission: missionId !== undefined, parallel }} steady>
      {(shown) => (
        <TaskSettingsSection
          parallel={shown}
          busy={isSettingParallel}
          onParallel={(value) => void actions.parallel(value)}
        >
          <TaskLimitRow
            task={task}
            counts={home?.counts}
            busy={isSettingLimit}
            onEdit={(value) => void actions.limit(value)}
          />
          <TaskHoldRow
            task={task}
            names={{
              releaser: releaserNameOf(facts),
              releasedBy: people.nameOf(hold.holdRelease?.byId ?? ''),
            }}
            busy={isSettingHold}
            onHold={(on) => void actions.hold(on)}
          />
        </TaskSettingsSection>
      )}
    </TaskPlace>
  );
}
