import { createElement } from 'react';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import type { PageStack } from '../../../motion/pages/page_stack';
import type { ProjectView } from '../../../protocol/project';
import { ProjectFormSheet } from './project_form_sheet';

/** Creates a project, or renames the one that is given; undefined when the member leaves it at that. */
export function openProjectForm(
  stack: PageStack,
  project?: ProjectView,
): Promise<ProjectView | undefined> {
  return stack.push<ProjectView>(
    MotionRoutes.sheet<ProjectView>(() => createElement(ProjectFormSheet, { project }), {
      barrierLabel: project ? '编辑项目' : '新建项目',
      barrierColor: 'var(--scrim)',
    }),
  );
}
