import { Emitter, type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneQuery } from '../../../protocol/project_lane';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import * as ProjectTaskLogic from '../rules/project_task_logic';

export type ProjectTaskViewMode = ProjectLaneQuery['view'];

/** Which tasks of a project are to be seen, and how. */
export interface TaskLook {
  readonly view: ProjectTaskViewMode;
  readonly filter: ProjectTaskLogic.ProjectTaskStatusFilter;
}

interface Lanes extends Listenable {
  show(query: ProjectLaneQuery): void;
  stateOf(query: ProjectLaneQuery): ProjectLaneState | undefined;
}

/**
 * How the member looks at a project's tasks. A new choice holds at once, but what was on screen stays there until the
 * tasks for it are loaded, and comes back into force when they cannot be.
 */
export class ProjectTaskChoice {
  readonly look = new ValueNotifier<TaskLook>({ view: 'board', filter: 'all' });
  /** What is on screen; nothing until the first tasks have come. */
  readonly content = new ValueNotifier<ProjectLaneState | undefined>(undefined);
  /** By assignee: those whose ended tasks are shown, too. Nobody is "". */
  readonly unfolded = new ValueNotifier<ReadonlySet<string>>(new Set());
  /** The first tasks could not be loaded. */
  readonly failed = new ValueNotifier(false);
  /** A choice was taken back, because there was nothing to show for it. */
  readonly takenBack = new Emitter();
  readonly #lanes: Lanes;

  constructor(lanes: Lanes) {
    this.#lanes = lanes;
    const known = lanes.stateOf(queryOf(this.look.value));
    if (known?.loaded) this.content.value = known;
  }

  /** Follows the project's tasks until the returned function is called. */
  start(): Unsubscribe {
    const stop = this.#lanes.listen(() => this.#sync());
    this.#show();
    return stop;
  }

  select(change: Partial<TaskLook>): void {
    const { value: old } = this.look;
    const next = { ...old, ...change };
    if (sameValue(next, old)) return;
    this.look.value = next;
    this.#show();
  }

  /** Nobody stays among the alerts once there are none. */
  leaveEmptyAlerts({ alert }: ProjectTaskCounts): void {
    if (alert === 0 && this.look.value.filter === 'alert') this.select({ filter: 'all' });
  }

  #show(): void {
    this.#lanes.show(queryOf(this.look.value));
    this.#sync();
  }

  #sync(): void {
    const wanted = this.#lanes.stateOf(queryOf(this.look.value));
    const { value: shown } = this.content;
    if (wanted?.loaded) {
      this.content.value = wanted;
      this.failed.value = false;
      return;
    }
    // What is on screen goes on living.
    if (shown) this.content.value = this.#lanes.stateOf(shown.query) ?? shown;
    if (!wanted || wanted.loading || wanted.error === undefined) return;
    if (!shown) {
      this.failed.value = true;
      return;
    }
    this.look.value = lookOf(shown.query);
    this.#show();
    this.takenBack.emit();
  }
}

export function lookOf(query: ProjectLaneQuery): TaskLook {
  return { view: query.view, filter: ProjectTaskLogic.filterOf(query) };
}

function queryOf({ view, filter }: TaskLook): ProjectLaneQuery {
  return ProjectTaskLogic.queryOf(view, filter);
}
