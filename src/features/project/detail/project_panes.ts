import { ViewOnDemand } from '../../../widgets/on_demand';
import type { ProjectDetailController } from './project_detail_controller';
import type { ProjectTab } from './project_tab';

export interface ProjectPaneProps {
  readonly controller: ProjectDetailController;
  /** The page stands beside the list of projects, on a tablet. */
  readonly embedded: boolean;
}

/**
 * What each tab shows, as normal content in the page's one scroller: no scroller, no height of its own. `--side` is the
 * margin at both sides; what sticks does so at `top: var(--stick-top)`, under the bar with the tabs. A row of tools that
 * floats under that bar goes into `<UnderBar>`; moving times read `useWorkClock()`.
 */
export const projectPanes: Readonly<Record<ProjectTab, ViewOnDemand<ProjectPaneProps>>> = {
  tasks: new ViewOnDemand(async () => (await import('../board/project_task_pane')).ProjectTaskPane),
  missions: new ViewOnDemand(
    async () => (await import('../missions/board/project_mission_pane')).ProjectMissionPane,
  ),
  feed: new ViewOnDemand(
    async () => (await import('../panes/feed/project_feed_pane')).ProjectFeedPane,
  ),
  members: new ViewOnDemand(
    async () => (await import('../panes/members/project_member_pane')).ProjectMemberPane,
  ),
  channels: new ViewOnDemand(
    async () => (await import('../panes/channels/project_channel_pane')).ProjectChannelPane,
  ),
  background: new ViewOnDemand(
    async () => (await import('../panes/documents/project_doc_pane')).ProjectBackgroundPane,
  ),
  localEnv: new ViewOnDemand(
    async () => (await import('../panes/documents/project_doc_pane')).ProjectLocalEnvPane,
  ),
};
