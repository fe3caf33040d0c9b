import { createElement } from 'react';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageStack } from '../../motion/pages/page_stack';
import { QuietPage } from '../../widgets/quiet_page';

/** Opens all that there is to know about an agent; its owner can change it there. */
export function openAgentArchive(stack: PageStack, _agentId: string): void {
  void stack.push(
    MotionRoutes.push(() =>
      createElement(QuietPage, { title: 'Agent 档案', line: 'Agent 档案稍后开放', pushed: true }),
    ),
  );
}

/** Opens the form for a new agent of the member. */
export function openAgentForm(stack: PageStack): void {
  void stack.push(
    MotionRoutes.push(() =>
      createElement(QuietPage, { title: '新建 Agent', line: '新建 Agent 稍后开放', pushed: true }),
    ),
  );
}
