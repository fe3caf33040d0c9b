/*
 * Lists the agents that have a percentage of their own, each with a pill that returns it to the
 * default, and loads further pages at the end. The state is held by `CompactSettings`; the
 * components read it and call back. A row goes in two steps: a successful revert marks it as
 * leaving, and once it has collapsed `rowGone` takes it out of the list.
 */
import { useRead } from '../../../core/use_value';
import { RowCollapse } from '../../../motion/list/row_collapse';
import type { MyAutoCompactAgentItem } from '../../../protocol/my_settings';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { MeInlinePill } from '../../../widgets/controls/inline_pill';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { MoreTail } from '../../../widgets/rows/more_tail';
import styles from './auto_compact_page.module.css';
import type { CompactSettings } from './compact_settings';

/** The agents with a line of their own, and the way back to the default. */
export function CompactAgents({ settings }: { settings: CompactSettings }) {
  const agents = useRead(settings, (settings) => settings.agents);
  const hasMore = useRead(settings, (settings) => settings.hasMore);
  const moreFailed = useRead(settings, (settings) => settings.moreFailed);
  const reverting = useRead(settings, (settings) => settings.reverting);
  const isOffline = useOfflineGuard();
  const reports = useReports();
  const revert = async (agentId: string) => {
    // One revert runs at a time for the whole list. While one row is busy, a tap on another does
    // nothing, though only the first shows it.
    if (reverting !== undefined || isOffline()) return;
    try {
      // When this resolves the agent is still in `agents`, only marked as leaving. On failure it
      // isn't marked, so the row stays and can be tried again.
      await settings.revert(agentId);
    } catch {
      reports.failed('没改成，请重试');
    }
  };
  // The text for an empty list also needs `hasMore` to be false: the loaded rows may all have been
  // reverted while further pages still hold agents.
  return (
    <div data-testid="ac-agents">
      <KelvoGroupSection title="单独调过的同事">
        {agents.length === 0 && !hasMore && <div className={styles.none}>所有同事都跟随默认</div>}
        {agents.map((agent, index) => (
          <AgentRow
            key={agent.agentId}
            agent={agent}
            first={index === 0}
            settings={settings}
            onRevert={() => void revert(agent.agentId)}
          />
        ))}
      </KelvoGroupSection>
      {hasMore && (
        <div data-testid="ac-agents-tail">
          <MoreTail
            loaded={agents}
            failed={moreFailed}
            onMore={() => void settings.more()}
            onRetry={() => void settings.more()}
          />
        </div>
      )}
    </div>
  );
}

function AgentRow({
  agent: { agentId, name, avatar, autoCompactPct },
  first,
  settings,
  onRevert,
}: {
  agent: MyAutoCompactAgentItem;
  first: boolean;
  settings: CompactSettings;
  onRevert: () => void;
}) {
  const leaving = useRead(settings, (settings) => settings.isLeaving(agentId));
  // `reverting` holds a single id, so at most one row is busy.
  const busy = useRead(settings, (settings) => settings.reverting === agentId);
  const row = (
    <div className={styles.agent}>
      <PersonAvatar person={{ id: agentId, name, avatar, isAgent: true }} size={30} />
      <span className={styles.name}>{name}</span>
      <span className={styles.own}>{autoCompactPct}%</span>
      <MeInlinePill
        label="改回默认"
        busy={busy}
        onClick={onRevert}
        data-testid={`ac-revert-${agentId}`}
      />
    </div>
  );
  // The row has to stay in the list until the collapse is over; taking it out earlier would cut
  // the movement short. When the first row is gone the next one becomes `first` and loses its
  // divider.
  return (
    <RowCollapse leaving={leaving} onGone={() => settings.rowGone(agentId)}>
      {first ? row : <KelvoGroupDivided>{row}</KelvoGroupDivided>}
    </RowCollapse>
  );
}
