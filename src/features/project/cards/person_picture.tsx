/*
 * Shows a person's avatar as that of an agent or a user; without a person, everything but the size
 * is left undefined.
 */
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import type { ProjectPerson } from '../people/project_people';

export function PersonPicture({
  person,
  size,
}: {
  person: ProjectPerson | undefined;
  size: number;
}) {
  return (
    <ChatCardChrome.Avatar
      id={person?.id}
      name={person?.name}
      explicitType={person && (person.isAgent ? 'agent' : 'user')}
      avatarUrl={person?.avatarUrl}
      size={size}
    />
  );
}
