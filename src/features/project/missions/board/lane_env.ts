import type { ProjectLaneState } from '../../../../data/projects/lanes/lane_state';
import type { ProjectLaneStore } from '../../../../data/projects/lanes/lane_store';
import type { ProjectTaskReleaseResult, ProjectTaskView } from '../../../../protocol/project_task';
import type { TaskNames } from '../../board/use_task_names';
import type { ProjectCardAsk } from '../../cards/project_card_ask';

/** What all lanes of a board of missions share. */
export interface LaneEnv {
  readonly lanes: ProjectLaneStore;
  readonly state: ProjectLaneState;
  readonly names: TaskNames;
  readonly myId: string;
  /** Tasks that stand above the board already. */
  readonly hidden: ReadonlySet<string>;
  readonly askOf: (task: ProjectTaskView) => ProjectCardAsk | undefined;
  readonly release: (taskId: string) => Promise<ProjectTaskReleaseResult>;
  readonly onOpen: (taskId: string) => void;
  /** The stages that show all their tasks; they stay so when their lane is closed. */
  readonly expanded: ReadonlySet<string>;
  readonly onExpand: (stageKey: string) => void;
}

/** Undefined while nobody knows the name. */
export function knownNameOf({ personOf }: TaskNames, id: string | undefined): string | undefined {
  if (!id) return undefined;
  const { name } = personOf(id);
  return name === id ? undefined : name;
}
