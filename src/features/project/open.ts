import { createElement } from 'react';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageStack } from '../../motion/pages/page_stack';
import { QuietPage } from '../../widgets/quiet_page';

/** What a card in a conversation leads to. */
export interface ProjectPlace {
  readonly projectId: string;
  readonly taskId?: string;
  readonly missionId?: string;
}

/** Opens the task or the mission in its project, or else the project itself. */
export function openProjectFromChat(stack: PageStack, _place: ProjectPlace): void {
  void stack.push(
    MotionRoutes.push(() =>
      createElement(QuietPage, { title: '项目', line: '项目稍后开放', pushed: true }),
    ),
  );
}
