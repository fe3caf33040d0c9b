import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();
const agentId = 'agent_zhangfang';
const billingError = '执行出错：积分余额不足，请充值后重试（INSUFFICIENT_CREDITS）';

/** Opens the chat with an agent that had no credits to answer with. */
async function askedInVain(
  draft: Parameters<Channel['append']>[2],
  options?: OpenOptions,
): Promise<{ page: Page; chat: Channel }> {
  const { world } = app.server;
  const chat = world.channels.get(`ch_usr_demo_${agentId}`);
  if (!chat) throw new Error('the member has no chat with the agent');
  // Not posted: the agent would answer all the same.
  const add = (senderId: string, words: typeof draft) =>
    chat.append(world.ids.next('msg'), world.user(senderId), words, Date.now());
  add('usr_demo', draft);
  add(agentId, { text: billingError });
  const page = await app.open(options);
  await page.locator(`[data-row="${chat.id}"]`).tap();
  return { page, chat };
}

async function chooseModel(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: '切换模型' }).tap();
  await page.getByRole('button', { name }).first().tap();
  await page.getByText(`已切换到 ${name}`).waitFor();
}

test('after a change of the model, the message that failed goes out once more', async () => {
  const text = '把上个月的账对一遍';
  const { page, chat } = await askedInVain({ text });
  await chooseModel(page, 'Tide Large 2');
  expect(app.server.world.agent(agentId).modelRef).toBe('om_yunshan_1');
  const resend = page.getByRole('button', { name: '重发原消息' });
  app.server.faults.refuseMessages = { code: 'MESSAGE_SEND_BUSY', reason: '' };
  await resend.tap();
  await expect.poll(() => page.getByPlaceholder('发消息…').inputValue()).toBe(text);
  app.server.faults.clear();
  // The card that gave way to a line has to be gone.
  await expect.poll(() => resend.count()).toBe(1);
  await resend.tap();
  await page.getByText('积分余额不足，该次请求未执行 · 已重发').waitFor();
  const sent = () => chat.messages.filter((message) => message.text === text);
  await expect.poll(() => sent().length).toBe(2);
  await page.getByRole('button', { name: '切换模型' }).waitFor({ state: 'detached' });
});

test('models that come late do not open over what the member went on to write', async () => {
  const { page } = await askedInVain({ text: '对一遍账' });
  const change = page.getByRole('button', { name: '切换模型' });
  const path = `/api/agents/${agentId}`;
  await change.waitFor();
  const letGo = app.server.faults.hold(`GET ${path}`);
  await change.tap();
  await page.getByPlaceholder('发消息…').fill('先不换');
  const answer = page.waitForResponse((response) => response.url().includes(path));
  letGo();
  await answer;
  const models = page.getByRole('dialog', { name: '切换模型' });
  await page.waitForTimeout(500);
  expect(await models.count()).toBe(0);
  await change.tap();
  await models.waitFor();
});

test('on a tablet too, the words that came with a picture can be written anew', async () => {
  const media = { url: '/api/files/none.png', name: '账单.png', w: 40, h: 40 };
  const draft = { msgType: 'image', text: '这张对不上', media };
  const { page } = await askedInVain(draft, { device: 'pad' });
  await chooseModel(page, '启屿 Pro');
  expect(await page.getByRole('button', { name: '重发原消息' }).count()).toBe(0);
  await page.getByRole('button', { name: '重新编辑' }).tap();
  await expect.poll(() => page.getByPlaceholder('发消息…').inputValue()).toBe('这张对不上');
});
