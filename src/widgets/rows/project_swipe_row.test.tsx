/*
 * Checks that the action of a row runs only while its key is missing from the shared `busyRows`.
 * The test plays the list's part: its `onAction` puts the row into the set, and emptying the set
 * later lets the action run again.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import { MotionReduceScope } from '../../motion/motion_scope';
import { ProjectSwipeRow } from './project_swipe_row';

test('the action of a row runs once at a time, also without a swipe', async () => {
  const openRow = new ValueNotifier<string | undefined>(undefined);
  const busyRows = new ValueNotifier<ReadonlySet<string>>(new Set());
  const onAction = vi.fn(() => {
    busyRows.value = new Set(['a']);
  });
  const screen = await render(
    <MotionReduceScope reduce>
      <ProjectSwipeRow
        id="a"
        label="移出"
        spoken="移出周宁"
        busySpoken="正在移出"
        openRow={openRow}
        busyRows={busyRows}
        onAction={onAction}
      >
        <div style={{ height: 64 }}>周宁</div>
      </ProjectSwipeRow>
    </MotionReduceScope>,
  );
  // The row is closed, so the swipe's own button isn't rendered and this name finds the unseen
  // one.
  const action = screen.getByRole('button', { name: '移出周宁' }).element() as HTMLElement;
  action.click();
  // Both clicks come in one go, before React need have rendered the busy state; the handler reads
  // `busyRows.value` itself, which the first click has already changed.
  action.click();
  expect(onAction).toHaveBeenCalledOnce();
  busyRows.value = new Set();
  action.click();
  expect(onAction).toHaveBeenCalledTimes(2);
});
