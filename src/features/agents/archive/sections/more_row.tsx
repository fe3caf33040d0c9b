/*
 * Draws the row that fetches the next page while the list has a cursor, and nothing once the
 * cursor is gone; the list's own flag marks the row as busy.
 */
import { useRead } from '../../../../core/use_value';
import type { ProjectPagedList } from '../../../../data/project_paged_list';
import { ProjectLaneMore } from '../../../../widgets/rows/project_lane_more';

/** Asks for the next page of a list that has one. */
export function MoreRow<T>({ list, failText }: { list: ProjectPagedList<T>; failText: string }) {
  const hasMore = useRead(list, (list) => list.nextCursor !== undefined);
  const busy = useRead(list, (list) => list.loadingMore);
  if (!hasMore) return null;
  return (
    <ProjectLaneMore label="展开更多" failText={failText} busy={busy} onMore={() => list.more()} />
  );
}
