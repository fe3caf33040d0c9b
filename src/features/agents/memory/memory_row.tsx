/*
 * Draws one memory as a row that can be swiped and deleted. The swipe's action asks for
 * confirmation and then calls the controller; once the id is in the controller's deleted set, the
 * row collapses, and only when that has ended is the entry taken out of the pages. Rows share the
 * open row and the pages through MemoryList, so each can tell whether it is the open one.
 */
import type { ValueNotifier } from '../../../core/notifier';
import { formatDateTime } from '../../../core/time_stamp_util';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { RowCollapse } from '../../../motion/list/row_collapse';
import type { MemoryEntryView } from '../../../protocol/memory';
import type { KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../widgets/overlays/use_reports';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { ProjectSwipeRow } from '../../../widgets/rows/project_swipe_row';
import { type AgentMemoryController, labelOf } from './agent_memory_controller';
import type { MemoryPages } from './memory_pages';
import { MemoryText } from './memory_text';

/** What all rows share. */
export interface MemoryList {
  readonly controller: AgentMemoryController;
  readonly pages: MemoryPages<MemoryEntryView>;
  /** One at most stands open. */
  readonly openRow: ValueNotifier<string | undefined>;
}

/** A swipe to the left shows how to delete it. */
export function MemoryRow({
  entry,
  list: { controller, pages, openRow },
  divided,
  leavesAlone,
}: {
  entry: MemoryEntryView;
  list: MemoryList;
  divided: boolean;
  /** Else its day goes with it. */
  leavesAlone: boolean;
}) {
  const { id } = entry;
  const { deleted } = controller;
  // The entry is still in the pages while it collapses, so a deleted memory goes on rendering for
  // a while.
  const isDeleted = useRead(deleted, (deleted) => deleted.value.has(id));
  const overlays = useOverlays();
  const reports = useReports();
  const isShown = useIsShown();
  const forget = async () => {
    const agreed = await overlays.confirmDanger({
      title: '删除这条记忆？',
      message: '删除后该 Agent 将不再记得这条内容，此操作不可撤销。',
      confirmLabel: '删除',
    });
    // The view may have gone while the question stood open, so a yes counts only if it is still
    // shown. Otherwise failure stays undefined, just as after a no, and the row merely closes.
    const failure = agreed && isShown() ? await controller.delete(id) : undefined;
    // Another row may have been opened during the waits, and that one must stay open.
    if (openRow.value === id) openRow.value = undefined;
    if (failure) reports.failed(failure);
  };
  const row = (
    <ProjectSwipeRow
      id={id}
      label="删除"
      spoken="删除这条记忆…"
      busySpoken="正在删除"
      openRow={openRow}
      busyRows={controller.deleting}
      onAction={() => void forget()}
    >
      <Memory entry={entry} controller={controller} />
    </ProjectSwipeRow>
  );
  // The only memory of a day doesn't collapse by itself, since the day around it does so and
  // removes it. Removing the entry before onGone would take the row away without any motion.
  return (
    <RowCollapse leaving={isDeleted && leavesAlone} onGone={() => pages.remove(id)}>
      {divided ? <KelvoGroupDivided>{row}</KelvoGroupDivided> : row}
    </RowCollapse>
  );
}

interface Category {
  readonly label: string;
  readonly icon: KelvoLineIconKind;
  readonly tint: string;
}

/**
 * Keyed by the category as the host sends it; others get the fallback built in Memory.
 */
const categories: Readonly<Record<string, Category>> = {
  person_insight: { label: '人物洞察', icon: 'user', tint: 'var(--category-orange)' },
  episodic: { label: '情景记忆', icon: 'msgCircle', tint: 'var(--category-cyan)' },
  domain_fact: { label: '领域事实', icon: 'book', tint: 'var(--category-teal)' },
  work_method: { label: '工作方法', icon: 'bulb', tint: 'var(--category-indigo)' },
};

function Memory({
  entry: { content, createdAt, category = '', aboutUserId, sourceChannelName },
  controller,
}: {
  entry: MemoryEntryView;
  controller: AgentMemoryController;
}) {
  const about = useAbout(controller, aboutUserId);
  const source = sourceChannelName && `来自「${sourceChannelName}」`;
  // A category that the table lacks is shown by its raw name, and a missing or empty one as a
  // plain memory.
  const other: Category = { label: category || '记忆', icon: 'brainArc', tint: 'var(--grey)' };
  // The short time is cut out by position: from '2031-04-05 09:30:00', slice(11, 16) takes
  // '09:30'. The row thus depends on the layout that formatDateTime gives.
  const full = formatDateTime(createdAt);
  return (
    <MemoryText
      {...(categories[category] ?? other)}
      text={content}
      details={[about, source].filter(Boolean).join(' · ')}
      time={{ short: full.slice(11, 16), full }}
    />
  );
}

/** The name may come later than the memory. */
function useAbout(controller: AgentMemoryController, userId = ''): string | undefined {
  const contacts = useProvider(DataProviders.contactsRepository);
  const name = useRead(contacts.changes, () => userId && contacts.nameOf(userId));
  const candidate = useValue(controller.candidates)?.find(({ id }) => id === userId);
  // Comes after the hooks, as React needs the same hooks in the same order at each render.
  if (!userId) return undefined;
  // The contact's name wins, then the candidate's, then the bare id: 'u7', known to neither, is
  // labelled as 'u7'.
  const { isAgent = false, name: ownName = userId } = candidate ?? {};
  return `关于 ${labelOf({ name: name || ownName, isAgent })}`;
}
