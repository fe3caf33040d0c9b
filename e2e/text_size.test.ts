import { expect, test } from 'vitest';
import { journeyApp } from './support/journey_app';
import { addKeyboard, raiseKeyboard } from './support/on_screen_keyboard';
import { setTextSize } from './support/set_text_size';

const app = journeyApp();

/** Runs in the page: what stands where a message has its time. */
function wordsUnderTimes(): string[] {
  const boxesOf = (node: Node) => {
    const range = document.createRange();
    range.selectNodeContents(node);
    return [...range.getClientRects()];
  };
  return [...document.querySelectorAll('time')].flatMap((time) => {
    const [place] = boxesOf(time);
    const bubble = time.offsetParent?.parentElement;
    if (!place || !bubble) return [];
    const found: string[] = [];
    const texts = document.createTreeWalker(bubble, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      const parent = text.parentElement;
      if (
        !parent ||
        time.contains(text) ||
        parent.closest('button') ||
        !parent.checkVisibility({ visibilityProperty: true })
      ) {
        continue;
      }
      const covers = ({ left, right, top, bottom }: DOMRect) =>
        left < place.right && right > place.left && top < place.bottom && bottom > place.top;
      if (boxesOf(text).some(covers)) found.push(text.textContent ?? '');
    }
    return found;
  });
}

/** Runs in the page: texts of which the member sees only a part, however far they scroll. */
function wordsCutOff(): string[] {
  const found: string[] = [];
  const range = document.createRange();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const parent = text.parentElement;
    const isLaidOut = parent?.checkVisibility({
      contentVisibilityAuto: true,
      opacityProperty: true,
      visibilityProperty: true,
    });
    if (!parent || !isLaidOut || parent.closest('[inert]')) continue;
    range.selectNodeContents(text);
    const lines = [...range.getClientRects()];
    // At the end of a line, the empty half of a closing mark may stand out.
    const beyond = /\p{Pe}|[，。、；：]/u.test(text.data)
      ? Number.parseFloat(getComputedStyle(parent).fontSize) / 2
      : 1;
    for (let box: Element | null = parent; box; box = box.parentElement) {
      const { overflowX, overflowY } = getComputedStyle(box);
      const { left, right, top, bottom, height } = box.getBoundingClientRect();
      // What is only for screen readers is a pixel high.
      if (/auto|scroll/.test(overflowX + overflowY) || height <= 1) break;
      if (overflowY === 'visible') continue;
      const isOutside = (line: DOMRect) => {
        const middle = (line.top + line.bottom) / 2;
        return (
          line.left < left - 1 || line.right > right + beyond || middle < top || middle > bottom
        );
      };
      if (lines.some(isOutside)) found.push(text.data);
    }
  }
  return found;
}

test('with text twice as large, a member signs in, writes, answers a question and creates a task', async () => {
  const { world } = app.server;
  const page = await app.open({ account: false, reducedMotion: true, prepare: addKeyboard });
  await page.setViewportSize({ width: 360, height: 780 });
  await setTextSize(page, 2);
  await page.getByLabel('账号', { exact: true }).fill('demo');
  await page.getByLabel('密码', { exact: true }).fill('demo1234');
  await page.getByRole('button', { name: '登录', exact: true }).tap();

  const chat = world.channels.get('ch_usr_demo_agent_aqi');
  const row = page.locator(`[data-row="${chat?.id}"]`);
  await row.waitFor();
  const rows = await page.locator('[data-row]').all();
  const boxes = await Promise.all(rows.slice(0, 3).map((row) => row.boundingBox()));
  // Two lines of 22 and 20 with 2 between them, and each row begins where the last one ends.
  expect(boxes.map((box) => box?.height)).toEqual([116, 116, 116]);
  expect((boxes[1]?.y ?? 0) - (boxes[0]?.y ?? 0)).toBe(116);

  await row.tap();
  await page.locator('time').first().waitFor();
  expect(await page.evaluate(wordsUnderTimes)).toEqual([]);
  await page.getByRole('textbox', { name: '发消息' }).fill('我看完再定');
  await page.getByRole('button', { name: '发送', exact: true }).tap();
  await expect.poll(() => chat?.messages.some(({ text }) => text === '我看完再定')).toBe(true);

  await page.getByRole('button', { name: '2 件等你定，点开处理' }).tap();
  await page.getByRole('radio', { name: '2.5，多留一周测试' }).tap();
  await page.getByRole('button', { name: '发送', exact: true }).last().tap();
  await expect
    .poll(() => chat?.messages.some(({ text }) => text === '2.5，多留一周测试'))
    .toBe(true);
  await page.getByTestId('decision-close').tap();
  await page.getByRole('button', { name: '返回' }).tap();

  await page.getByRole('button', { name: /^项目/ }).tap();
  await page
    .getByTestId(/^project-row-/)
    .first()
    .tap();
  await page.getByTestId('project-nav-new-task').tap();
  await page.getByTestId('task-create-title').fill('整理九月数据');
  const content = page.getByTestId('task-create-content');
  await content.tap();
  await raiseKeyboard(page, 320);
  for (let line = 1; line <= 12; line++) await content.pressSequentially(`第 ${line} 行\n`);
  const endOfContent = async () => {
    const { y = 0, height = 0 } = (await content.boundingBox()) ?? {};
    return y + height;
  };
  // Between the bar of the sheet and the keyboard.
  await expect.poll(endOfContent).toBeGreaterThan(150);
  await expect.poll(endOfContent).toBeLessThan(780 - 320 + 20);
  await raiseKeyboard(page, 0);
  await page.getByTestId('task-create-submit').tap();
  await page.getByText('已创建任务').waitFor();
  expect([...world.tasks.values()].some(({ title }) => title === '整理九月数据')).toBe(true);
});

test.each([1.3, 2])('agents and settings show all words, %s times as large', async (scale) => {
  const page = await app.open({ reducedMotion: true });
  await page.setViewportSize({ width: 360, height: 780 });
  await setTextSize(page, scale);
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const cutOff = () => page.evaluate(wordsCutOff);
  await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
  await button('聊天信息').tap();
  await button('Agent 档案').tap();
  await page.getByText('提醒林见交季度计划', { exact: true }).waitFor();
  expect(await cutOff()).toEqual([]);
  await button(/^记忆/).tap();
  await page.getByText('林见喜欢先看结论，再看理由').first().waitFor();
  expect(await cutOff()).toEqual([]);
  await button('返回').last().tap();
  await button(/^工具/).tap();
  await page.getByText('连接我的 Chrome').waitFor();
  expect(await cutOff()).toEqual([]);

  await page.goto('/');
  await button(/^我$/).tap();
  for (const [row, words] of [
    ['models', 'Finch Pro'],
    ['skills', '客户回复'],
    ['devices', '工作室的台式机'],
  ] as const) {
    await page.getByTestId(`me-row-${row}`).tap();
    await page.getByText(words).waitFor();
    expect(await cutOff()).toEqual([]);
    await button('返回').tap();
  }
  await page.getByTestId('me-row-app-lock').tap();
  const turn = page.getByTestId('app-lock-row-switch');
  const enterPin = async () => {
    for (const digit of '1234') await page.getByTestId(`pin-key-${digit}`).tap();
  };
  await turn.tap();
  await page.getByText('设置解锁密码').waitFor();
  await enterPin();
  await page.getByText('再输一次').waitFor();
  await enterPin();
  await page.getByText('修改解锁密码').waitFor();
  await turn.tap();
  await page.getByText('忘记密码').waitFor();
  expect(await cutOff()).toEqual([]);
});
