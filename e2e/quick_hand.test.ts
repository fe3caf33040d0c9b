/*
 * Checks that hurried or slow fingers do just what was meant: a double tap opens a thing once
 * without touching what has opened or what lies beneath, and a long press holds on to its row when
 * the rows shift. Touches are sent at a low level, because an ordinary tap would wait for the page
 * to settle and hide the very case under test. The place is measured first and then used
 * unchanged, whatever appears there meanwhile.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { finger } from './support/finger';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

/** A finger taps twice on one place. The taps carry their own times, so a busy machine does not part them. */
async function doubleTap(page: Page, opener: Locator): Promise<void> {
  // A trial runs the checks of a tap without tapping, so the box is measured when the opener is
  // visible and at rest.
  await opener.tap({ trial: true });
  const { x, y, width, height } = (await opener.boundingBox()) ?? expect.unreachable();
  const devtools = await page.context().newCDPSession(page);
  const start = Date.now() / 1000;
  // The second tap starts 0.15 seconds after the first, and each lasts 0.05: down at 0, up at
  // 0.05, down at 0.15, up at 0.20. Both go to the same point, even if a new page already covers
  // it.
  for (const after of [0, 0.15]) {
    const at = { x: x + width / 2, y: y + height / 2 };
    await devtools.send('Input.dispatchTouchEvent', {
      type: 'touchStart',
      touchPoints: [at],
      timestamp: start + after,
    });
    await devtools.send('Input.dispatchTouchEvent', {
      type: 'touchEnd',
      touchPoints: [],
      timestamp: start + after + 0.05,
    });
  }
}

test('two quick taps open one page, one sheet, one alert, and touch nothing on it or beneath', async () => {
  const page = await app.open();
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await doubleTap(page, page.getByTestId('me-row-skills'));
  await page.getByRole('region', { name: '技能管理' }).waitFor();
  await page.getByRole('button', { name: '返回' }).tap();

  await doubleTap(page, page.getByRole('button', { name: '编辑资料' }));
  const sheet = page.getByRole('dialog', { name: '编辑资料' });
  // Closing is done twice as well, since the second tap falls where the sheet has just been and
  // could hit the page beneath.
  await doubleTap(page, sheet.getByRole('button', { name: '关闭' }));
  await sheet.waitFor({ state: 'detached' });

  await doubleTap(page, page.getByRole('button', { name: '退出登录' }));
  // The alert must still be standing after the double tap, and a single 取消 must be enough to close
  // it.
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).tap();
});

test('two quick taps open one menu, and a list of people without choosing any', async () => {
  const task = [...app.server.world.tasks.values()].find(
    ({ title }) => title === '把公开信发给老用户',
  );
  const page = await app.open();
  await page.locator('[data-row="ch_product"]').tap();
  await doubleTap(page, page.getByRole('button', { name: '附件' }));
  await page.getByRole('button', { name: '拍照' }).waitFor();
  // One step back closes the menu, the next one leaves the chat.
  await page.goBack();
  await page.goBack();

  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${task?.projectId}`).tap();
  await page.getByTestId('task-toolbar').getByTestId('task-seg-list').tap();
  await page.getByTestId(`row:${task?.taskId}`).tap();
  await doubleTap(page, page.getByTestId('task-strip-assignee'));
  await page.getByRole('radio', { name: /^小满/ }).waitFor();
  // Had the second tap reached the list, it could have chosen somebody; the assignee in the world
  // must be the one from before.
  expect(task?.assigneeId).toBe('agent_aqi');
});

test('a tap opens the page it was meant for, also when the rows move meanwhile', async () => {
  const { faults, world } = app.server;
  world.user('usr_demo').signature = '';
  // Does nothing until prepare puts the real release in its place.
  let deliver = () => {};
  const page = await app.open({
    prepare: () => {
      // Written on another device.
      world.user('usr_demo').signature = '慢慢来';
      // The member's record is held back once, so the page first draws its rows without the
      // signature. deliver lets it through while the finger is down, and the rows move.
      deliver = faults.hold('GET /api/users/:userId', 1);
    },
  });
  await page.getByRole('button', { name: '我', exact: true }).tap();
  const row = page.getByTestId('me-row-models');
  await row.tap({ trial: true });
  const { x, y } = (await row.boundingBox()) ?? expect.unreachable();
  const { down, up } = await finger(page);
  // Only 4 pixels below the upper edge of the row, so that even a small shift downwards puts
  // another row under the finger before it is lifted.
  await down(x + 60, y + 4);
  deliver();
  await page.getByText('慢慢来').waitFor();
  // Longer than the rows need to their new places.
  await page.waitForTimeout(400);
  await up();
  await page.getByRole('region', { name: '模型管理' }).waitFor();
});
