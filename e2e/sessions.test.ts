/*
 * Drives the app in a browser through chats with agents: choosing a session in a sheet, writing,
 * losing the connection and going back. `app.server` gives the tests the other end of each story:
 * `world` holds the channels and projects as the server knows them, and `faults` makes its
 * requests fail or wait. What the page shows follows the server with a delay, so a step that
 * depends on it first waits for a text or polls. The tests that pick a project end with the pill
 * back on 日常聊天.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

const app = journeyApp();
const agentChatId = 'ch_usr_demo_agent_aqi';

/**
 * The button's name goes on with the current session, so only its fixed beginning is matched and
 * the locator holds after a switch.
 */
const sessionPill = (page: Page) => page.getByRole('button', { name: /^切换会话，当前/ });

/**
 * Returns once the sheet is gone, which doesn't mean that the server has accepted the choice: it
 * also returns while that request is stalled. Callers that need the outcome wait for the pill's
 * text.
 */
async function chooseSession(page: Page, name: string): Promise<void> {
  await sessionPill(page).tap();
  const sheet = page.getByRole('dialog', { name: '阿启的会话' });
  await sheet.getByRole('button', { name }).tap();
  await sheet.waitFor({ state: 'detached' });
}

test('a chat with an agent shows the session that was chosen; a refused choice changes nothing', async () => {
  const { faults, world } = app.server;
  const chat = world.channels.get(agentChatId);
  const project = world.projects.get('proj_member');
  const page = await app.open();
  await page.locator(`[data-row="${chat?.id}"]`).tap();
  const pill = sessionPill(page);

  // Given without a count, this refusal stays in force until `faults.clear()`, which has to come
  // before the second choice.
  faults.fail('PUT /api/channels/:channelId/project-selection', 409, { error: '项目已归档' });
  await chooseSession(page, project?.name ?? '');
  await page.getByText('项目已归档').waitFor();
  await pill.getByText('日常聊天').waitFor();
  faults.clear();

  // The expected number comes from the server's own messages: if three of them carry this
  // project's id, exactly three rows may remain on screen, so messages of other sessions must be
  // gone.
  const ofProject = chat?.messages.filter(({ projectKey }) => projectKey === project?.id) ?? [];
  await chooseSession(page, project?.name ?? '');
  await pill.getByText(project?.name ?? '').waitFor();
  await expect.poll(() => page.locator('[data-key^="msg-"]').count()).toBe(ofProject.length);
  expect(chat?.projectKey).toBe(project?.id);
  await chooseSession(page, '日常聊天');
  await pill.getByText('日常聊天').waitFor();
});

test('the session that was chosen last gets what is written while it is on its way', async () => {
  const { faults, world } = app.server;
  const chat = world.channels.get(agentChatId);
  const nameOf = (id: string) => world.projects.get(id)?.name ?? '';
  const page = await app.open();
  await page.locator(`[data-row="${agentChatId}"]`).tap();
  // Both choices and the message are made while this request is stalled. The message must end up
  // under `proj_member`, the later choice, and not under `proj_readers`.
  const letGo = faults.stall('PUT /api/channels/:channelId/project-selection');
  await chooseSession(page, nameOf('proj_readers'));
  await chooseSession(page, nameOf('proj_member'));
  await page.getByPlaceholder('发消息…').fill('这句给会员中心');
  await page.getByRole('button', { name: '发送', exact: true }).tap();
  const echo = page.getByTestId('chat-list').getByText('这句给会员中心', { exact: true });
  await echo.waitFor();
  letGo();
  await sessionPill(page).getByText(nameOf('proj_member')).waitFor();
  // Looks the message up anew at each poll. Until it reaches the server the result is undefined,
  // and the poll goes on.
  const sent = () => chat?.messages.find(({ text }) => text === '这句给会员中心');
  await expect.poll(() => sent()?.projectKey).toBe('proj_member');
  await echo.waitFor();
  await chooseSession(page, '日常聊天');
  await sessionPill(page).getByText('日常聊天').waitFor();
});

test('who begins to write sees the session that another device chose, and gets the answer there', async () => {
  const { world } = app.server;
  const project = world.projects.get('proj_member')?.name ?? '';
  const [here, there] = [await app.open(), await app.open()];
  for (const page of [here, there]) {
    // Both pages must show 日常聊天 before the switch; otherwise `here` might simply have opened with
    // the project already chosen.
    await page.locator(`[data-row="${agentChatId}"]`).tap();
    await sessionPill(page).getByText('日常聊天').waitFor();
  }
  await chooseSession(there, project);
  await sessionPill(there).getByText(project).waitFor();
  // Nobody touches the session on this page. Filling in the text is what brings up the other
  // device's choice, and the pill is awaited before sending so that the member sees it in time.
  await here.getByPlaceholder('发消息…').fill('晚饭吃什么');
  await sessionPill(here).getByText(project).waitFor();
  await here.getByRole('button', { name: '发送', exact: true }).tap();
  await here.getByTestId('chat-list').getByText('晚饭吃什么', { exact: true }).waitFor();
  const messages = () => world.channels.get(agentChatId)?.messages ?? [];
  await expect.poll(() => messages().at(-1)?.senderId).toBe('agent_aqi');
  // The answer's row is looked for by its id, which shows that it landed in the session on view
  // and not only on the server.
  await here.locator(`[data-key="msg-${messages().at(-1)?.id}"]`).waitFor();
  await chooseSession(here, '日常聊天');
  await sessionPill(here).getByText('日常聊天').waitFor();
});

test('sessions keep their place on screen when the projects come late', async () => {
  const { faults } = app.server;
  const page = await app.open();
  await page.locator(`[data-row="${agentChatId}"]`).tap();
  await sessionPill(page).getByText('日常聊天').waitFor();
  // Set after the chat has settled, so that it is the sheet's own read of the projects that waits.
  const letGo = faults.hold('GET /api/channels/:channelId/project-selection');
  await sessionPill(page).tap();
  const everyday = page.getByRole('dialog').getByRole('button', { name: /^日常聊天/ });
  await page.getByTestId('dm-options-loading').waitFor();
  // A trial tap checks that the button is visible and has stopped moving, but doesn't press it.
  // The position is therefore measured at rest, here and again after the projects have come.
  await everyday.tap({ trial: true });
  const before = await everyday.boundingBox();
  letGo();
  await page.getByRole('button', { name: '星图数据平台' }).tap({ trial: true });
  expect(await everyday.boundingBox()).toEqual(before);
});

test('a message that failed in another session is marked there, and the list leads to it', async () => {
  const { faults, world } = app.server;
  const project = world.projects.get('proj_member')?.name ?? '';
  const page = await app.open();
  await page.locator(`[data-row="${agentChatId}"]`).tap();
  await sessionPill(page).getByText('日常聊天').waitFor();
  // New sockets are refused before the open ones are dropped, or the page could reconnect in
  // between and send the message.
  faults.refuseSockets = true;
  faults.dropSockets();
  await page.getByPlaceholder('发消息…').fill('没有网也要说');
  await page.getByRole('button', { name: '发送', exact: true }).tap();
  const retry = page.getByRole('button', { name: '重新发送' });
  await retry.waitFor();

  await chooseSession(page, project);
  await sessionPill(page).getByText(project).waitFor();
  // The failed message belongs to 日常聊天, so its retry button must not show among the project's
  // messages.
  await expect.poll(() => retry.count()).toBe(0);
  await sessionPill(page).tap();
  const everyday = page.getByRole('dialog').getByRole('button', { name: /^日常聊天/ });
  await everyday.getByText('[发送失败]').waitFor();
  // The first step back closes the sheet, the second leaves the chat. Waiting for the sheet to go
  // keeps the two apart.
  await page.goBack();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.goBack();
  await page.locator(`[data-row="${agentChatId}"]`).getByText('[发送失败] 没有网也要说').tap();
  // The project was the last session on view, yet the tap on the failed message in the list must
  // open the one that contains it.
  await retry.waitFor();
  await sessionPill(page).getByText('日常聊天').waitFor();
  faults.clear();
});

test('the guide of another device takes the place of this one', async () => {
  const { world } = app.server;
  const chat = world.channels.get('ch_usr_demo_agent_guide_1');
  if (chat) post(world, chat, world.user('agent_guide_1'), { text: '需要帮忙吗？' });
  const page = await app.open();
  await page.locator('[data-row="guide-agg"]').tap();
  const pill = page.getByRole('button', { name: /^切换设备，当前/ });
  await pill.tap();
  const sheet = page.getByRole('dialog', { name: '设备' });
  // The label is found by way of the agent's host device, so the test doesn't depend on a fixed
  // device name.
  const device =
    world.devices.get(world.agent('agent_guide_2').hostDeviceId ?? '')?.deviceName ?? '';
  await sheet.getByRole('button', { name: device }).tap();
  await pill.getByText(device).waitFor();
  // One step back must reach the list. Had the switch added a page instead of replacing the first
  // guide, its pill would still be there.
  await page.goBack();
  await page.getByRole('button', { name: '搜索' }).waitFor();
  await expect.poll(() => pill.count()).toBe(0);
});
