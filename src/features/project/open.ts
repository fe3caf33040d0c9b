import { createElement } from 'react';
import type { Listenable } from '../../core/notifier';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { GroupedViewOnDemand, OnDemand, ViewOnDemand } from '../../widgets/on_demand';
import {
  openPlace,
  type ProjectMissionToOpen,
  type ProjectOpener,
  type ProjectTaskToOpen,
  type ProjectToOpen,
} from './project_opener';

export interface ProjectsTabProps {
  /** The member tapped the tab of the open list. */
  readonly scrollToTopSignal: Listenable;
  readonly pad: boolean;
}

/** The tab with the member's projects, for `OnDemand`. */
export const projectsTab = new ViewOnDemand<ProjectsTabProps>(async () => {
  const { ProjectListPage } = await import('./list/project_list_page');
  return ProjectListPage;
});

/** Nearly everybody sees them first. Where it fails, the page tries again. */
async function loadTasks(): Promise<void> {
  const { projectPanes } = await import('./detail/project_panes');
  await projectPanes.tasks.load().catch(() => {});
}

/** What stands beside that on a tablet. */
export const projectPane = new ViewOnDemand<object>(async () => {
  const [{ ProjectPane }] = await Promise.all([import('./detail/project_pane'), loadTasks()]);
  return ProjectPane;
});

/** One project as a page of its own; see `projectPages`. */
export const projectPage = new ViewOnDemand<ProjectToOpen>(async () => {
  const [{ ProjectDetailPage }] = await Promise.all([
    import('./detail/project_detail_page'),
    loadTasks(),
  ]);
  return ProjectDetailPage;
});

const taskPage = new GroupedViewOnDemand<ProjectTaskToOpen>(async () => {
  const { ProjectTaskDetailPage } = await import('./task/project_task_detail_page');
  return ProjectTaskDetailPage;
});

const missionPage = new GroupedViewOnDemand<ProjectMissionToOpen>(async () => {
  const { ProjectMissionDetailPage } = await import(
    './missions/detail/project_mission_detail_page'
  );
  return ProjectMissionDetailPage;
});

/** The pages themselves have it as `projectOpener`. */
export const projectPages: ProjectOpener = {
  project(stack, project) {
    const isCovered = project.taskId !== undefined || project.missionId !== undefined;
    stack.open(
      MotionRoutes.push(
        () => createElement(OnDemand<ProjectToOpen>, { of: projectPage, props: project }),
        {
          instantEnter: isCovered,
        },
      ),
    );
    openPlace(projectPages, stack, project);
  },
  task(stack, projectId, taskId, options) {
    const props = { projectId, taskId, ...options };
    stack.open(
      MotionRoutes.push(() => createElement(OnDemand<ProjectTaskToOpen>, { of: taskPage, props })),
    );
  },
  mission(stack, projectId, missionId) {
    const props = { projectId, missionId };
    stack.open(
      MotionRoutes.push(() =>
        createElement(OnDemand<ProjectMissionToOpen>, { of: missionPage, props }),
      ),
    );
  },
};
