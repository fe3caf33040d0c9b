/*
 * Shows the run settings of a NewTaskForm and writes them straight back to it. Each value is read
 * from the form's notifier and set there by its row, so a pick redraws the row through the form
 * and there is no second copy to keep in step. Parallel and limit share a row that opens a menu;
 * the hold is a plain switch.
 */
import { useRef } from 'react';
import { useValue } from '../../../core/use_value';
import * as ProjectSwarmMarks from '../../../widgets/cards/project_swarm_marks';
import * as KeyboardSettle from '../../../widgets/keyboard/keyboard_settle';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { type ProjectPopupMenu, useProjectPopupMenu } from '../menus/project_popup_menu';
import * as ProjectLimitRule from '../rules/project_limit_rule';
import type { NewTaskForm } from './new_task_form';

/**
 * Stands for a missing limit inside the menu, where undefined already means that nothing was
 * picked.
 */
const noLimit = 0;

/** How the task runs. */
export function NewTaskChoices({ form }: { form: NewTaskForm }) {
  // These decide which rows exist and are read without a subscription, so a change of them alone
  // does not redraw the section.
  const { offersLimit, offersHold } = form;
  const parallel = useValue(form.parallel);
  const limitMinutes = useValue(form.limitMinutes);
  const holds = useValue(form.holdAfterDone);
  return (
    <KelvoGroupSection
      footer={
        offersHold && (
          <span data-testid="task-create-hold-foot">
            做完后，依赖它的单先不开工，等你看过再放行
          </span>
        )
      }
    >
      <MenuRow
        menu={{
          label: '并行',
          current: parallel,
          items: [
            { value: false, label: '默认（独占）', testId: 'task-create-parallel-follow' },
            { value: true, label: '可并行', testId: 'task-create-parallel-parallel' },
          ],
        }}
        data-testid="task-create-parallel"
        onPick={(value) => {
          form.parallel.value = value;
        }}
      />
      {offersLimit && (
        <MenuRow
          topDivider
          menu={{
            label: '上限',
            head: '只算在干活的时间，到了不会自动停',
            current: limitMinutes ?? noLimit,
            items: ProjectLimitRule.limitChoices.map((minutes) => ({
              value: minutes ?? noLimit,
              label: ProjectLimitRule.value(minutes),
              testId: `task-create-limit-${minutes ?? 'none'}`,
            })),
          }}
          data-testid="task-create-limit"
          onPick={(minutes) => {
            // Undoes the mapping of the menu items: 0 becomes undefined in the form, while 30
            // stays 30.
            form.limitMinutes.value = minutes === noLimit ? undefined : minutes;
          }}
        />
      )}
      {offersHold && (
        <KelvoGroupRow
          topDivider
          title="做完先停"
          switchValue={holds}
          data-testid="task-create-hold"
          onClick={() => {
            form.holdAfterDone.value = !holds;
          }}
        />
      )}
    </KelvoGroupSection>
  );
}

/** Shows what the menu stands at, and opens it. */
function MenuRow<T>({
  menu,
  topDivider = false,
  onPick,
  'data-testid': testId,
}: {
  /**
   * `current` must be identical to the value of one item, or the row shows no label.
   */
  menu: ProjectPopupMenu<T>;
  topDivider?: boolean;
  onPick: (value: T) => void;
  'data-testid': string;
}) {
  const openMenu = useProjectPopupMenu();
  const { metrics } = useOverlayHost();
  // Wraps the value and not the whole row, so the menu is placed by the value.
  const anchor = useRef<HTMLDivElement>(null);
  const open = async () => {
    // Comes before the menu, so that the anchor is handed over after the wait for the keyboard and
    // not in a layout that is still moving.
    await KeyboardSettle.down(metrics);
    // The row may have been unmounted during that wait.
    if (!anchor.current) return;
    const picked = await openMenu(anchor.current, menu);
    // Compared with undefined and not tested for truth, because false and 0 are real picks here.
    if (picked !== undefined) onPick(picked);
  };
  const { label } = menu.items.find(({ value }) => value === menu.current) ?? { label: '' };
  return (
    <KelvoGroupRow
      topDivider={topDivider}
      title={menu.label}
      value={
        <div ref={anchor}>
          <ProjectSwarmMarks.PickValue text={label} />
        </div>
      }
      data-testid={testId}
      onClick={() => void open()}
    />
  );
}
