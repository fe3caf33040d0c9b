import { type Provider, provider } from '../../core/providers';
import { useProvider } from '../../core/use_provider';
import { usePageStack } from '../../motion/pages/page_context';
import type { PageStack } from '../../motion/pages/page_stack';
import { useOverlayHost } from '../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../widgets/overlays/overlay_frame';
import { type ProjectPlace, projectBeside } from './project_beside';

export interface ProjectToOpen extends ProjectPlace {
  /** If it is known already. */
  readonly name?: string;
}

export interface ProjectTaskToOpen {
  readonly projectId: string;
  readonly taskId: string;
  /** The member came for this task from outside: if it is gone, its page closes. */
  readonly fromChat?: boolean;
}

export interface ProjectMissionToOpen {
  readonly projectId: string;
  readonly missionId: string;
}

/** Opens the pages of the project area, each over whatever the stack shows. */
export interface ProjectOpener {
  /** And over it the task or the mission, if there is one. */
  project(stack: PageStack, project: ProjectToOpen): void;
  task(
    stack: PageStack,
    projectId: string,
    taskId: string,
    options?: Pick<ProjectTaskToOpen, 'fromChat'>,
  ): void;
  mission(stack: PageStack, projectId: string, missionId: string): void;
}

const missing = () => {
  throw new Error('projectOpener 须在 main 引导期 override');
};

/** For whatever those pages lead to themselves: that cannot import `open.ts`. Start-up gives it. */
export const projectOpener: Provider<ProjectOpener> = provider('projectOpener', () => ({
  project: missing,
  task: missing,
  mission: missing,
}));

export function openPlace(opener: ProjectOpener, stack: PageStack, place: ProjectPlace): void {
  const { projectId, taskId, missionId } = place;
  if (missionId !== undefined) opener.mission(stack, projectId, missionId);
  else if (taskId !== undefined) opener.task(stack, projectId, taskId, { fromChat: true });
}

/** Opens a project from outside its tab: over the screen that the view is on, on tablets in the tab itself. */
export function useOpenProject(): (place: ProjectPlace) => void {
  const stack = usePageStack();
  const opener = useProvider(projectOpener);
  const beside = useProvider(projectBeside);
  const { metrics } = useOverlayHost();
  return (place) => {
    if (overlayFrameOf(metrics.value).pad) beside.call(place);
    else opener.project(stack, place);
  };
}
