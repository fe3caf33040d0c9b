import { expect, test } from 'vitest';
import { KelvoAlertFrame } from './alert_frame';
import { showOverlayApp } from './overlay_test_app';

test.each([
  ['side by side as given', ['稍后', '更新!'], [['稍后', '更新!']]],
  [
    'the primary one on top when a label is too long',
    ['稍后', '现在下载并安装!'],
    [['现在下载并安装!'], ['稍后']],
  ],
  ['the same, given first', ['现在下载并安装!', '稍后'], [['现在下载并安装!'], ['稍后']]],
  ['three in a stack', ['甲', '乙!', '丙'], [['乙!'], ['甲'], ['丙']]],
])('buttons: %s', async (_, labels, rows) => {
  const actions = labels.map((label) => ({
    label,
    primary: label.endsWith('!'),
    onClick: () => {},
  }));
  const { screen } = await showOverlayApp(<KelvoAlertFrame title="更新" actions={actions} />);
  const buttons = screen
    .getByRole('button')
    .elements()
    .map((button) => ({
      label: button.textContent,
      box: button.getBoundingClientRect(),
    }));
  buttons.sort((a, b) => a.box.top - b.box.top || a.box.left - b.box.left);
  const tops = [...new Set(buttons.map(({ box }) => Math.round(box.top)))];
  const seen = tops.map((top) => buttons.filter(({ box }) => Math.round(box.top) === top));
  expect(seen.map((row) => row.map(({ label }) => label))).toEqual(rows);
  expect(new Set(buttons.map(({ box }) => Math.round(box.width))).size).toBe(1);
});
