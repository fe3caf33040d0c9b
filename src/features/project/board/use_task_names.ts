/*
 * Gives the rows functions that turn the ids of members, missions and other tasks into names and
 * titles. Each lookup is wrapped in an `Answers` with the notifiers that its answers depend on,
 * owned by the component and read with `useValue`, so a component using the hook renders again
 * when a new function is given out.
 */
import { Answers } from '../../../core/answers';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { everyLane, type ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { ProjectDetailController } from '../detail/project_detail_controller';
import { type ProjectPerson, projectPeople } from '../people/project_people';
import type { ProjectTaskChoice } from './project_task_choice';

/** Who and what the ids in tasks stand for. Each is a new function when something that it told has changed. */
export interface TaskNames {
  readonly personOf: (memberId: string) => ProjectPerson;
  readonly missionTitleOf: (missionId: string) => string | undefined;
  /** Of a task that is still open. */
  readonly openTitleOf: (taskId: string) => string | undefined;
}

export function useTaskNames(
  { lanes }: ProjectDetailController,
  { content }: ProjectTaskChoice,
): TaskNames {
  const people = useProvider(projectPeople);
  const contacts = useProvider(DataProviders.contactsRepository);
  const members = useProvider(DataProviders.channelMemberDirectory);
  // A person can change with the tasks, the contacts or the channel's members, so all three are
  // listed; a source left out would leave old names on screen.
  const persons = useOwned(
    () => new Answers((id) => people.person(id), [content, contacts.changes, members.changes]),
  );
  const missions = useOwned(() => new Answers((id) => lanes.missionNameOf(id), [content]));
  const titles = useOwned(
    () =>
      new Answers(
        openTitles(() => content.value),
        [content],
      ),
  );
  return {
    personOf: useValue(persons),
    missionTitleOf: useValue(missions),
    openTitleOf: useValue(titles),
  };
}

/** Titles by id, gathered once for each state. */
function openTitles(read: () => ProjectLaneState | undefined) {
  // Kept between calls, so that many lookups in one state go through the rows once.
  let gathered: { state?: ProjectLaneState; titles: ReadonlyMap<string, string> } | undefined;
  return (taskId: string): string | undefined => {
    const state = read();
    // States are compared by identity: one changed in place would keep its old titles. The second
    // check matters on the first call without a state, when both sides of the comparison are
    // undefined.
    if (gathered?.state !== state || !gathered) {
      const rows = state ? everyLane(state).flatMap((lane) => lane.rows) : [];
      // The id of a done or cancelled task therefore gives undefined, as does an unknown one.
      const open = rows.filter(({ status }) => status !== 'done' && status !== 'cancelled');
      gathered = { state, titles: new Map(open.map((task) => [task.taskId, task.title])) };
    }
    return gathered.titles.get(taskId);
  };
}
