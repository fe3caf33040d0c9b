/*
 * Finds the owner's name for an agent from the member's own agents, the contacts and the project's
 * people. The lookup is wrapped in one `Answers` object tied to the member list and the contacts'
 * changes, and `useValue` hands its current function to the component.
 */
import { Answers } from '../../../../core/answers';
import type { Listenable } from '../../../../core/notifier';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { projectRepository } from '../../../../data/projects/project_providers';
import { projectPeople } from '../../people/project_people';

/** Whom an agent belongs to. `members` tells when more is known of them. */
export function useOwnerNames(members: Listenable): (agentId: string) => string | undefined {
  const people = useProvider(projectPeople);
  const projects = useProvider(projectRepository);
  const contacts = useProvider(DataProviders.contactsRepository);
  const myAgents = useProvider(DataProviders.myAgents);
  const auth = useProvider(DataProviders.authStore);
  const answers = useOwned(
    () =>
      new Answers(
        (agentId) => {
          // Own agents are settled first, with the signed-in member's name.
          if (myAgents.has(agentId)) return auth.value.name;
          const profile = projects.people.profileOf(agentId);
          const ownerId = contacts.ownerIdOf(agentId) ?? profile?.ownerId;
          // The known name of the owner goes before the one in the agent's profile, which also
          // serves when no owner id is found.
          return (ownerId && people.knownName(ownerId)) || profile?.ownerName;
        },
        [members, contacts.changes],
      ),
  );
  return useValue(answers);
}
