import { expect, test } from 'vitest';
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

test('an agent joins the group that it was invited to, once its owner agrees on the card', async () => {
  const page = await app.open();
  await page.locator('[data-row="ch_usr_demo_agent_xiaoman"]').tap();
  const group = app.server.world.channels.get('ch_design');
  expect(group?.members.has('agent_xiaoman')).toBe(false);
  await page.getByRole('button', { name: '同意' }).last().tap();
  await page.getByText('已同意').waitFor();
  expect(group?.members.has('agent_xiaoman')).toBe(true);
});
