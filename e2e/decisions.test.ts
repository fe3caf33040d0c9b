import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { closeDecision, type Question, raiseDecisions } from '../server/world/decisions';
import { post } from '../server/world/posting';
import { devices, journeyApp } from './support/journey_app';

const app = journeyApp();
const agentId = 'agent_aqi';

function chatOf(id: string): Channel {
  const chat = app.server.world.channels.get(id);
  if (!chat) throw new Error(`the world has no chat ${id}`);
  return chat;
}

/** The agent asks the member something with a message in the chat. */
function ask(chat: Channel, questions: readonly Question[], projectKey?: string) {
  const { world } = app.server;
  const message = post(world, chat, world.user(agentId), { text: '有几件事要你定', projectKey });
  return { message, decisions: raiseDecisions(world, message, 'usr_demo', questions) };
}

test('answers prepared one by one go out together, and nothing is left to decide', async () => {
  const page = await app.open();
  const chat = chatOf('ch_usr_demo_agent_aqi');
  await page.locator(`[data-row="${chat.id}"]`).tap();
  const entry = page.getByRole('button', { name: '2 件等你定，点开处理' });
  await entry.tap();
  await page.getByRole('radio', { name: '2.5，多留一周测试' }).tap();
  await page.getByTestId('decision-input').fill('别再延了');
  await page.getByRole('button', { name: '旧版导出功能什么时候下线？' }).tap();
  await page.getByLabel('已答：选 2.5，多留一周测试，补一句 别再延了').waitFor();
  await page.getByRole('radio', { name: '月底直接下线' }).tap();
  await page.getByRole('button', { name: '一起发送已答的 2 件' }).tap();

  await page.getByText('都定完了').waitFor();
  await page.getByTestId('decision-close').waitFor({ state: 'detached' });
  await entry.waitFor({ state: 'hidden' });
  const answers = chat.messages.filter(
    ({ senderId, replyTo }) => senderId === 'usr_demo' && replyTo,
  );
  expect(answers.map(({ text }) => text)).toEqual(['2.5，多留一周测试\n别再延了', '月底直接下线']);
});

test('a message leads to what it asks; a refused answer stays, and a dismissal can be undone', async () => {
  const { faults } = app.server;
  const chat = chatOf('ch_product');
  ask(chat, [{ ask: '谁来值班？' }]);
  const { message, decisions } = ask(chat, [{ ask: '周几发布？' }, { ask: '要不要公告？' }]);
  const page = await app.open();
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await page.getByTestId(`decision-mark-${message.id}`).tap();

  faults.refuseMessages = { code: 'BUSY', reason: '服务器正忙' };
  const input = page.getByTestId('decision-input');
  await input.fill('周四');
  await page.getByTestId('decision-send').tap();
  await page.getByText('没发出去：服务器正忙。你选的和写的都还在。').waitFor();
  expect(await input.inputValue()).toBe('周四');
  faults.clear();
  await page.getByRole('button', { name: '重发' }).tap();
  await expect.poll(() => decisions[0]?.state).toBe('answered');
  const answer = chat.messages.find(({ text }) => text === '周四');
  expect(answer).toMatchObject({ replyTo: { id: message.id }, mentions: [agentId] });

  await page.getByRole('heading', { name: '等你定 · 2 件' }).waitFor();
  const dismiss = page.getByTestId(`decision-dismiss-${decisions[1]?.id}`);
  await dismiss.tap();
  await page.getByRole('heading', { name: '等你定 · 1 件' }).waitFor();
  await page.getByRole('button', { name: '撤销' }).tap();
  await page.getByRole('button', { name: '要不要公告？' }).tap();
  await dismiss.tap();
  expect(decisions[1]?.state).toBe('open');
  // Whoever closes the sheet means it.
  await page.getByTestId('decision-close').tap();
  await expect.poll(() => decisions[1]?.state).toBe('dismissed');
  await page.getByRole('button', { name: '1 件等你定，点开处理' }).waitFor();
});

test('an answer that did not go out is there after a reload, until another device answers', async () => {
  const { faults } = app.server;
  const chat = chatOf('ch_release');
  const options = ['周三', '周四'];
  const { decisions } = ask(chat, [{ ask: '周几发布？', options }, { ask: '要不要公告？' }]);
  const page = await app.open();
  const openSheet = async () => {
    await page.locator(`[data-row="${chat.id}"]`).tap();
    await page.getByTestId('decision-entry').tap();
  };
  const input = page.getByTestId('decision-input');
  await openSheet();
  await page.getByRole('radio', { name: '周四' }).tap();
  await input.fill('下午');
  faults.refuseSockets = true;
  faults.dropSockets();
  await page.getByTestId('decision-send').tap();
  await page.getByText('网络没连上，这条还没发出去。连上以后点重发。').waitFor();
  faults.clear();

  await page.reload();
  await openSheet();
  await expect.poll(() => input.inputValue()).toBe('下午');
  expect(await page.getByRole('radio', { name: '周四' }).isChecked()).toBe(true);
  await page.getByTestId('decision-send').tap();
  await expect.poll(() => chat.messages.at(-1)?.text).toBe('周四\n下午');

  await input.fill('要');
  await page.goto('/manifest.webmanifest');
  for (const decision of decisions) closeDecision(app.server.world, decision, 'answered');
  ask(chat, [{ ask: '谁来值班？' }]);
  await page.goto('/');
  await openSheet();
  await page.getByRole('heading', { name: '等你定 · 1 件' }).waitFor();
  expect(await input.inputValue()).toBe('');
});

test('on a small phone, too, it is seen that a decision was closed elsewhere', async () => {
  const chat = chatOf('ch_design');
  const options = ['深色', '浅色', '跟随系统', '都不要'];
  const { decisions } = ask(chat, [{ ask: '默认用哪种外观？', options }]);
  const page = await app.open();
  await page.setViewportSize({ width: 320, height: 568 });
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await page.getByTestId('decision-entry').tap();
  await page.getByTestId('decision-input').fill('要看设计稿，'.repeat(20));
  for (const decision of decisions) closeDecision(app.server.world, decision, 'answered');
  const button = page.getByRole('button', { name: '知道了' });
  const hiddenPart = async () => {
    const list = (await page.getByTestId('decision-list').boundingBox()) ?? expect.unreachable();
    const { y = 0, height = 0 } = (await button.boundingBox()) ?? {};
    return y + height - list.y - list.height;
  };
  await button.waitFor();
  await expect.poll(hiddenPart).toBeLessThanOrEqual(1);
});

test('on a tablet, the sheet goes on to another session, and keeps a draft that came too late', async () => {
  const { world } = app.server;
  const chat = chatOf('ch_usr_demo_agent_aqi');
  ask(chat, [{ ask: '先做哪个？' }]);
  const { message, decisions } = ask(chat, [{ ask: '带优惠券吗？' }], 'proj_member');
  const page = await app.open({ device: 'pad' });
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await page.getByTestId('decision-entry').tap();
  await page.getByText('别的项目会话还有 1 件').tap();
  await page.getByRole('button', { name: '带优惠券吗？' }).waitFor();
  await page.getByTestId('decision-input').fill('带，但是只给老用户');
  for (const decision of decisions) closeDecision(world, decision, 'answered');
  await page.getByText('这件你已经在别处答了。这里写的还没发，可以复制留着。').waitFor();
  expect(await page.getByTestId('decision-input').inputValue()).toBe('带，但是只给老用户');
  await page.getByRole('button', { name: '知道了' }).tap();
  await page.getByText('这个会话里的都定完了').waitFor();
  await page.getByTestId('decision-close').tap();
  // The conversation shows that session, too.
  await page.locator(`[data-key="msg-${message.id}"]`).waitFor();
});

test('the sheet leads to a message also when a folded tablet has put its conversation away', async () => {
  const page = await app.open({ device: 'pad' });
  const chat = chatOf('ch_product');
  const { message } = ask(chat, [{ ask: '用哪种字体？' }]);
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await page.getByTestId(`decision-mark-${message.id}`).tap();
  const toMessage = page.getByRole('button', { name: '看原消息' });
  await toMessage.waitFor();
  await page.setViewportSize(devices.phone);
  await toMessage.tap();
  await page.getByPlaceholder('发消息…').waitFor();
  await page.locator(`[data-key="msg-${message.id}"]`).waitFor();
});
