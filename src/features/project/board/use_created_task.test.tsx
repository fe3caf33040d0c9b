/*
 * Runs `useCreatedTask` against a hand-made lane state and slot, and sets the created task once
 * before the hook mounts and once after. Both times the value must be cleared, but only the second
 * may scroll to a row.
 */
import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import { laneRows, newLaneState } from '../../../data/projects/lanes/lane_state';
import { sampleTask } from '../cards/sample_tasks';
import type { ProjectTabSlot } from '../detail/project_tab_slot';
import { createdTask } from './created_task';
import { useCreatedTask } from './use_created_task';

test('a board shows the task that was just created, but not one from before it opened', async () => {
  const container = new ProviderContainer();
  const created = container.get(createdTask);
  // Both tasks are in the lane and both have a row, so only the time of creation can make the
  // difference.
  const [before, next] = [sampleTask({ taskId: 'before' }), sampleTask({ taskId: 'next' })];
  const state = {
    ...newLaneState({ view: 'list' }),
    lanes: [laneRows({ key: 'todo', rows: [before, next] })],
  };
  const scroller = document.createElement('div');
  scroller.innerHTML = '<p data-row="todo:before"></p><p data-row="todo:next"></p>';
  const reveal = vi.fn();
  // Has just the two members of the slot that the hook uses.
  const slot = { scroller, reveal } as Partial<ProjectTabSlot> as ProjectTabSlot;

  created.value = before;
  const { act } = await renderHook(() => useCreatedTask(state, slot), {
    // The hook must get the same container, or it would watch another `createdTask` than the one
    // set here.
    wrapper: ({ children }) => <ContainerContext value={container}>{children}</ContainerContext>,
  });
  expect(created.value).toBeUndefined();
  expect(reveal).not.toHaveBeenCalled();

  await act(() => {
    created.value = next;
  });
  expect(created.value).toBeUndefined();
  // `lastChild` is the row of "next"; the number is the room asked for above it.
  expect(reveal).toHaveBeenCalledExactlyOnceWith(scroller.lastChild, expect.any(Number));
});
