import { Answers } from '../../../../core/answers';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import {
  Emitter,
  type Listenable,
  type Unsubscribe,
  ValueNotifier,
} from '../../../../core/notifier';
import type { ProjectRepository } from '../../../../data/projects/project_repository';
import type { MissionDetail, MissionEtaView } from '../../../../protocol/mission';
import type { ProjectHome } from '../../../../protocol/project';
import type { ProjectPeople, ProjectPerson } from '../../people/project_people';
import { MissionEta } from './mission_eta';

interface MissionDetailSetup {
  readonly projectId: string;
  readonly missionId: string;
  /** The signed-in member. */
  readonly memberId: string;
  readonly repository: ProjectRepository;
  readonly people: Pick<ProjectPeople, 'person'>;
  /** Whether an agent belongs to the member. */
  readonly ownsAgent: (agentId: string) => boolean;
  /** They tell when one of these may have changed. */
  readonly peopleSources: readonly Listenable[];
  readonly loadEta: (signal: AbortSignal) => Promise<MissionEtaView>;
}

/** One open mission: what all parts of its page show and share. */
export class MissionDetailController {
  readonly projectId: string;
  readonly missionId: string;
  readonly memberId: string;
  readonly repository: ProjectRepository;
  readonly detail = new ValueNotifier<MissionDetail | undefined>(undefined);
  /** There is nothing to show: the mission could not be loaded, or the member may not see it any more. */
  readonly failed = new ValueNotifier(false);
  /** What is shown could not be read again. */
  readonly refreshFailed = new Emitter();
  readonly home = new ValueNotifier<ProjectHome | undefined>(undefined);
  readonly eta: MissionEta;
  readonly loadingMore = new ValueNotifier(false);
  /** From the member's consent until the mission shows that it has ended. */
  readonly cancelling = new ValueNotifier(false);
  /** What the member has just chosen, until the mission shows it. */
  readonly swarmAsked = new ValueNotifier<boolean | undefined>(undefined);
  /** Who is behind an id; another function once one of its answers has changed. Views: `useMissionNames`. */
  readonly personOf: Answers<ProjectPerson>;
  readonly ownsAgent: Answers<boolean>;
  readonly #peopleFound = new ValueNotifier(0);
  #disposed = false;

  constructor(setup: MissionDetailSetup) {
    const { projectId, missionId, memberId, repository, people, ownsAgent } = setup;
    this.projectId = projectId;
    this.missionId = missionId;
    this.memberId = memberId;
    this.repository = repository;
    this.eta = new MissionEta(setup.loadEta);
    const sources = [...setup.peopleSources, this.#peopleFound];
    this.personOf = new Answers((id) => people.person(id), sources);
    this.ownsAgent = new Answers(ownsAgent, sources);
  }

  /** Follows the mission until the returned function is called. */
  start(): Unsubscribe {
    const { projectId, missionId } = this;
    const stops = [
      this.repository.watchMission(projectId, missionId, {
        onValue: (detail) => this.#onDetail(detail),
        onError: (error) => this.#onError(error),
      }),
      this.repository.watchHome(projectId, {
        onValue: (home) => {
          this.home.value = home;
        },
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  /** Ends when the mission has been loaded anew, or could not be. */
  reload(): Promise<void> {
    return this.repository.reloadMission(this.projectId, this.missionId);
  }

  /** Loads the next page of tasks; false only when that failed. */
  async moreTasks(): Promise<boolean> {
    if (this.loadingMore.value) return true;
    this.loadingMore.value = true;
    const isLoaded = await this.repository.moreMissionTasks(this.projectId, this.missionId);
    this.loadingMore.value = false;
    return isLoaded;
  }

  dispose(): void {
    this.#disposed = true;
    this.refreshFailed.dispose();
    this.eta.dispose();
    this.personOf.dispose();
    this.ownsAgent.dispose();
  }

  #onError(error: unknown): void {
    const isGone = error instanceof KelvoApiError && error.isGone;
    if (isGone || !this.detail.value) this.failed.value = true;
    else this.refreshFailed.emit();
  }

  #onDetail(detail: MissionDetail): void {
    this.failed.value = false;
    this.detail.value = detail;
    this.eta.follow(detail);
    void this.#lookUp(detail);
  }

  async #lookUp({ mission, tasks }: MissionDetail): Promise<void> {
    const { initiatorId, coordinatorAgentId } = mission;
    const assignees = tasks.flatMap(({ assigneeId }) => assigneeId ?? []);
    const ids = [initiatorId, coordinatorAgentId, ...assignees];
    await this.repository.people.lookup(this.projectId, ids);
    if (!this.#disposed) this.#peopleFound.value += 1;
  }
}
