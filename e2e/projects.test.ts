/*
 * Checks that the project list and the project opened from it stay in step while projects are
 * created, renamed, moved, left or taken away. Changes come either from taps or straight from the
 * world, where the test then tells the page through tellProject or world.push. A change must be
 * made before it is told, so that a page which asks again finds the new state. Faults on the home
 * route let a project's own page fail or lag behind while the list goes on working.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { tellProject } from '../server/projects/telling';
import { journeyApp } from './support/journey_app';
import { tryAgain } from './support/try_again';
import { untilStill } from './support/until_still';

const app = journeyApp();
const home = '/api/projects/:projectId/home';

const chip = (page: Page, tab: string) => page.getByTestId(`project-chip-${tab}`);

async function openTab(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page
    .getByTestId(/^project-row-/)
    .first()
    .waitFor();
}

test('a new project opens by itself, and has its new name everywhere', async () => {
  const page = await app.open();
  await openTab(page);
  await page.getByTestId('project-list-create').tap();
  await page.getByTestId('pf-name').fill('年会筹备');
  // What was typed waits for the member to come back.
  await page.goBack();
  // The first form has to be gone before the second is opened, or the check could read the old
  // field and prove nothing about the kept text.
  await page.getByTestId('pf-name').waitFor({ state: 'detached' });
  await page.getByTestId('project-list-create').tap();
  expect(await page.getByTestId('pf-name').inputValue()).toBe('年会筹备');
  await page.getByRole('button', { name: /^归属企业：./ }).tap();
  // A test id given as a string must match in full, so this picks just the one choice and none
  // with a longer id. The project then shows as 个人项目.
  await page.getByTestId('org-pick-').tap();
  await page.getByTestId('pf-submit').tap();

  await page.getByRole('heading', { name: '年会筹备' }).last().waitFor();
  await page.getByText('个人项目').last().waitFor();
  // A tab is chosen before the renaming, so that there is something which the edit could reset.
  await chip(page, 'members').tap();
  await expect.poll(() => chip(page, 'members').getAttribute('aria-pressed')).toBe('true');

  await page.getByTestId('project-nav-edit').tap();
  await page.getByTestId('pf-name').fill('年会');
  await page.getByTestId('pf-submit').tap();
  await page.getByRole('heading', { name: '年会', exact: true }).last().waitFor();
  // The tab that was open still is.
  expect(await chip(page, 'members').getAttribute('aria-pressed')).toBe('true');
  await page.goBack();
  // The comma directly after the name matters: a row still called 年会筹备 would not match.
  await page.getByRole('button', { name: /^年会，个人项目 · 1 成员/ }).waitFor();
});

test('a task card leads to its project, and to what went wrong if that cannot be loaded', async () => {
  const page = await app.open();
  // Set before the chat is opened, so that the project cannot be loaded when the card is tapped.
  app.server.faults.fail(home, 500);
  await page.locator('[data-row="ch_product"]').tap();
  await page
    .getByRole('button', { name: /查看 Mission 详情/ })
    .last()
    .tap();
  await page.getByText('项目详情没有载入').waitFor();
  await tryAgain(page.getByRole('button', { name: '重试' }), app.server.faults, home);
  await page.getByRole('heading', { name: 'Mission 详情' }).waitFor();
  // The card put two pages on top of the chat: the project at its missions, and the detail above
  // it. One step back therefore lands in the project.
  await page.goBack();
  await expect.poll(() => chip(page, 'missions').getAttribute('aria-pressed')).toBe('true');

  // Deleted, or not for the member any more: found out after the next reconnect.
  app.server.faults.fail(home, 404, { code: 'PROJECT_NOT_FOUND' });
  // Dropping the sockets forces a reconnect, after which the project is loaded again and meets the
  // 404. The project must then close, give back the chat and say why.
  app.server.faults.dropSockets();
  await chip(page, 'missions').waitFor({ state: 'detached' });
  await page.getByPlaceholder('发消息…').waitFor();
  await page.getByText('项目不存在或已不可见').waitFor();
});

test('a project that rises to the top leaves the others where they are read', async () => {
  const { world } = app.server;
  const known = world.projects.get('proj_member');
  if (!known) throw new Error('no such project');
  // Times from 0 to 19 lie far in the past, so these rows come last in the list, with number 19
  // before number 0. When number 0 jumps to the top it passes number 5, which would slip down by
  // one row if the scroll position were not adjusted.
  for (let i = 0; i < 20; i += 1) {
    const id = `proj_old_${i}`;
    world.projects.set(id, {
      ...known,
      id,
      name: `旧项目 ${i}`,
      updatedAt: i,
      channels: new Map(),
    });
  }
  const page = await app.open();
  await openTab(page);
  const read = page.getByTestId('project-row-proj_old_5');
  await read.scrollIntoViewIfNeeded();
  await untilStill(page);
  const before = await read.boundingBox();
  Object.assign(world.projects.get('proj_old_0') ?? {}, { updatedAt: Date.now() });
  tellProject(world, 'proj_old_0', { reason: 'project_updated' });
  const first = page.getByTestId(/^project-row-/).first();
  await expect.poll(() => first.getAttribute('data-testid')).toBe('project-row-proj_old_0');
  await untilStill(page);
  // The whole box is compared, so the row may neither move nor change its size. Both measurements
  // wait until the page is still.
  expect(await read.boundingBox()).toEqual(before);
});

test('on a tablet, a project always stands beside the list', async () => {
  const page = await app.open({ device: 'pad' });
  await openTab(page);
  const rows = page.getByTestId(/^project-row-/);
  // No row has been tapped yet; on a tablet the first project opens by itself.
  await expect.poll(() => rows.first().getAttribute('aria-current')).toBe('true');
  await chip(page, 'localEnv').waitFor();
  await rows.nth(1).tap();
  // The label starts with the name, followed by a full-width comma: "年会，个人项目 · 1 成员" gives "年会".
  const name = (await rows.nth(1).getAttribute('aria-label'))?.split('，')[0] ?? '';
  await page.getByRole('heading', { name }).last().waitFor();
});

test('on a tablet, who is taken out of the project beside the list hears it, who leaves does not', async () => {
  const { world, faults } = app.server;
  const goneText = '项目不存在或已不可见';
  const own = world.projects.get('proj_member');
  const star = world.projects.get('proj_star');
  if (!own || !star) throw new Error('no such project');
  // Its creator could not leave.
  const left = { ...star, creatorId: 'agent_paidan' };
  // The copy shares its members map with the original, and the copy takes the original's place in
  // the world right after.
  left.members.set('usr_demo', { role: 'member', joinedAt: 0 });
  world.projects.set(left.id, left);
  const page = await app.open({ device: 'pad' });
  await openTab(page);
  const row = (id: string) => page.getByTestId(`project-row-${id}`);

  await row(left.id).tap();
  await page.getByRole('heading', { name: left.name }).last().waitFor();
  await chip(page, 'members').tap();
  await page.getByTestId('pj-mb-leave-row').tap();
  // The list is faster than the project itself.
  const letGo = faults.stall(home);
  await page.getByRole('alertdialog').getByRole('button', { name: '退出项目' }).tap();
  await row(left.id).waitFor({ state: 'detached' });
  // The row has gone although the project's own page still waits for its answer. A member who left
  // by choice must not be told that the project has vanished, not even in this gap.
  expect(await page.getByText(goneText).count()).toBe(0);
  letGo();
  // Takes the stall off the route before the next project has to load.
  faults.clear();

  await row(own.id).tap();
  await page.getByRole('heading', { name: own.name }).last().waitFor();
  await chip(page, 'localEnv').waitFor();
  await page.getByRole('button', { name: '新建任务…' }).tap();
  await page.getByTestId('task-create-body').getByRole('textbox').first().fill('写了一半');
  // This stall is not released, so the alert must come without an answer from the project's own
  // route.
  faults.stall(home);
  // The receivers are noted before the member is removed. Taken afterwards, the list would lack
  // usr_demo and the page would hear nothing.
  const told = [...own.members.keys()];
  own.members.delete('usr_demo');
  world.push(told, 'project.changed', { projectId: own.id, reason: 'member_changed' });
  const question = page.getByRole('alertdialog');
  await question.getByText(goneText).waitFor();
  // The form is taken away together with its project, so the alert has to hand back the
  // half-written text.
  await question.getByText('写了一半').waitFor();
  await page.getByTestId('task-create-body').waitFor({ state: 'detached' });
  await question.getByRole('button', { name: '知道了' }).tap();
});
