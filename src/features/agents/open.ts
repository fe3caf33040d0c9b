import { createElement } from 'react';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import type { PageStack } from '../../motion/pages/page_stack';
import { GroupedViewOnDemand, OnDemand, ViewOnDemand } from '../../widgets/on_demand';
import type { AgentArchiveCell } from './archive/agent_archive_cell';

export interface AgentPageProps {
  /** The agent, shared with its archive page. */
  readonly cell: AgentArchiveCell;
}

/** What the archive leads to. It is given them: it cannot import the file that opens it. */
const pages = {
  openAgentArchive,
  openAgentPrompt,
  openAgentMemory,
  openAgentTools,
};
export type AgentPages = typeof pages;

interface ArchiveProps {
  readonly agentId: string;
  readonly pages: AgentPages;
}

const archivePage = new GroupedViewOnDemand<ArchiveProps>(async () => {
  const { AgentArchivePage } = await import('./archive/agent_archive_page');
  return AgentArchivePage;
});

/** Opens all that there is to know about an agent; its owner can change it there. */
export function openAgentArchive(stack: PageStack, agentId: string): void {
  openPage(stack, archivePage, { agentId, pages });
}

const promptPage = new ViewOnDemand<AgentPageProps>(async () => {
  const { AgentPromptPage } = await import('./prompt/agent_prompt_page');
  return AgentPromptPage;
});

/** What the agent is told to be; its owner can rewrite it. */
function openAgentPrompt(stack: PageStack, page: AgentPageProps): void {
  openPage(stack, promptPage, page);
}

const memoryPage = new GroupedViewOnDemand<{ readonly agentId: string }>(async () => {
  const { AgentMemoryPage } = await import('./memory/agent_memory_page');
  return AgentMemoryPage;
});

/** What the agent has remembered from its work. */
function openAgentMemory(stack: PageStack, agentId: string): void {
  openPage(stack, memoryPage, { agentId });
}

const toolsPage = new GroupedViewOnDemand<AgentPageProps>(async () => {
  const { AgentToolsPage } = await import('./tools/agent_tools_page');
  return AgentToolsPage;
});

/** Which tools the agent may use. */
function openAgentTools(stack: PageStack, page: AgentPageProps): void {
  openPage(stack, toolsPage, page);
}

function openPage<Props extends object>(
  stack: PageStack,
  of: ViewOnDemand<Props>,
  props: Props,
): void {
  stack.open(MotionRoutes.push(() => createElement(OnDemand<Props>, { of, props })));
}
