import { type Provider, provider } from '../../../core/providers';
import type { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import type { ChannelRepository } from '../../../data/channels/channel_repository';
import * as DataProviders from '../../../data/data_providers';
import type { ContactsRepository } from '../../../data/people/contacts_repository';
import { projectRepository } from '../../../data/projects/project_providers';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import { ProjectMemberView } from '../../../protocol/project';
import { identityOf } from '../../../widgets/cards/chat_card_identity';

interface PeopleSources {
  readonly contacts: Pick<ContactsRepository, 'nameOf' | 'avatarOf' | 'isAgentMember'>;
  readonly projects: Pick<ProjectRepository, 'people' | 'channelsOf'>;
  readonly members: Pick<ChannelMemberDirectory, 'memberOf' | 'loadedOf' | 'pagesOf'>;
  readonly channels: Pick<ChannelRepository, 'channels'>;
}

/** Where to look besides, and what is known already. */
interface PersonHints {
  /** A conversation that the person may be in: it is searched before the others. */
  readonly channelId?: string;
  /** "agent", or "user" or "human". */
  readonly memberType?: string;
}

export interface ProjectPerson {
  readonly id: string;
  /** The id when no name is known. */
  readonly name: string;
  readonly isAgent: boolean;
  readonly avatarUrl: string | undefined;
}

/**
 * Who is behind the ids in project data, as contacts, projects and their conversations know it at the moment. It keeps
 * nothing itself: whoever shows names listens to those.
 */
export class ProjectPeople {
  readonly #sources: PeopleSources;

  constructor(sources: PeopleSources) {
    this.#sources = sources;
  }

  person(id: string, hints: PersonHints = {}): ProjectPerson {
    return {
      id,
      name: this.displayName(id, hints),
      isAgent: this.isAgent(id, hints),
      avatarUrl: this.avatarUrl(id, hints),
    };
  }

  displayName(id: string, hints: PersonHints = {}): string {
    return this.knownName(id, hints) ?? id;
  }

  /** Undefined while nobody knows the name. */
  readonly knownName = (id: string, { channelId }: PersonHints = {}): string | undefined => {
    const { contacts, projects } = this.#sources;
    const known = contacts.nameOf(id) || projects.people.profileOf(id)?.name;
    if (known) return known;
    for (const member of this.#seenIn(id, channelId)) if (member.name) return member.name;
    return undefined;
  };

  readonly avatarUrl = (id: string, { channelId }: PersonHints = {}): string | undefined => {
    const { contacts, projects } = this.#sources;
    const known = contacts.avatarOf(id) || projects.people.profileOf(id)?.avatar;
    if (known) return known;
    const [first] = this.#seenIn(id, channelId);
    return first?.avatar || undefined;
  };

  isAgent(id: string, { memberType, channelId }: PersonHints = {}): boolean {
    if (memberType === 'agent') return true;
    if (memberType === 'user' || memberType === 'human') return false;
    const { contacts, projects } = this.#sources;
    const [seen] = this.#seenIn(id, channelId);
    const type = projects.people.profileOf(id)?.memberType ?? seen?.memberType;
    return contacts.isAgentMember(id) ?? (type ? type === 'agent' : identityOf(id) === 'agent');
  }

  /** Whom a task can be given to: the project's members, then those who are only in its conversations. */
  candidates(
    projectId: string,
    members: readonly ProjectMemberView[],
    { includeChannels }: { includeChannels: boolean },
  ): readonly ProjectPerson[] {
    const found = new Map<string, ProjectPerson>();
    for (const { memberId, memberType } of members) {
      if (!found.has(memberId)) found.set(memberId, this.person(memberId, { memberType }));
    }
    if (!includeChannels) return [...found.values()];
    for (const { channelId } of this.#sources.projects.channelsOf(projectId).items) {
      for (const { id } of this.#sources.members.loadedOf(channelId)) {
        if (!found.has(id)) found.set(id, this.person(id, { channelId }));
      }
    }
    return [...found.values()];
  }

  /** Loads who is in the project's conversations, one after the other. */
  async warmCandidates(projectId: string, isCancelled: () => boolean): Promise<void> {
    const { projects, members } = this.#sources;
    const channels = projects.channelsOf(projectId);
    await channels.ensure();
    for (const { channelId } of channels.items) {
      if (isCancelled()) return;
      await members.pagesOf(channelId).ensure();
    }
  }

  /** The person as the conversations of projects know them. */
  *#seenIn(id: string, channelId: string | undefined): Generator<ChannelMemberLite> {
    const { channels, members } = this.#sources;
    const first = channelId === undefined ? undefined : members.memberOf(channelId, id);
    if (first) yield first;
    for (const channel of channels.channels) {
      const member = channel.projectId ? members.memberOf(channel.id, id) : undefined;
      if (member) yield member;
    }
  }
}

/** The project member that a person is, or would be. */
export function memberOf({ id, isAgent }: ProjectPerson, projectId: string): ProjectMemberView {
  return ProjectMemberView.of({ projectId, memberId: id, memberType: isAgent ? 'agent' : 'user' });
}

export const projectPeople: Provider<ProjectPeople> = provider(
  'projectPeople',
  (ref) =>
    new ProjectPeople({
      contacts: ref.get(DataProviders.contactsRepository),
      projects: ref.get(projectRepository),
      members: ref.get(DataProviders.channelMemberDirectory),
      channels: ref.get(DataProviders.channelRepository),
    }),
);
