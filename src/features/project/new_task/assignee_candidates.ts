import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { ProjectPagedList } from '../../../data/project_paged_list';
import type { ProjectMemberView } from '../../../protocol/project';
import { memberOf, type ProjectPeople, type ProjectPerson } from '../people/project_people';

interface CandidateSources {
  readonly projectId: string;
  readonly members: Pick<
    ProjectPagedList<ProjectMemberView>,
    'items' | 'loaded' | 'nextCursor' | 'ensure' | 'listen'
  >;
  readonly people: Pick<ProjectPeople, 'candidates' | 'warmCandidates'>;
  /** Tells that more is known of who is in the project's conversations. */
  readonly changes: Listenable;
}

/**
 * Whom a task can be given to: the project's members and, once all of those are known, whoever is only in one of its
 * conversations.
 */
export class AssigneeCandidates {
  readonly shown = new ValueNotifier<readonly ProjectPerson[]>([], sameValue);
  readonly #sources: CandidateSources;

  constructor(sources: CandidateSources) {
    this.#sources = sources;
  }

  /** Loads them and keeps them up to date until the returned function is called. */
  start(): Unsubscribe {
    const { projectId, members, people, changes } = this.#sources;
    let isOver = false;
    let isWarm = false;
    const update = () => {
      const includeChannels = members.loaded && members.nextCursor === undefined;
      this.shown.value = people.candidates(projectId, members.items, { includeChannels });
      if (!includeChannels || isWarm) return;
      isWarm = true;
      void people.warmCandidates(projectId, () => isOver).then(() => !isOver && update());
    };
    const stops = [members.listen(update), changes.listen(update)];
    update();
    void members.ensure();
    return () => {
      isOver = true;
      for (const stop of stops) stop();
    };
  }

  /** The candidate as a member of the project. */
  memberOf(personId: string): ProjectMemberView | undefined {
    const { projectId, members } = this.#sources;
    const member = members.items.find(({ memberId }) => memberId === personId);
    if (member) return member;
    const person = this.shown.value.find(({ id }) => id === personId);
    return person && memberOf(person, projectId);
  }
}
