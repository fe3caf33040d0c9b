/*
 * Lists the ways from an agent's archive to its work status, memory, tools and prompt. Memory
 * opens by the agent's id, whereas tools and prompt open on the controller's shared cell and set
 * off a quiet refresh of it. Work status needs more: the agent must not be offline or disabled,
 * and a direct channel must be known or found first. When that is not so, the member is told why
 * and stays on this page.
 */
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { usePageStack } from '../../../motion/pages/page_context';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { openWorkStatus } from '../../work/open';
import type { AgentPages } from '../open';
import type { AgentArchiveController } from './agent_archive_controller';
import { agentPresence } from './agent_presence';
import { useOpenDm } from './archive_friend_tile';
import { useOutcomeToast } from './use_outcome_toast';

interface LinksProps {
  controller: AgentArchiveController;
  agent: AgentArchiveView;
  pages: AgentPages;
}

/** The ways to what the agent does, knows and may do. */
export function ArchiveLinks({ controller, agent, pages }: LinksProps) {
  const stack = usePageStack();
  const openWork = useOpenWork(agent);
  const { id: agentId } = agent;
  const { cell } = controller;
  /** For what is rewritten as a whole: of most changes on another device there is no news. */
  const openFresh = (open: AgentPages['openAgentPrompt']) => {
    // Not waited for, so the page opens at once with what the cell holds. The refresh matters
    // because the member is about to edit the whole text or set, and might otherwise start from an
    // outdated one.
    void controller.refreshSilently();
    open(stack, { cell });
  };
  return (
    <KelvoGroupSection title="查看与管理">
      <Link
        kind="activity"
        title="工作状态"
        subtitle="它此刻在做什么、做过什么"
        onClick={() => void openWork()}
      />
      <Link
        kind="brainArc"
        title="记忆"
        subtitle="它在工作中记住的事"
        divided
        onClick={() => pages.openAgentMemory(stack, agentId)}
      />
      <Link
        kind="wrench"
        title="工具"
        subtitle="它能调用的工具与权限"
        divided
        onClick={() => openFresh(pages.openAgentTools)}
      />
      <Link
        kind="fileText"
        title="角色设定"
        subtitle="它的人设与做事规则"
        divided
        onClick={() => openFresh(pages.openAgentPrompt)}
      />
    </KelvoGroupSection>
  );
}

function Link({
  kind,
  divided,
  ...row
}: {
  kind: KelvoLineIconKind;
  title: string;
  subtitle: string;
  divided?: boolean;
  onClick: () => void;
}) {
  // The remaining props go straight to the row; `divided` is renamed, and left out by the first
  // row, which needs no line above it.
  return (
    <KelvoGroupRow
      {...row}
      icon={{ kind, background: 'var(--category-indigo)' }}
      chevron
      topDivider={divided}
      minHeight={64}
    />
  );
}

/** An agent can be watched while its host is there. */
function useOpenWork(agent: AgentArchiveView): () => Promise<void> {
  const presence = useProvider(DataProviders.presenceRepository);
  const stack = usePageStack();
  const openDm = useOpenDm(agent.id);
  const tell = useOutcomeToast();
  return async () => {
    const { id: agentId, name: agentName, dmChannelId } = agent;
    // Asked at the moment of the tap and not while rendering, so the answer is current. The `true`
    // makes it the owner's view, in which hosting that is switched off counts as disabled even if
    // the live status says otherwise.
    const { kind } = agentPresence(agent, presence.agentStatusOf(agentId), true);
    // The kind "idle" is told here as the host being offline, and only the words differ between
    // the two cases. Both end before a channel is looked for, so no chat is created in vain.
    if (kind === 'disabled' || kind === 'idle') {
      const state = kind === 'idle' ? '已离线（宿主机器下班了）' : '已停用（在线服务已关闭）';
      tell({ message: `Agent ${state}，暂无法观测`, failed: true });
      return;
    }
    // The channel known from the archive saves a request. Only without one is it looked up, and
    // that lookup tells of its own failure, so an undefined result ends quietly here.
    const channelId = dmChannelId ?? (await openDm());
    if (channelId) openWorkStatus(stack, { agentId, agentName, channelId, canStop: false });
  };
}
