import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { noUpdate } from '../../../data/update/app_update_state';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { MeUpdateRow } from './update_row';
import { updateTail } from './update_tail';

const offered = { ...noUpdate, offer: { version: '0.2.0', forced: false, url: undefined } };

test.each([
  [noUpdate, '', false],
  [offered, 'v0.2.0', true],
  [{ ...offered, phase: 'failed' }, 'v0.2.0', true],
  [{ ...offered, phase: 'running', received: 1_048_576, total: 4_194_304 }, '25%', false],
  [{ ...offered, phase: 'running', received: 9 }, '', false],
  [{ ...offered, phase: 'done' }, '待安装', true],
] as const)('of %o the row shows "%s"', (state, text, dot) => {
  expect(updateTail(state, true)).toEqual({ text, dot });
});

test('a check says for a moment that there is nothing newer, a failed one why', async () => {
  const answers = ['none', 'failed'] as const;
  let checks = 0;
  const center = Object.assign(new ValueNotifier(noUpdate), {
    rowTap: async () => answers[checks++],
  });
  const { screen, toast } = await showOverlayApp(<MeUpdateRow center={center} />);
  const row = screen.getByTestId('me-row-update').getByRole('button');
  await row.click();
  await expect.element(row).toHaveTextContent(/Up to Date|已是最新/);
  await expect.element(row).not.toHaveTextContent(/Up to Date|已是最新/);
  await row.click();
  await expect.poll(() => toast.pill.value?.toast.failed).toBe(true);
});
