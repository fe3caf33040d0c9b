import { useRead } from '../../../core/use_value';
import type { ProjectPagedList } from '../../../data/project_paged_list';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import { KelvoListTail } from '../../../widgets/rows/list_tail';
import { gridHeightOf } from './chat_detail_member_grid';
import styles from './chat_detail_member_grid.module.css';

/** Keeps the room for a group's members while they are on their way, or offers another try. */
export function MembersToCome({
  pages,
  count,
}: {
  pages: ProjectPagedList<ChannelMemberLite>;
  count: number;
}) {
  const hasFailed = useRead(pages, (pages) => pages.error !== undefined && !pages.loading);
  return (
    <div className={styles.toCome} style={{ height: gridHeightOf(count) }}>
      {hasFailed && <KelvoListTail failed onRetry={() => void pages.refresh()} />}
    </div>
  );
}
