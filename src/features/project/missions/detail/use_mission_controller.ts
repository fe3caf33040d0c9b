/*
 * Builds the controller of a mission's page from the app's repositories and directories and starts
 * it when the page mounts. The controller gets its outside knowledge as functions and change
 * sources, so it need not know the providers itself. The effect's cleanup is whatever start
 * returns.
 */
import { useLayoutEffect } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import * as DataProviders from '../../../../data/data_providers';
import { projectRepository } from '../../../../data/projects/project_providers';
import { projectPeople } from '../../people/project_people';
import { MissionDetailController } from './mission_detail_controller';

/** The state of a mission's page, for as long as that is open. */
export function useMissionController(
  projectId: string,
  missionId: string,
): MissionDetailController {
  const repository = useProvider(projectRepository);
  const people = useProvider(projectPeople);
  const contacts = useProvider(DataProviders.contactsRepository);
  const members = useProvider(DataProviders.channelMemberDirectory);
  const myAgents = useProvider(DataProviders.myAgents);
  const client = useProvider(DataProviders.restClient);
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  const controller = useOwned(
    () =>
      new MissionDetailController({
        projectId,
        missionId,
        memberId,
        repository,
        people,
        // Any one of three sources is enough: the member's own agents, the contacts, or the
        // profiles that the project brought along. An owner unknown to both of the latter is
        // undefined and matches no member id.
        ownsAgent: (id) =>
          myAgents.has(id) ||
          [contacts.ownerIdOf(id), repository.people.profileOf(id)?.ownerId].includes(memberId),
        peopleSources: [contacts.changes, members.changes],
        loadEta: (signal) => client.fetchMissionEta(missionId, signal),
      }),
  );
  // Before the first frame: what is known of the mission shows at once.
  useLayoutEffect(() => {
    // Contacts only add to what is known, so a failure to load them is swallowed and does not keep
    // the mission from starting.
    contacts.ensureLoaded().catch(() => {});
    return controller.start();
  }, [controller, contacts]);
  return controller;
}
