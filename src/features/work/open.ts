import { createElement } from 'react';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageStack } from '../../motion/pages/page_stack';
import { codeForTap } from '../../widgets/code_for_tap';
import { GroupedViewOnDemand, OnDemand } from '../../widgets/on_demand';

/** An agent, and the direct chat in which it is watched. */
export interface WorkToWatch {
  readonly agentId: string;
  readonly agentName: string;
  readonly channelId: string;
  /** The member may stop the work from there. */
  readonly canStop: boolean;
}

const workPage = new GroupedViewOnDemand<WorkToWatch>(async () => {
  const { WorkStatusPage } = await import('./page/work_status_page');
  return WorkStatusPage;
});

/** Shows an agent at work on a page of its own. */
export function openWorkStatus(stack: PageStack, agent: WorkToWatch): void {
  stack.open(
    MotionRoutes.push(() => createElement(OnDemand<WorkToWatch>, { of: workPage, props: agent })),
  );
}

const loadDrawer = codeForTap(() => import('./page/work_status_drawer'));

/**
 * The same at the right edge of a tablet; `stack` is that of the whole screen. Fails when the code cannot be loaded.
 */
export async function openWorkDrawer(stack: PageStack, agent: WorkToWatch): Promise<void> {
  const code = await loadDrawer(stack);
  if (code) stack.open(code.workDrawerRoute(agent));
}
