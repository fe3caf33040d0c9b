/*
 * Resolves the actor of an event to a Person for its row, looking the id up among the known people
 * first.
 */
import type { ProjectPagedList } from '../../../../data/project_paged_list';
import type { ProjectMemberView } from '../../../../protocol/project';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import type { Person } from '../../../../widgets/chat_row/person_avatar';
import { useKnownPeople } from '../use_known_people';

/** Who did it: as the member knows them, else as the event tells. */
export function useFeedActors(
  members: ProjectPagedList<ProjectMemberView>,
): (event: ProjectTaskEventView) => Person {
  const personOf = useKnownPeople(members);
  // A known person is taken whole, never mixed with fields of the event. In the fallback an empty
  // name gives way to the id as well.
  return ({ actorId, actorName, actorType, actorAvatar }) =>
    personOf(actorId) ?? {
      id: actorId,
      name: actorName || actorId,
      isAgent: actorType === 'agent',
      avatar: actorAvatar,
    };
}
