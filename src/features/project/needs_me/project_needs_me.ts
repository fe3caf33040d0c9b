import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../../core/notifier';
import {
  missionLaneOf,
  type ProjectLaneState,
  rowIn,
} from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneStore } from '../../../data/projects/lanes/lane_store';
import { type ProjectTaskView, waitingCoordinator } from '../../../protocol/project_task';
import { NeedsMeQueue, type ProjectNeedsMeAsk, type ProjectNeedsMeIo } from './needs_me_queue';

interface NeedsMeSetup {
  readonly lanes: Pick<ProjectLaneStore, 'needsMe' | 'listen'>;
  /** The tasks on screen. */
  readonly content: ValueListenable<ProjectLaneState | undefined>;
  readonly io: ProjectNeedsMeIo;
  readonly now: () => number;
}

/** The questions of a project that wait for the member, also those that they took over from a coordinator. */
export class ProjectNeedsMe {
  readonly queue: NeedsMeQueue;
  /** The tasks whose questions stand above the board, which then leaves them out. */
  readonly taskIds = new ValueNotifier<ReadonlySet<string>>(new Set(), sameIds);
  /** The tasks as last seen without a filter, which may hide those in question. */
  readonly board = new ValueNotifier<ProjectLaneState | undefined>(undefined);
  readonly #setup: NeedsMeSetup;
  readonly #tookOver = new Set<string>();
  #asks: readonly ProjectNeedsMeAsk[] = [];

  constructor(setup: NeedsMeSetup) {
    this.#setup = setup;
    this.queue = new NeedsMeQueue(setup.io, setup.now);
  }

  /** Follows the project's tasks until the returned function is called. */
  start(): Unsubscribe {
    const { lanes, content } = this.#setup;
    const stops = [
      lanes.listen(() => this.#sync()),
      content.listen(() => this.#sync()),
      this.queue.items.listen(() => this.#tellTasks()),
    ];
    this.#sync();
    return () => {
      for (const stop of stops) stop();
      this.queue.rest();
    };
  }

  /** The member answers a question that the coordinator has. */
  takeOver(taskId: string): void {
    this.#tookOver.add(taskId);
    this.#sync();
  }

  #sync(): void {
    const { lanes, content } = this.#setup;
    const state = content.value;
    if (state?.query.status === undefined && !state?.query.alert) this.board.value = state;
    const { rows, pagedIds } = lanes.needsMe;
    this.#asks = this.#asksOf(rows?.rows ?? []);
    this.queue.sync(this.#asks, { loaded: rows !== undefined, pagedIds });
    this.#tellTasks();
  }

  #asksOf(rows: readonly ProjectTaskView[]): readonly ProjectNeedsMeAsk[] {
    const board = this.board.value;
    const asks = new Map<string, ProjectNeedsMeAsk>();
    for (const task of rows) {
      const { taskId, missionId, status, waitingInput } = task;
      if (status !== 'in_progress' || !waitingInput || waitingCoordinator(task)) continue;
      const mission = board && missionId && missionLaneOf(board, missionId);
      const coordinatorId = mission ? mission.head.coordinatorAgentId : undefined;
      if (!asks.has(taskId)) asks.set(taskId, { task, takeOver: false, coordinatorId });
    }
    for (const taskId of this.#tookOver) {
      const task = board && rowIn(board, taskId);
      if (task && waitingCoordinator(task) && !asks.has(taskId)) {
        asks.set(taskId, { task, takeOver: true, coordinatorId: task.waitingTargetId });
      } else this.#tookOver.delete(taskId);
    }
    return [...asks.values()];
  }

  #tellTasks(): void {
    const answered = this.queue.items.value.filter(({ sent }) => sent);
    this.taskIds.value = new Set(
      [...this.#asks, ...answered.map(({ ask }) => ask)].map(({ task }) => task.taskId),
    );
  }
}

function sameIds(a: ReadonlySet<string>, b: ReadonlySet<string>): boolean {
  return a.size === b.size && [...a].every((id) => b.has(id));
}
