/*
 * Ties the upper sections of a task to their data. Each place reads the task and the controller,
 * builds the plain values that its section draws, and gives them to `TaskPlace`; undefined means
 * that the section does not apply. The section then draws the `shown` value it gets back, while
 * busy flags and callbacks are passed to it directly. Presses go out through `actions` or
 * `onOpen`.
 */
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { TaskHoldBanner } from './hold/task_hold_banner';
import { TaskReleaseRow } from './hold/task_release_row';
import { TaskActsSection } from './sections/task_end_sections';
import { TaskIdentitySection } from './sections/task_identity_section';
import { TaskStripSection } from './sections/task_strip_section';
import type { TaskPlaceProps } from './task_part';
import { TaskPlace } from './task_place';
import { stripOf } from './task_section_data';
import { useSpinning } from './use_spinning';
import { useTaskPeople } from './use_task_people';

export function IdentityPlace({ controller, task }: TaskPlaceProps) {
  const { personOf } = useTaskPeople(controller);
  const home = useValue(controller.home);
  const channels = useProvider(DataProviders.channelRepository);
  const { sourceChannelId, title, creatorId, createdAt } = task;
  // Home may not be there yet, and the project name is then left empty. For the source, a task
  // without a channel id gives undefined and so no line, while an id whose channel is not found
  // gives an empty name, which the section replaces with a general word.
  const identity = {
    projectId: controller.projectId,
    projectName: home?.project.name ?? '',
    title,
    creator: personOf(creatorId),
    createdAt,
    sourceName: sourceChannelId ? (channels.channelOf(sourceChannelId)?.name ?? '') : undefined,
  };
  return <TaskPlace shows={identity}>{(shown) => <TaskIdentitySection {...shown} />}</TaskPlace>;
}

export function HoldPlace({ controller, task: { status, hold }, onOpen }: TaskPlaceProps) {
  const { knownNameOf } = useTaskPeople(controller);
  const { held } = hold;
  // Both conditions are needed: a hold on a task that is not done shows no banner. Missing
  // downstream tasks become an empty list.
  const shows =
    status === 'done' && held
      ? {
          since: held.since,
          releaserName: knownNameOf(held.releaserId),
          downstream: held.downstream ?? [],
        }
      : undefined;
  return (
    <TaskPlace shows={shows}>
      {(shown) => <TaskHoldBanner hold={shown} onOpen={onOpen} />}
    </TaskPlace>
  );
}

export function ActsPlace({ controller, task, actions }: TaskPlaceProps) {
  const isReopening = useSpinning(controller, 'reopen');
  const { status, assigneeId, assigneeType } = task;
  // Only a task that is over gets this section. A cancelled task of an agent gives { done: false,
  // isAgent: true, hasAssignee: true }, from which the section picks its footer.
  const shows =
    status === 'done' || status === 'cancelled'
      ? {
          done: status === 'done',
          isAgent: assigneeType === 'agent',
          hasAssignee: assigneeId !== undefined,
        }
      : undefined;
  // The release row gets the current task and not the shown value. Once it reports that it is
  // gone, the controller is refreshed.
  return (
    <TaskPlace shows={shows}>
      {(shown) => (
        <TaskActsSection
          acts={shown}
          reopening={isReopening}
          onReopen={() => void actions.reopen()}
        >
          <TaskReleaseRow
            task={task}
            onRelease={actions.releaseHeld}
            onGone={() => void controller.refresh()}
          />
        </TaskActsSection>
      )}
    </TaskPlace>
  );
}

export function StripPlace({ controller, task, actions }: TaskPlaceProps) {
  const people = useTaskPeople(controller);
  // Before the first snapshot there are no events, and an empty list still lets the strip be built
  // from the task.
  const events = useValue(controller.snapshot)?.events ?? [];
  const isReassigning = useSpinning(controller, 'reassign');
  return (
    <TaskPlace shows={stripOf({ task, events, memberId: controller.memberId, people })}>
      {(shown) => (
        <TaskStripSection
          strip={shown}
          reassigning={isReassigning}
          onReassign={(cell) => void actions.reassign(cell)}
        />
      )}
    </TaskPlace>
  );
}
