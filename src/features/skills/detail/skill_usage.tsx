/*
 * Shows the agents that read one skill, using a paged list that belongs to this component. The
 * list is created with a fetch bound to the skill's folder name, and an effect starts its first
 * read. The rows and the tail both subscribe to that one list: the rows draw its items, while the
 * tail turns its error, loaded and cursor fields into a retry, a loading row, a button for more,
 * or nothing.
 */
import { useEffect, useState } from 'react';
import { formatDateTime } from '../../../core/time_stamp_util';
import { useIsShown } from '../../../core/use_is_shown';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ProjectPagedList } from '../../../data/project_paged_list';
import { ArriveFade } from '../../../motion/arrive_fade';
import type { SkillUsageStatView } from '../../../protocol/skill';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { DividedRows } from '../../../widgets/rows/divided_rows';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { KelvoListTail } from '../../../widgets/rows/list_tail';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import styles from './skill_usage.module.css';

/** Which agents have read the skill, and how often. */
export function SkillUsage({ dirName }: { dirName: string }) {
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  const list = useOwned(
    () =>
      new ProjectPagedList<SkillUsageStatView>({
        reads,
        fetch: (page) => client.pageSkillUsage(dirName, page),
        // One row stands for one agent, so the agent's id identifies an item here and also serves
        // as the React key below.
        idOf: ({ agentId }) => agentId,
      }),
  );
  // `void` drops the promise, because an effect may return only a cleanup function or nothing.
  useEffect(() => void list.ensure(), [list]);
  const agents = useRead(list, (list) => list.items);
  return (
    <div data-testid="skill-detail-usage">
      <KelvoGroupSection title="使用统计">
        <DividedRows>
          {agents.map((agent) => (
            <AgentRow key={agent.agentId} agent={agent} />
          ))}
        </DividedRows>
        <Tail list={list} />
      </KelvoGroupSection>
    </div>
  );
}

function AgentRow({
  agent: { agentId, agentName, readCount, lastReadAtMs },
}: {
  agent: SkillUsageStatView;
}) {
  const name = agentName ?? agentId;
  return (
    <div className={styles.agent}>
      <PersonAvatar person={{ id: agentId, name, isAgent: true }} size={30} />
      <span className={styles.name}>{name}</span>
      <span className={styles.reads}>{`${readCount} 次 · ${formatDateTime(lastReadAtMs)}`}</span>
    </div>
  );
}

/**
 * The order of the checks matters: a failure wins over the loading row, so a first read that fails
 * offers a retry instead of loading forever.
 */
function Tail({ list }: { list: ProjectPagedList<SkillUsageStatView> }) {
  const loaded = useRead(list, (list) => list.loaded);
  const failed = useRead(list, (list) => list.error !== undefined);
  const hasMore = useRead(list, (list) => list.nextCursor !== undefined);
  const loadingMore = useRead(list, (list) => list.loadingMore);
  // Hides the failure while a retry runs. If nothing was loaded before, the loading row takes its
  // place until the refresh settles.
  const [retrying, setRetrying] = useState(false);
  const isShown = useIsShown();
  const retry = async () => {
    setRetrying(true);
    await list.refresh();
    // The refresh can outlast this component, so the flag is reset only while it is still shown.
    if (isShown()) setRetrying(false);
  };
  if (failed && !retrying) return <KelvoListTail failed onRetry={() => void retry()} />;
  if (!loaded) {
    return (
      <div className={styles.loading}>
        <ArriveFade grace>
          <ProjectLaneLoadingRow label="正在载入使用统计…" />
        </ArriveFade>
      </div>
    );
  }
  // No cursor means the last page is in, so there is nothing left to ask for.
  if (!hasMore) return null;
  return (
    <ProjectLaneMore
      label="展开更多"
      failText="没有取到更多使用统计，请检查网络后重试"
      busy={loadingMore}
      onMore={() => list.more()}
      data-testid="skill-detail-usage-more"
    />
  );
}
