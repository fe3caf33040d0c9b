import { useEffect, useRef, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { type ProjectLaneState, rowIn } from '../../../data/projects/lanes/lane_state';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTabSlot } from '../detail/project_tab_slot';
import { createdTask } from './created_task';
import { stageHeadHeight } from './stage_head';

/** Brings a task into sight that the member has just created, if it comes to stand among those of `state`. */
export function useCreatedTask(state: ProjectLaneState, slot: ProjectTabSlot): void {
  const created = useProvider(createdTask);
  const task = useValue(created);
  // What was created before the board was there is no news.
  const [old] = useState(task);
  const missed = useRef<ProjectTaskView>(undefined);
  useEffect(() => {
    if (!task) return;
    if (task === old) {
      created.value = undefined;
      return;
    }
    const isThere = rowIn(state, task.taskId) !== undefined;
    if (!isThere && (state.loading || missed.current !== task)) {
      missed.current = task;
      return;
    }
    created.value = undefined;
    const row = `[data-row$=":${CSS.escape(task.taskId)}"]`;
    const target = isThere && slot.scroller?.querySelector(row);
    if (target) void slot.reveal(target, stageHeadHeight);
  }, [created, task, old, state, slot]);
}
