/*
 * Checks that the reports a component took from the hook go on working after that component has
 * unmounted, and fall silent once its page is popped. The row hands them to a mock and then
 * removes itself, so the test can call them by hand at both moments.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { showOverlayApp } from './overlay_test_app';
import { type Reports, useReports } from './use_reports';

/** Leaves with the tap, and gives its way to tell to whoever waits for an answer. */
function Row({ onAsk }: { onAsk: (reports: Reports) => void }) {
  const [asked, setAsked] = useState(false);
  return asked ? <p>没有了</p> : <Ask onAsk={onAsk} onGone={() => setAsked(true)} />;
}

function Ask({ onAsk, onGone }: { onAsk: (reports: Reports) => void; onGone: () => void }) {
  const reports = useReports();
  const ask = () => {
    onAsk(reports);
    onGone();
  };
  return (
    <button type="button" onClick={ask}>
      申请
    </button>
  );
}

test('an outcome is told though its row has gone, but not once the page has', async () => {
  const { screen, stack, toast } = await showOverlayApp();
  const onAsk = vi.fn<(reports: Reports) => void>();
  const page = stack.open(MotionRoutes.push(() => <Row onAsk={onAsk} />));
  await screen.getByRole('button', { name: '申请' }).click();
  await expect.element(screen.getByText('没有了')).toBeVisible();
  const [reports] = onAsk.mock.lastCall ?? [];
  reports?.done('申请已发送');
  expect(toast.pill.value?.toast).toMatchObject({ icon: 'ok', text: '申请已发送' });

  // Clears the first toast, so that the undefined below can only mean that `failed` showed
  // nothing.
  toast.dismiss();
  page.pop();
  await expect.element(screen.getByText('没有了')).not.toBeInTheDocument();
  reports?.failed('操作失败');
  expect(toast.pill.value).toBeUndefined();
});
