/*
 * Walks a member through the tabs of one project in a browser and checks the outcome both on the
 * page and in the server's world. The page is driven by taps and typing, while app.server.world is
 * read or changed directly and app.server.faults makes single routes fail, stall or lose their
 * answers. openTab opens a page and lets enter do the walk; after a reload a test calls enter
 * itself. A fault has to be set before the step that should meet it, and the edits under test have
 * to be typed before the other side changes the same text.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { answer, ask, complete, newTask } from '../server/projects/task_changes';
import { tellTask } from '../server/projects/telling';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();

const projectId = 'proj_member';

/**
 * Looks the project up again on each call, so a check after a save reads what the world holds by
 * then, even if the save put a new object in the map. Throwing on a missing project lets the
 * callers use its fields without a test for undefined.
 */
function project() {
  const found = app.server.world.projects.get(projectId);
  if (!found) throw new Error('the world has no such project');
  return found;
}

async function openTab(tab: string, options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await enter(page, tab);
  return page;
}

/**
 * Kept apart from openTab because a reload keeps the page but loses the way into the project: the
 * test then walks it again on the same page, where the unsaved text should still be found.
 */
async function enter(page: Page, tab: string): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${projectId}`).tap();
  await page.getByTestId(`project-chip-${tab}`).tap();
}

test('a text that could not be read is told; one that could not be saved survives a reload', async () => {
  // Set before the page opens, since the project is read on the way in.
  app.server.faults.fail('GET /api/projects/:projectId', 503);
  const page = await openTab('background');
  await page.getByText('项目背景没能读取').waitFor();
  app.server.faults.clear();
  await page.getByTestId('doc-edit').tap();
  const field = page.getByTestId('pte-input');
  // Nobody has tapped the field, so the editor has to take the focus by itself.
  await expect.poll(() => field.evaluate((input) => input === document.activeElement)).toBe(true);
  await field.fill('## 新的目标\n\n续费只要一步');
  app.server.faults.fail('PATCH /api/projects/:projectId', 503);
  await page.getByTestId('pte-save').tap();
  await page.getByText('没能保存项目背景，请检查网络后重试').waitFor();
  await page.reload();
  // The PATCH goes on failing until the reload is over, so the text cannot have reached the server
  // on the way out. What the editor shows later was kept by the page.
  app.server.faults.clear();

  await enter(page, 'background');
  // The old heading shows that the project still has its old text; the new one exists only as a
  // draft, which the editor brings back below.
  await page.getByRole('heading', { name: '为什么做' }).waitFor();
  await page.getByTestId('doc-edit').tap();
  await expect.poll(() => field.inputValue()).toBe('## 新的目标\n\n续费只要一步');
  // One save is carried out while its answer gets lost. The page must still arrive at "saved", and
  // the world must hold the new text.
  app.server.faults.lose('PATCH /api/projects/:projectId', 1);
  await page.getByTestId('pte-save').tap();
  await page.getByTestId('pte-saved').waitFor();
  await page.getByRole('heading', { name: '新的目标' }).waitFor();
  expect(project().background).toBe('## 新的目标\n\n续费只要一步');
});

test('on a tablet, another project can be opened meanwhile: that a text could not be saved is told there', async () => {
  const page = await openTab('background', { device: 'pad' });
  await page.getByTestId('doc-edit').tap();
  await page.getByTestId('pte-input').fill('续费只要一步');
  const call = 'PATCH /api/projects/:projectId';
  // The stall keeps the save open until letServerAnswer is called, which leaves time to open
  // another project. The 503 set next decides how the save then ends.
  const letServerAnswer = app.server.faults.stall(call);
  app.server.faults.fail(call, 503);
  await page.getByTestId('pte-save').tap();
  // The lookahead skips the project being edited: project-row-proj_star matches,
  // project-row-proj_member does not.
  await page
    .getByTestId(/^project-row-proj_(?!member$)/)
    .first()
    .tap();
  // The old editor must be gone before the server answers. Otherwise the message could have come
  // from the editor itself, and would not prove that it reaches the member elsewhere.
  await page.getByTestId('pte-input').waitFor({ state: 'detached' });
  letServerAnswer();
  await page.getByText('没能保存项目背景').waitFor();
});

test('what a colleague has written since is not replaced by an old edit', async () => {
  const page = await openTab('background');
  const field = page.getByTestId('pte-input');
  const swap = page.getByTestId('pte-swap');
  await page.getByTestId('doc-edit').tap();
  await field.fill('我写了一半');
  await page.reload();
  // Written straight into the world, after the draft was typed and before the project is opened
  // again. The draft now rests on a text that is no longer the current one.
  project().background = '同事写完了';

  await enter(page, 'background');
  await page.getByText('同事写完了').waitFor();
  await page.getByTestId('doc-edit').tap();
  // With a newer text on the server, the editor opens with that one and not with the draft. The
  // swap button exchanges the two: one tap shows the draft, a second tap returns to the
  // colleague's text.
  await expect.poll(() => field.inputValue()).toBe('同事写完了');
  await swap.tap();
  await expect.poll(() => field.inputValue()).toBe('我写了一半');
  await swap.tap();
  await field.fill('同事写完了，我补一句');
  await page.getByTestId('pte-save').tap();
  await page.getByTestId('pte-saved').waitFor();
  await field.waitFor({ state: 'detached' });
  await page.getByTestId('doc-edit').tap();
  await expect.poll(() => field.inputValue()).toBe('同事写完了，我补一句');
  // count() does not wait, so the poll before it makes sure that the editor is open and filled.
  // The save has settled the old draft, and there is nothing left to swap.
  expect(await swap.count()).toBe(0);
});

test.each(['background', 'localEnv'])(
  'who writes into the %s while it is saved elsewhere sees both, and neither is lost unasked',
  async (tab) => {
    // Both pages open with the same defaults, and both editors are open before either saves. That
    // order is what makes the two texts compete.
    const page = await openTab(tab);
    const other = await openTab(tab);
    const field = (one: Page) => one.getByTestId('pte-input');
    for (const one of [page, other]) await one.getByTestId('doc-edit').tap();
    await field(page).fill('我写了一半');
    await field(other).fill('同事写完了');
    await other.getByTestId('pte-save').tap();
    await page.getByText('内容已有更新，这是你写的，还没保存').waitFor();
    // The arriving text must not overwrite what is being typed. It waits behind the swap button,
    // where the next step finds it.
    expect(await field(page).inputValue()).toBe('我写了一半');
    await page.getByTestId('pte-swap').tap();
    await expect.poll(() => field(page).inputValue()).toBe('同事写完了');
  },
);

test('members join, get their duty and go, for everybody who looks', async () => {
  const page = await openTab('members');
  const other = await openTab('members', { account: 'demo2' });
  await page.getByTestId('pj-mb-add').tap();
  // Rows that cannot be chosen are left out, so both picks count and the button below reads 添加 2
  // 位.
  const rows = page.getByTestId(/^pj-add-row-/).and(page.locator(':enabled'));
  await rows.first().waitFor();
  // The ids are noted once, because the locator is evaluated anew on every use and would match
  // other rows as soon as their state changes. evaluateAll does not wait for a match, hence the
  // waitFor before it.
  const ids = await rows.evaluateAll((all) =>
    all.map((row) => row.getAttribute('data-testid')?.slice('pj-add-row-'.length) ?? ''),
  );
  const [first = '', second = ''] = ids;
  for (const id of [first, second]) await page.getByTestId(`pj-add-row-${id}`).tap();
  await page.getByRole('button', { name: '添加 2 位' }).tap();
  await page.getByText('已添加成员').waitFor();
  await other.getByTestId(`pj-mb-duty-${first}`).waitFor();

  // The other one may say who does what, too.
  await page.getByTestId(`pj-mb-duty-${first}`).tap();
  await page.getByTestId('pte-input').fill('看报表');
  // Both members now have the same duty open. The second one saves first, which turns the first
  // one's text into an unsaved rival; giving it up must leave 看数据 standing.
  await other.getByTestId(`pj-mb-duty-${first}`).tap();
  await other.getByTestId('pte-input').fill('看数据');
  await other.getByTestId('pte-save').tap();
  await page.getByText('内容已有更新，这是你写的，还没保存').waitFor();
  await page.getByTestId('pte-cancel').tap();
  await page.getByRole('button', { name: '放弃修改' }).tap();
  await expect
    .poll(() => page.getByTestId(`pj-mb-duty-${first}`).last().textContent())
    .toBe('看数据');

  const name = app.server.world.user(second).name;
  const out = page.getByRole('button', { name: `将「${name}」移出项目…` }).last();
  // A click from within the DOM skips Playwright's checks for visibility and for what lies on top,
  // so the button need not be within reach of a finger.
  await out.evaluate((button: HTMLElement) => button.click());
  await page.getByRole('button', { name: '移出', exact: true }).tap();
  await page.getByTestId(`pj-mb-duty-${second}`).waitFor({ state: 'detached' });
  expect(project().members.has(second)).toBe(false);
});

test('groups are bound and let go; what happens shows in the feed at once', async () => {
  const page = await openTab('channels');
  await page.getByTestId('pch-add').tap();
  const row = page.getByTestId(/^pbs-row-/).first();
  // Cuts the channel's id out of the test id, so that the same group can be looked up in the world
  // and found again among the bound ones.
  const id = (await row.getAttribute('data-testid'))?.slice('pbs-row-'.length) ?? '';
  const { name } = app.server.world.channels.get(id) ?? {};
  await row.tap();
  await page.getByRole('button', { name: '绑定 1 个群' }).tap();
  await page.getByTestId(`pch-row-${id}`).getByText(`${name}`).waitFor();
  expect(project().channels.has(id)).toBe(true);
  const unbind = page.getByRole('button', { name: `解绑「${name}」…` });
  await unbind.evaluate((button: HTMLElement) => button.click());
  await page.getByRole('button', { name: '解绑', exact: true }).tap();
  await page.getByTestId(`pch-row-${id}`).waitFor({ state: 'detached' });
  expect(project().channels.has(id)).toBe(false);

  await page.getByTestId('project-chip-feed').tap();
  // The count has to be on the page before the task is told. Only then does the step from 30 to 31
  // prove that the news was added to a feed already open.
  await page.getByText('已载入 30 条').waitFor();
  const { world } = app.server;
  const task = [...world.tasks.values()].find((one) => one.projectId === projectId);
  if (!task) throw new Error('the project has no task');
  tellTask(world, task, 'usr_demo', 'reopened');
  await page.getByText('已载入 31 条').waitFor();
  const newest = page.getByTestId(/^pfd-row-/).first();
  expect(await newest.getAttribute('aria-label')).toContain(
    `打回了「${task.title}」，任务回到待办`,
  );
  await newest.tap();
  await expect.poll(() => page.getByText('已载入 31 条').isVisible()).toBe(false);
});

test('at midnight the days of the feed get other names', async () => {
  // Half a minute before midnight. The clock is later moved on by 00:30, which is 30 seconds, so
  // 23:59:30 becomes 00:00:00 and the day heading has to change without a reload.
  const night = new Date().setHours(23, 59, 30);
  // The clock is replaced while the page is being prepared, so that the app's own timers run on it
  // and fire when it is moved on.
  const prepare = (page: Page) => page.clock.install({ time: night });
  const page = await openTab('feed', { prepare });
  const day = page.getByTestId(/^pfd-dayhead-/).first();
  const before = await day.textContent();
  await page.clock.fastForward('00:30');
  await expect.poll(() => day.textContent()).not.toBe(before);
});

test('the day is told in one line, and leads to what was answered in place of the member', async () => {
  const { world } = app.server;
  const [writer, coordinator] = [world.user('agent_aqi'), world.user('agent_paidan')];
  const task = newTask(world, {
    projectId,
    title: '给邮件配图',
    content: '',
    creatorId: 'usr_demo',
    status: 'in_progress',
    startedAt: Date.now(),
    assigneeId: writer.id,
  });
  // The question goes to usr_demo, but agent_paidan answers it with usr_demo still as the target.
  // That makes it an answer given in the member's place, and the sheet lists it under
  // coord-answer.
  ask(world, task, { text: '用照片还是插画？', targetId: 'usr_demo' });
  answer(world, task, coordinator, '插画', { routeKind: 'coordinator', targetId: 'usr_demo' });
  complete(world, task, writer, '配好了');
  const page = await openTab('tasks');
  const bar = page.getByTestId('project-today-bar');
  await bar.tap();
  await page.getByTestId('today-row:做完').waitFor();
  await page
    .getByTestId(/^coord-answer:/)
    .first()
    .tap();
  await page.getByTestId('project-today-sheet').waitFor({ state: 'detached' });
  // The tap must both close the sheet and open a page that hides the bar. Going back once then
  // shows the bar again, so the sheet has left no step of its own behind.
  await expect.poll(() => bar.isVisible()).toBe(false);
  await page.goBack();
  await bar.waitFor();
});
