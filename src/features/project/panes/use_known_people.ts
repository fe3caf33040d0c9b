import { Answers } from '../../../core/answers';
import type { Listenable } from '../../../core/notifier';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { Person } from '../../../widgets/chat_row/person_avatar';
import { projectPeople } from '../people/project_people';

/**
 * Who is behind an id, as far as that is known; the member under the own name. It is another function once one of its
 * answers has changed. `source` tells of what is not in contacts or conversations.
 */
export function useKnownPeople(source: Listenable): (id: string) => Person | undefined {
  const people = useProvider(projectPeople);
  const auth = useProvider(DataProviders.authStore);
  const contacts = useProvider(DataProviders.contactsRepository);
  const members = useProvider(DataProviders.channelMemberDirectory);
  const answers = useOwned(
    () =>
      new Answers(
        (id): Person | undefined => {
          const { memberId, name: ownName, avatar } = auth.value;
          if (id === memberId && ownName) return { id, name: ownName, avatar, isAgent: false };
          const name = people.knownName(id);
          if (!name) return undefined;
          return { id, name, isAgent: people.isAgent(id), avatar: people.avatarUrl(id) };
        },
        [source, contacts.changes, members.changes],
      ),
  );
  return useValue(answers);
}
