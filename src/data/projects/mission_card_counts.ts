import { ChangeNotifier } from '../../core/notifier';
import type { ProjectTaskCounts } from '../../protocol/project_task_counts';

interface MissionCounts {
  counts?: ProjectTaskCounts;
  /** The card's version that `counts` were fetched for. */
  version: number;
  /** The newest version that a card has shown. */
  wanted: number;
  failed?: number;
  isFetching: boolean;
}

/** The task counts of missions whose cards in chats do not list every task. */
export class MissionCardCounts extends ChangeNotifier {
  readonly #fetchCounts: (missionId: string) => Promise<ProjectTaskCounts | undefined>;
  readonly #missions = new Map<string, MissionCounts>();

  constructor(fetchCounts: (missionId: string) => Promise<ProjectTaskCounts | undefined>) {
    super();
    this.#fetchCounts = fetchCounts;
  }

  latest(missionId: string): ProjectTaskCounts | undefined {
    return this.#missions.get(missionId)?.counts;
  }

  /** Has the counts fetched unless they are as new as this version of the card. */
  want(missionId: string, version: number): void {
    const mission = this.#missions.get(missionId) ?? { version: -1, wanted: -1, isFetching: false };
    if (mission.version >= version || mission.failed === version) return;
    this.#missions.set(missionId, mission);
    mission.wanted = Math.max(mission.wanted, version);
    if (!mission.isFetching) void this.#pull(missionId, mission);
  }

  /** Forgets everything, what is on its way included. */
  clear(): void {
    this.#missions.clear();
  }

  override dispose(): void {
    this.clear();
    super.dispose();
  }

  async #pull(missionId: string, mission: MissionCounts): Promise<void> {
    const version = mission.wanted;
    mission.isFetching = true;
    const counts = await this.#fetchCounts(missionId).catch(() => undefined);
    if (this.#missions.get(missionId) !== mission) return;
    mission.isFetching = false;
    if (counts) {
      mission.counts = counts;
      mission.version = version;
      this.notify();
    } else {
      mission.failed = version;
    }
    if (mission.wanted > version) this.want(missionId, mission.wanted);
  }
}
