import type { ProjectPage } from '../../protocol/page';
import { ProjectMemberView } from '../../protocol/project';
import type { ProjectPeopleRef } from '../../protocol/project_people';

interface MemberCall {
  pageProjectMembers(
    projectId: string,
    page: { ids: readonly string[] },
  ): Promise<ProjectPage<ProjectMemberView>>;
}

const mostAtOnce = 50;

/** The people and agents whom project data names, as last heard of. */
export class ProjectProfiles {
  readonly #client: MemberCall;
  readonly #profiles = new Map<string, ProjectMemberView>();
  readonly #asked = new Set<string>();
  #generation = 0;

  constructor(client: MemberCall) {
    this.#client = client;
  }

  profileOf(memberId: string): ProjectMemberView | undefined {
    return this.#profiles.get(memberId);
  }

  rememberMembers(members: readonly ProjectMemberView[]): void {
    for (const member of members) if (member.name) this.#profiles.set(member.memberId, member);
  }

  /** What a reply says of people beside its own matter. */
  rememberPeople(people: ReadonlyMap<string, ProjectPeopleRef>): void {
    for (const [memberId, { name, avatar, memberType, ownerName }] of people) {
      const known = this.#profiles.get(memberId) ?? ProjectMemberView.of({ memberId });
      this.#profiles.set(memberId, {
        ...known,
        memberType,
        name,
        avatar,
        ownerName: ownerName ?? known.ownerName,
        inFlightCount: 0,
      });
    }
  }

  /** The same from a reply that may be older than what is known. */
  rememberUnknown(people: ReadonlyMap<string, ProjectPeopleRef>): void {
    this.rememberPeople(new Map([...people].filter(([id]) => !this.#profiles.get(id)?.name)));
  }

  /** Asks for those who are not known by name, each once unless that fails. */
  async lookup(projectId: string, memberIds: readonly string[]): Promise<void> {
    const keyOf = (id: string) => `${projectId}|${id}`;
    const unknown = [...new Set(memberIds)].filter(
      (id) => id && !this.#profiles.get(id)?.name && !this.#asked.has(keyOf(id)),
    );
    for (const id of unknown) this.#asked.add(keyOf(id));
    const generation = this.#generation;
    for (let start = 0; start < unknown.length; start += mostAtOnce) {
      const ids = unknown.slice(start, start + mostAtOnce);
      try {
        const { items } = await this.#client.pageProjectMembers(projectId, { ids });
        if (generation !== this.#generation) return;
        this.rememberMembers(items);
      } catch {
        if (generation !== this.#generation) return;
        for (const id of ids) this.#asked.delete(keyOf(id));
      }
    }
  }

  clear(): void {
    this.#generation += 1;
    this.#profiles.clear();
    this.#asked.clear();
  }
}
