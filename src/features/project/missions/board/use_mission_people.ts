/*
 * Gives a function that names people by id, and looks up those who began or coordinate the given
 * missions and have no name yet. When a lookup is done, the emitter tells `useKnownPeople`, which
 * was handed it as a source.
 */
import { useEffect } from 'react';
import { Emitter } from '../../../../core/notifier';
import { useOwned } from '../../../../core/use_owned';
import type { MissionView } from '../../../../protocol/mission';
import type { Person } from '../../../../widgets/chat_row/person_avatar';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import { useKnownPeople } from '../../panes/use_known_people';

/** Who began and who coordinates the missions; those that nobody knows yet are looked up. */
export function useMissionPeople(
  { projectId, repository }: ProjectDetailController,
  missions: readonly MissionView[],
): (memberId: string) => Person | undefined {
  const lookedUp = useOwned(() => new Emitter());
  const personOf = useKnownPeople(lookedUp);
  useEffect(() => {
    const ids = missions.flatMap((mission) => [mission.initiatorId, mission.coordinatorAgentId]);
    // The set asks once for somebody who stands in several missions, and ids that are already
    // known are left out.
    const unknown = [...new Set(ids)].filter((id) => id && !personOf(id));
    if (unknown.length === 0) return;
    void repository.people.lookup(projectId, unknown).then(() => lookedUp.emit());
  }, [missions, personOf, repository, projectId, lookedUp]);
  return personOf;
}
