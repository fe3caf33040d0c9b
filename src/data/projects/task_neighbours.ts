import type { ProjectTaskView } from '../../protocol/project_task';
import type { NamedChange } from './project_news';

/** Tells which changes in a project can show on the page of a task: its own, and those of the tasks it names. */
export class TaskNeighbours {
  readonly #heardOf = new Set<string>();

  /** Tells for each task whether one of these changes, which have just become known, can show on its page. */
  touchedBy(changes: readonly (NamedChange | undefined)[]): (task: ProjectTaskView) => boolean {
    const ids = changes.flatMap((change) => change?.taskIds ?? []);
    // A new task may do an older one over, or wait for it.
    const mayBeAnywhere = changes.includes(undefined) || ids.some((id) => !this.#heardOf.has(id));
    for (const id of ids) this.#heardOf.add(id);
    return (task) => mayBeAnywhere || changes.some((change) => change && touches(change, task));
  }

  clear(): void {
    this.#heardOf.clear();
  }
}

function touches({ taskIds, assignees, missionIds }: NamedChange, task: ProjectTaskView): boolean {
  const { status, assigneeId = '', missionId = '', openDescendants = 0, hold } = task;
  // It knows the number of its descendants, but not which they are, and perhaps not all that it holds back.
  if (openDescendants > 0 || hold.held) return true;
  if (status === 'queued' && assignees.includes(assigneeId)) return true;
  if (taskIds.length === 0) return missionIds.includes(missionId);
  return namedIn(task).some((id) => id !== undefined && taskIds.includes(id));
}

function namedIn(task: ProjectTaskView): readonly (string | undefined)[] {
  const { taskId, parentId, blockedBy, deps = [], waitingOn, waitingResources } = task;
  const { reworkOf, reworks, hold } = task;
  const others = [...deps, ...waitingOn, ...waitingResources.map(({ heldBy }) => heldBy)];
  const ofReworks = [reworkOf, ...reworks].flatMap((one) => [one?.taskId, one?.viaTaskId]);
  const ids = others.map((one) => one?.taskId);
  return [taskId, parentId, ...blockedBy, ...ids, ...ofReworks, hold.releaseWait?.taskId];
}
