/*
 * Shows the present status filter, the number of tasks under it, a loader while tasks are awaited,
 * and the switch between views. Filter and view are read from `choice.look` and not kept here: the
 * menu and the switch send their change through `onSelect`, and the toolbar shows it once `look`
 * has it.
 */
import { useValue } from '../../../core/use_value';
import { useBusyGrace } from '../../../motion/busy_grace';
import { ContentSwap } from '../../../motion/content_swap';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { ProjectPopupButton, useProjectPopupMenu } from '../menus/project_popup_menu';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import type { ProjectTaskChoice, TaskLook } from './project_task_choice';
import { ProjectTaskSegmented } from './project_task_segmented';
import { filterLabels, statusMenuOf } from './project_task_status_menu';
import styles from './project_task_toolbar.module.css';

/** Which tasks are shown, how many they are, and in what form. */
export function ProjectTaskToolbar({
  choice,
  counts,
  busy,
  onSelect,
  'data-testid': testId,
}: {
  choice: ProjectTaskChoice;
  counts: ProjectTaskCounts;
  /** The tasks for the present choice are on their way. */
  busy: boolean;
  /**
   * Gets just the field that changes, `{ filter }` from the menu or `{ view }` from the switch, so
   * the receiver has to keep the other one as it is.
   */
  onSelect: (change: Partial<TaskLook>) => void;
  'data-testid': string;
}) {
  const { filter, view } = useValue(choice.look);
  const openMenu = useProjectPopupMenu();
  const spins = useBusyGrace(busy);
  // The finished text is also the swap key below, so a new number or another filter swaps the
  // content, while a render that gives the same text keeps it.
  const count = countText(filter, counts);
  const chooseFilter = async (button: Element) => {
    // The menu is built on the tap, from the counts and filter of the latest render.
    const chosen = await openMenu(button, statusMenuOf(counts, filter));
    // Without a choice from the menu the filter stays as it was.
    if (chosen) onSelect({ filter: chosen });
  };
  return (
    <div className={styles.toolbar} data-testid={testId}>
      <ProjectPopupButton
        label="状态"
        value={filterLabels[filter]}
        semanticLabel={`按状态筛选：${filterLabels[filter]}`}
        alert={filter === 'alert'}
        onTap={(button) => void chooseFilter(button)}
      />
      <div className={styles.count}>
        <ContentSwap swapKey={count} className={styles.counts}>
          <i />
          {count}
        </ContentSwap>
      </div>
      {spins && (
        <span className={styles.busy}>
          <KelvoSpinLoader size={14} />
        </span>
      )}
      <ProjectTaskSegmented mode={view} onSelect={(mode) => onSelect({ view: mode })} />
    </div>
  );
}

/** Without room for all of it, it is cut at a space: no number is cut. */
function countText(
  filter: ProjectTaskLogic.ProjectTaskStatusFilter,
  counts: ProjectTaskCounts,
): string {
  const total = ProjectTaskLogic.countOf(counts, 'all');
  if (filter === 'all') return `${total} 项`;
  // With 3 of 12 tasks this gives "3 / 12 项". The space after the slash does not break, which
  // keeps the slash with the total; a line can break before the slash or before "项".
  return `${ProjectTaskLogic.countOf(counts, filter)} /\u00a0${total} 项`;
}
