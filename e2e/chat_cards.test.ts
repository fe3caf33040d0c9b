import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { ask } from '../server/projects/task_changes';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

test("an agent's question is answered from its card, and every card about it says so", async () => {
  const { world } = app.server;
  const chat = world.channels.get('ch_product');
  const request = chat?.messages.findLast(
    (one) => one.cardPayload?.sysEvent === 'taskInputRequest',
  );
  const told = chat?.messages.findLast((one) => one.cardPayload?.event === 'inputRequested');
  const page = await app.open();
  await page.locator('[data-row="ch_product"]').tap();
  await page.getByPlaceholder('发消息…').waitFor();
  for (const card of [told, request]) {
    if (!chat || !card) throw new Error('the group has no such card');
    const { senderId, msgType, text, cardPayload } = card;
    post(world, chat, world.user(senderId), { msgType, text, cardPayload });
  }

  await page.getByRole('button', { name: '回答提问' }).last().tap();
  await page.getByPlaceholder('输入回答…').fill('先用旧的');
  // Nobody confirms that it has arrived.
  app.server.faults.lose('POST /api/tasks/:taskId/reply-input', 1);
  await page.getByRole('button', { name: '发送' }).last().tap();
  await page.getByText('提问已有回答').last().waitFor();
  await page.getByText('已回答', { exact: true }).last().waitFor();
  const task = world.tasks.get(String(request?.cardPayload?.taskId));
  expect(task?.lastInputReply).toMatchObject({ replyText: '先用旧的', responderId: 'usr_demo' });
  await page.getByPlaceholder('输入回答…').waitFor({ state: 'detached' });
});

/** An agent asks the member in a group; opens the sheet for the answer. */
async function openQuestion(): Promise<Page> {
  const { world } = app.server;
  const chat = world.channels.get('ch_design');
  const task = [...world.tasks.values()].find(({ status }) => status === 'in_progress');
  if (!chat || !task) throw new Error('the world has no such chat or task');
  const { taskId } = task;
  const question = '用哪个？';
  ask(world, task, { text: question, targetId: 'usr_demo' });
  const cardPayload = { sysEvent: 'taskInputRequest', inputState: 'waiting', taskId, question };
  post(world, chat, world.user('agent_aqi'), { msgType: 'system', cardPayload });
  const page = await app.open();
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await page.getByRole('button', { name: '回答提问' }).last().tap();
  return page;
}

test.each([
  ['the card tells of it', () => app.server.faults.dropSockets()],
  ['it is sent again', (page: Page) => page.getByTestId('reply-send').tap()],
])('an answer that seemed lost closes its sheet when %s', async (_, goOn) => {
  const { faults } = app.server;
  const page = await openQuestion();
  const field = page.getByPlaceholder('输入回答…');
  await field.fill('旧的');
  faults.heldKinds.add('*');
  faults.lose('POST /api/tasks/:taskId/reply-input', 1);
  faults.cut('GET /api/tasks/:taskId');
  await page.getByTestId('reply-send').tap();
  await page.getByText('网络连接失败，请检查网络后重试').waitFor();
  expect(await field.inputValue()).toBe('旧的');
  faults.clear();
  await goOn(page);
  await field.waitFor({ state: 'detached' });
});

test('an answer on its way closes its sheet, though that was opened anew after the chat was left', async () => {
  const page = await openQuestion();
  const field = page.getByPlaceholder('输入回答…');
  await field.fill('旧的');
  const letServerAnswer = app.server.faults.stall('POST /api/tasks/:taskId/reply-input');
  await page.getByTestId('reply-send').tap();
  await page.getByRole('button', { name: '关闭' }).tap();
  await field.waitFor({ state: 'detached' });
  await page.goBack();
  await page.locator('[data-row="ch_design"]').tap();
  await page.getByRole('button', { name: '回答提问' }).last().tap();
  await expect.poll(() => field.inputValue()).toBe('旧的');
  letServerAnswer();
  await field.waitFor({ state: 'detached' });
});

test('an agent joins the group that it was invited to, once its owner agrees on the card', async () => {
  const page = await app.open();
  await page.locator('[data-row="ch_usr_demo_agent_xiaoman"]').tap();
  const group = app.server.world.channels.get('ch_design');
  expect(group?.members.has('agent_xiaoman')).toBe(false);
  await page.getByRole('button', { name: '同意' }).last().tap();
  await page.getByText('已同意').waitFor();
  expect(group?.members.has('agent_xiaoman')).toBe(true);
});
