/*
 * Draws the resources of a task in one of two modes: held by it, or waited for. The flag `held`
 * picks the title, the wording of the time span and what the last row offers, so the two modes
 * cannot mix. The rows come from `useRowLeave` and not straight from the items, which lets a
 * removed one collapse before it goes.
 */
import { useState } from 'react';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import { useRowLeave } from '../../../../motion/list/row_leave';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import { useElapsed } from '../../clock/use_elapsed';
import * as ProjectResourceRule from '../../rules/project_resource_rule';
import type { TaskResource, TaskResources } from '../task_section_data';
import { TaskActRow } from './task_act_row';
import { TaskGroup } from './task_group';

/** What the task keeps others from using, or waits for itself. */
export function TaskResourceSection({
  resources: { held, items, since, canAct },
  busy,
  onOpen,
  onAct,
}: {
  resources: TaskResources;
  busy: boolean;
  onOpen: (taskId: string) => void;
  /** Releases them, or stops waiting. */
  onAct: () => void;
}) {
  const ms = useElapsed(since === undefined ? undefined : { workedAt: since });
  const spanText = held ? ProjectResourceRule.heldFor : ProjectResourceRule.waitFor;
  // Names serve as keys, so they must be unique within the list. A leaving row is still in `shown`
  // until its collapse reports back through `done`, while the heading already counts without it.
  const { shown, done } = useRowLeave(items, ({ name }) => name);
  // The items of the first render, kept unchanged on purpose. A row is born only if its name is
  // not among them: with a at first and a, b later, b counts as born and a does not, so the rows
  // that were there from the start do not all open at once.
  const [first] = useState(items);
  return (
    <TaskGroup
      title={held ? '占用' : '在等资源'}
      count={items.length}
      trailing={ms === undefined ? undefined : spanText(ms)}
      testId="task-res"
    >
      {shown.map(({ key, row, leaving }, index) => (
        <RowCollapse
          key={key}
          born={first.every(({ name }) => name !== key)}
          leaving={leaving}
          onGone={() => done(key)}
        >
          <ResourceRow resource={row} held={held} topDivider={index > 0} onOpen={onOpen} />
        </RowCollapse>
      ))}
      {canAct && (
        <TaskActRow
          icon={held ? 'undo' : 'circlePlay'}
          label={held ? '释放资源' : '不等了，继续做'}
          busy={busy}
          data-testid="task-res-act"
          onClick={onAct}
        />
      )}
    </TaskGroup>
  );
}

function ResourceRow({
  resource: { name, holder },
  held,
  topDivider,
  onOpen,
}: {
  resource: TaskResource;
  held: boolean;
  topDivider: boolean;
  onOpen: (taskId: string) => void;
}) {
  // Matters only for a resource that is waited for, as a held one shows no value. Without a holder
  // the text is muted and the row has neither chevron nor press, since there is no task to open.
  const value = holder ? ProjectResourceRule.heldBy(holder.title) : '空着，正在分配';
  return (
    <KelvoGroupRow
      data-testid={`task-res-${name}`}
      topDivider={topDivider}
      leading={<KelvoLineIcon kind="keyRound" size={16} />}
      title={name}
      value={held ? undefined : value}
      valueMuted={!holder}
      chevron={holder !== undefined}
      onClick={holder && (() => onOpen(holder.taskId))}
    />
  );
}
