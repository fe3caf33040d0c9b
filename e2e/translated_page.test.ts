import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';
import { translatePage } from './support/translate_page';

const app = journeyApp();
const openTranslated = () => app.open({ prepare: (page) => page.addInitScript(translatePage) });

/** What the browser has translated. */
const translated = 'font > font';

test('on a translated page, an answer grows to its end, and the conversation list follows', async () => {
  const { world } = app.server;
  const chat = world.channels.get('ch_usr_demo_agent_aqi');
  if (!chat) throw new Error('the member has no chat with the agent');
  const page = await openTranslated();
  const row = page.locator(`[data-row="${chat.id}"]`);
  await row.locator(translated).first().waitFor();
  await row.tap();

  const answer = post(world, chat, world.user('agent_aqi'), { status: 'streaming' });
  const message = page.locator(`[data-key="msg-${answer.id}"]`);
  const { id: messageId, orderSeq } = answer;
  const pieces = ['先看数据', '，再看原因。', '\n\n- 提示语', '难懂'];
  for (const [i, text] of pieces.entries()) {
    answer.text += text;
    const done = i === pieces.length - 1;
    if (done) answer.status = 'done';
    const patch = { channelId: chat.id, messageId, orderSeq, seq: i + 1, text, done };
    world.push(chat.members.keys(), 'msg.patch', patch);
    // The next one comes while this one is being translated.
    await message.getByText(text.trim().slice(-2)).waitFor();
  }
  await expect.poll(() => message.innerText()).toMatch(/先看数据，再看原因。\]\s+\[提示语难懂/);
  await message.locator(translated, { hasText: '难懂' }).waitFor();

  await page.goBack();
  await row.locator(translated, { hasText: '提示语难懂' }).waitFor();
  post(world, chat, world.user('agent_aqi'), { text: '还有一句' });
  await row.locator(translated, { hasText: '还有一句' }).waitFor();
  expect(await row.innerText()).not.toContain('难懂');
});

test('on a translated page, a duty is typed and taken back, and a mission is cancelled', async () => {
  const { world } = app.server;
  const mission = [...world.missions.values()].find(({ status }) => status === 'active');
  if (!mission) throw new Error('no mission is active');
  const page = await openTranslated();
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${mission.projectId}`).tap();
  await page.getByTestId('project-chip-members').tap();
  await page
    .getByTestId(/^pj-mb-duty-/)
    .first()
    .tap();
  const duty = page.getByTestId('pte-input');
  const before = await duty.inputValue();
  await duty.fill(`${before}，看报表`);
  await page.getByTestId('pte-cancel').locator(translated).first().waitFor();
  await duty.fill(before);
  await page.getByTestId('pte-back').last().tap();

  await page.getByTestId('project-chip-missions').last().tap();
  await page.getByTestId(`mission-row-${mission.missionId}`).tap();
  await page.getByTestId('mission-danger').tap();
  await page.getByRole('button', { name: '[取消 Mission]', exact: true }).last().tap();
  const status = page.getByTestId('mission-cell-status');
  await status.locator(translated, { hasText: '已取消' }).waitFor();
});

test('on a translated page, the message field shows what was typed, also beside a mention', async () => {
  const { world } = app.server;
  const chat = world.channels.get('ch_product') ?? expect.unreachable();
  const page = await openTranslated();
  await page.locator('[data-row="ch_product"]').tap();
  const field = page.getByPlaceholder('发消息…');
  await field.tap();
  await page.keyboard.type('明天 @周');
  await page
    .getByRole('group', { name: '提及' })
    .getByRole('button', { name: /周\W*宁/ })
    .tap();
  await page.keyboard.type('三点见');
  // It is translated later than what stands there by now.
  post(world, chat, world.user('usr_shen'), { text: '好的' });
  await page.locator(translated, { hasText: '好的' }).last().waitFor();
  const shown = field.locator('xpath=preceding-sibling::*');
  expect(await shown.innerText()).toBe(await field.inputValue());
});
