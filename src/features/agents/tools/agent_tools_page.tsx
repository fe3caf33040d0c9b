/*
 * Shows the tool switches of one agent, and a skeleton or an error zone as long as its cell holds
 * no agent. The page builds a controller around the cell, starts the load in an effect and hands
 * the same controller to whichever branch is on screen, so a retry and a toggle work on one state.
 * What a toggle comes to is told by a report, while the rows themselves follow the cell and the
 * controller.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { type AgentArchiveView, toolSelfManaged } from '../../../protocol/agent_archive';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../widgets/overlays/use_reports';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { AgentCardsSkeleton } from '../agent_cards_skeleton';
import { AgentPageHead } from '../agent_page_head';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';
import type { AgentPageProps } from '../open';
import type { AgentToolGroup } from './agent_tool_groups';
import { AgentToolsController } from './agent_tools_controller';
import styles from './agent_tools_page.module.css';
import { ToolSwitches } from './tool_switches';

/** The owner of an agent allows it single tools. */
export function AgentToolsPage({ cell }: AgentPageProps) {
  const controller = useTools(cell);
  const agent = useValue(cell);
  return (
    <ContactsNavScaffold title="工具" titleAlways grouped backTestId="tools-back">
      <div className={styles.content}>
        <AgentPageHead agentId={cell.agentId} agent={agent} line="工具" />
        {agent ? (
          <ArriveFade>
            <Tools controller={controller} agent={agent} />
          </ArriveFade>
        ) : (
          <NoAgent controller={controller} />
        )}
      </div>
    </ContactsNavScaffold>
  );
}

function useTools(cell: AgentArchiveCell): AgentToolsController {
  const overlays = useOverlays();
  // The controller gets the question as a function, so it can ask before a tool is turned on
  // without knowing of overlays. The dialog is built from the group alone: its label goes into the
  // title, its warning becomes the message.
  const confirm = ({ label, warning = '' }: AgentToolGroup) =>
    overlays.confirmCaution({
      title: `开启「${label}」？`,
      message: warning,
      confirmLabel: '开启',
    });
  const controller = useOwned(() => new AgentToolsController({ cell, confirm }));
  // `void` makes the effect return undefined; React would otherwise take the promise for a cleanup
  // function. Depending on the controller, a new one loads anew.
  useEffect(() => void controller.load(), [controller]);
  return controller;
}

function Tools({
  controller,
  agent,
}: {
  controller: AgentToolsController;
  agent: AgentArchiveView;
}) {
  // Called before the early return below, because an agent can become self-managed between two
  // renders and the order of hooks must stay the same.
  const reports = useReports();
  if (toolSelfManaged(agent)) {
    return (
      <ContactsStateZone
        icon={<KelvoLineIcon kind="wrench" size={28} />}
        title="该 Agent 的工具由其宿主自管"
        text="它的宿主在接入时声明了自行管理工具集，启屿不代管其工具白名单，此处无可配置项。"
        top={56}
        data-testid="tools-self"
      />
    );
  }
  const toggle = async (group: AgentToolGroup) => {
    // No outcome means there is nothing to tell, so neither report is shown. Otherwise `failed`
    // alone decides which kind of report carries the message.
    const outcome = await controller.toggle(group);
    if (outcome?.failed) reports.failed(outcome.message);
    else if (outcome) reports.done(outcome.message);
  };
  return (
    <ToolSwitches agent={agent} controller={controller} onToggle={(group) => void toggle(group)} />
  );
}

/** It is on its way, or could not be loaded. */
function NoAgent({ controller }: { controller: AgentToolsController }) {
  const missing = useValue(controller.missing);
  if (missing === 'loading')
    return <AgentCardsSkeleton cards={[5, 3]} label="加载中" data-testid="tools-skeleton" />;
  const offline = missing === 'offline';
  // The key remounts the zone when one kind of failure gives way to another, so nothing kept
  // inside it passes from the first to the second.
  return (
    <ContactsStateZone
      key={missing}
      failed
      icon={<KelvoLineIcon kind={offline ? 'cloudOff' : 'alert'} size={28} />}
      title={offline ? '没能连接到服务器' : '没能载入工具配置'}
      text={offline ? '无法连接服务器，请检查网络后重试。' : '请稍后重试。'}
      top={56}
      onRetry={() => controller.load()}
      data-testid={offline ? 'tools-offline' : 'tools-fail'}
      retryTestId="tools-retry"
    />
  );
}
