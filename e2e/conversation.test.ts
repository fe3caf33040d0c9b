import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { type Message, quoteOf } from '../server/world/message';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';
import { addKeyboard, raiseKeyboard } from './support/on_screen_keyboard';
import { tryAgain } from './support/try_again';
import { untilStill } from './support/until_still';

const app = journeyApp();
const me = 'usr_demo';
const groupId = 'ch_product';

function chatOf(id: string): Channel {
  const chat = app.server.world.channels.get(id);
  if (!chat) throw new Error(`there is no chat ${id}`);
  return chat;
}

/** Somebody else of the group writes. */
function write(text: string, draft: object = {}): Message {
  const { world } = app.server;
  const group = chatOf(groupId);
  const writer = [...group.members.keys()].find((id) => id !== me && !world.agents.has(id)) ?? me;
  return post(world, group, world.user(writer), { text, ...draft });
}

const list = (page: Page) => page.getByTestId('chat-list');
const rowOf = (page: Page, { id }: { id: string }) => page.locator(`[data-key="msg-${id}"]`);
const oldest = (page: Page) => page.locator('[data-key^="msg-"]').first().getAttribute('data-key');
const offset = (page: Page) =>
  list(page).evaluate((element) => Math.abs(Math.round(element.scrollTop)));

async function openChat(page: Page, id = groupId): Promise<void> {
  await page.locator(`[data-row="${id}"]`).tap();
  await rowOf(page, chatOf(id).lastMessage ?? { id: '' }).waitFor();
  // The page has come to rest.
  await expect.poll(() => list(page).evaluate((e) => e.getBoundingClientRect().left)).toBe(0);
}

async function scrollUp(page: Page, way: number): Promise<void> {
  await page.mouse.move(190, 400);
  const before = await offset(page);
  await page.mouse.wheel(0, -way);
  await expect.poll(() => offset(page)).toBeGreaterThan(before + way / 2);
  await untilStill(page);
}

/** Watches the row in the middle of the screen; gives all places that it has had, frame by frame. */
async function watchMiddle(page: Page): Promise<() => Promise<number[]>> {
  const watched = await page.evaluateHandle(async () => {
    const nextFrame = () => new Promise(requestAnimationFrame);
    const atMiddle = () => document.elementFromPoint(190, 400)?.closest('[data-key]');
    let row = atMiddle();
    while (!row) {
      await nextFrame();
      row = atMiddle();
    }
    const tops = new Set<number>();
    const watch = async () => {
      for (; row?.isConnected; await nextFrame()) {
        tops.add(Math.round(row.getBoundingClientRect().top));
      }
      tops.add(Number.NaN);
    };
    void watch();
    return tops;
  });
  return () => watched.evaluate((tops) => [...tops]);
}

test('who reads further up stays there when more than a page was missed', async () => {
  const { faults } = app.server;
  const page = await app.open();
  await openChat(page);
  await scrollUp(page, 1200);
  const places = await watchMiddle(page);
  faults.refuseSockets = true;
  faults.dropSockets();
  for (let i = 0; i < 60; i++) write(`错过的第 ${i} 条`);
  const last = write('错过的最后一条');
  faults.refuseSockets = false;
  const toNewest = page.getByRole('button', { name: '回到最新' });
  await toNewest.waitFor();
  expect(await places()).toHaveLength(1);
  await toNewest.tap();
  await rowOf(page, last).waitFor();
});

test('while older messages come in, the list moves with the finger and by nothing else', async () => {
  const page = await app.open();
  await openChat(page);
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: y === undefined ? [] : [{ x: 195, y }],
    });
  // The browser may lay the page out at any moment between two frames. Here it does so at each change.
  await page.evaluate(() => {
    const layOut = new MutationObserver(() => document.body.getBoundingClientRect());
    layOut.observe(document.body, { childList: true, subtree: true });
  });
  const older = `/api/channels/${groupId}/messages`;
  // The rows there find their heights only now.
  const goNearTop = async () => {
    await list(page).evaluate((element) => {
      element.scrollTop = element.clientHeight - element.scrollHeight + 250;
    });
    await untilStill(page);
    return list(page).evaluate((e) => e.scrollHeight - e.clientHeight + e.scrollTop);
  };
  for (let pages = 1; pages <= 3; pages++) {
    await expect.poll(goNearTop).toBeCloseTo(250, -1);
    const before = await oldest(page);
    const places = await watchMiddle(page);
    const letGo = app.server.faults.hold(`GET ${older}`);
    const asked = page.waitForRequest((request) => request.url().includes(older));
    await touch('touchStart', 200);
    for (let y = 200; y < 600; y += 16) await touch('touchMove', y);
    await asked;
    letGo();
    for (let y = 600; y < 840; y += 16) await touch('touchMove', y);
    await expect.poll(() => oldest(page)).not.toBe(before);
    const tops = await places();
    expect(tops).toEqual(tops.toSorted((a, b) => a - b));
    expect((tops.at(-1) ?? 0) - (tops[0] ?? 0)).toBeLessThan(650);
    await touch('touchEnd');
  }
});

test('while the member reads back, nothing that comes above or below moves what is read', async () => {
  const page = await app.open();
  await openChat(page);
  await scrollUp(page, 2500);
  const places = await watchMiddle(page);
  for (let i = 0; i < 20; i++) {
    write(`第 ${i} 条，${'说来话长'.repeat(i)}`);
    await page.waitForTimeout(30);
  }
  await page.getByRole('button', { name: '20 条新消息' }).waitFor();
  expect(await places()).toHaveLength(1);
});

test('older pages come in above while new messages come in below', async () => {
  const page = await app.open();
  await openChat(page);
  for (let pages = 1; pages <= 4; pages++) {
    const older = `/api/channels/${groupId}/messages`;
    const letGo = app.server.faults.hold(`GET ${older}`);
    const asked = page.waitForRequest((request) => request.url().includes(older));
    await list(page).evaluate((element) => element.scrollTo(0, -element.scrollHeight));
    await asked;
    await untilStill(page);
    const before = await oldest(page);
    const places = await watchMiddle(page);
    for (let i = 0; i < 5; i++) write(`第 ${pages} 页，第 ${i} 条`);
    letGo();
    await expect.poll(() => oldest(page)).not.toBe(before);
    await untilStill(page);
    expect(await places()).toHaveLength(1);
  }
  await page.getByRole('button', { name: '20 条新消息' }).tap();
  await expect.poll(() => offset(page)).toBe(0);
});

test('a quote leads to a message far up, from where one tap leads back', async () => {
  const page = await app.open();
  const far = chatOf(groupId).messages.at(-3000);
  if (!far) throw new Error('the group is too young');
  const newest = write('这个说过了', { replyTo: quoteOf(far) });
  await openChat(page);
  await rowOf(page, newest).getByRole('button', { name: far.senderName }).tap();
  await expect
    .poll(async () => {
      const { y = 0, height = 0 } = (await rowOf(page, far).boundingBox()) ?? {};
      return Math.abs(y + height / 2 - 421);
    })
    .toBeLessThan(2);
  await page.getByRole('button', { name: '回到最新' }).tap();
  await rowOf(page, newest).waitFor();
  await expect.poll(() => offset(page)).toBe(0);
});

/** An agent writes an answer of about three screens, 30 pieces a second. */
async function streamAnswer(onPiece: (piece: number) => Promise<void> = async () => {}) {
  const { world } = app.server;
  const group = chatOf(groupId);
  const agentId = [...group.members.keys()].find((id) => world.agents.has(id)) ?? me;
  const answer = post(world, group, world.user(agentId), { status: 'streaming' });
  const text =
    '先看现在的情况，再说为什么会这样。\n\n- 第一点，**完成率**低\n- 第二点，提示语难懂\n\n';
  for (let seq = 1; seq <= 90; seq++) {
    const patch = { channelId: groupId, messageId: answer.id, orderSeq: answer.orderSeq };
    answer.text += text;
    if (seq === 90) answer.status = 'done';
    world.push(group.members.keys(), 'msg.patch', { ...patch, seq, text, done: seq === 90 });
    await onPiece(seq);
    await new Promise((resolve) => setTimeout(resolve, 33));
  }
  return answer;
}

test('an answer that grows over three screens is followed, unless the member reads it', async () => {
  const page = await app.open();
  await openChat(page);
  let places: (() => Promise<number[]>) | undefined;
  await streamAnswer(async (piece) => {
    if (piece % 10 === 0 && piece < 50) expect(await offset(page)).toBe(0);
    if (piece !== 50) return;
    await scrollUp(page, 300);
    places = await watchMiddle(page);
  });
  expect(await places?.()).toHaveLength(1);
  expect(await offset(page)).toBeGreaterThan(1000);
});

test('what is written while the line is cut arrives once', async () => {
  const page = await app.open();
  await openChat(page);
  const { faults } = app.server;
  faults.refuseSockets = true;
  faults.dropSockets();
  const text = '断线时写的';
  await page.getByRole('textbox').fill(text);
  await page.getByRole('button', { name: '发送', exact: true }).tap();
  const shown = list(page).getByText(text);
  await shown.waitFor();
  faults.refuseSockets = false;
  const sent = () => chatOf(groupId).messages.filter((message) => message.text === text);
  const again = page.getByRole('button', { name: '重新发送' });
  await expect
    .poll(
      async () => {
        if (await again.isVisible()) await again.tap();
        return sent().length;
      },
      { timeout: 20_000 },
    )
    .toBe(1);
  const [message] = sent();
  if (message) await rowOf(page, message).waitFor();
  expect(await shown.count()).toBe(1);
  expect(await offset(page)).toBe(0);
});

test('what is in an open conversation is read, and the back key closes it', async () => {
  const group = chatOf(groupId);
  write('在吗');
  expect(group.unreadOf(me)).toBeGreaterThan(0);
  const page = await app.open();
  await openChat(page);
  await expect.poll(() => group.unreadOf(me)).toBe(0);
  await scrollUp(page, 800);
  write('还在吗');
  await page.getByRole('button', { name: '1 条新消息' }).waitFor();
  expect(group.unreadOf(me)).toBe(1);
  await page.getByRole('button', { name: '1 条新消息' }).tap();
  await expect.poll(() => group.unreadOf(me)).toBe(0);
  await page.goBack();
  await list(page).waitFor({ state: 'detached' });
  write('那我走了');
  await page.locator(`[data-row="${groupId}"]`).getByText('那我走了').waitFor();
  expect(group.unreadOf(me)).toBe(1);
});

test('a notification leads to what is new, also where the member reads further up', async () => {
  // Stands in for the host app, which tells of tapped notifications.
  const prepare = (page: Page) =>
    page.addInitScript(() => Object.assign(window, { kelvoHost: { call: async () => undefined } }));
  const page = await app.open({ prepare });
  await openChat(page);
  await scrollUp(page, 1200);
  const news = write('你在哪？');
  await page.getByRole('button', { name: '1 条新消息' }).waitFor();
  await page.evaluate((channelId) => {
    const args = { extras: { channelId } };
    const detail = { channel: 'kelvo_mobile/push', method: 'notificationOpened', args };
    window.dispatchEvent(new CustomEvent('kelvo-host-call', { detail }));
  }, groupId);
  await expect.poll(() => offset(page)).toBe(0);
  await rowOf(page, news).waitFor();
});

test('the on-screen keyboard lifts the composer and the newest messages with it', async () => {
  const page = await app.open({ prepare: addKeyboard });
  await openChat(page);
  const newest = rowOf(page, chatOf(groupId).lastMessage ?? { id: '' });
  const bottom = async () => {
    const { y = 0, height = 0 } = (await newest.boundingBox()) ?? {};
    return Math.round(y + height);
  };
  const before = await bottom();
  await page.getByRole('textbox').tap();
  await raiseKeyboard(page, 300);
  await expect.poll(bottom).toBe(before - 300);
  await raiseKeyboard(page, 0);
  await expect.poll(bottom).toBe(before);
});

test('a conversation that could not be loaded can be tried again', async () => {
  const page = await app.open();
  const call = `GET /api/channels/${groupId}/messages`;
  app.server.faults.fail(call, 500);
  await page.locator(`[data-row="${groupId}"]`).tap();
  await page.getByText('加载失败').waitFor();
  await tryAgain(page.getByRole('button', { name: '重试', exact: true }), app.server.faults, call);
  await rowOf(page, chatOf(groupId).lastMessage ?? { id: '' }).waitFor();
});

test('the messages come in where they stay: the composer has its room before them', async () => {
  const page = await app.open();
  const row = page.locator(`[data-row="${groupId}"]`);
  await row.waitFor();
  const heights = await page.evaluateHandle(() => {
    const heights = new Set<number>();
    const watch = () => {
      const list = document.querySelector('[data-testid="chat-list"]');
      if (list) heights.add(list.clientHeight);
      requestAnimationFrame(watch);
    };
    watch();
    return heights;
  });
  await openChat(page);
  await page.getByPlaceholder('发消息…').waitFor();
  expect(await heights.evaluate((heights) => heights.size)).toBe(1);
});

test('dots that pulse leave the page asleep', async () => {
  const page = await app.open();
  await openChat(page);
  await untilStill(page);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  const restyles = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'RecalcStyleCount')?.value ?? 0;
  };
  const turns = (count: number) =>
    page.evaluate(async (count) => {
      const dot = document
        .getAnimations()
        .find(({ effect }) => effect?.getTiming().iterations === Number.POSITIVE_INFINITY);
      const turn = () => dot?.effect?.getComputedTiming().currentIteration ?? Number.NaN;
      for (const last = turn() + count; turn() < last; ) {
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
    }, count);
  await turns(1);
  const restylesOfTurns = async () => {
    const before = await restyles();
    await turns(3);
    return (await restyles()) - before;
  };
  // Whoever listens to their turns brings several each time. Other things may still come in at first.
  await expect.poll(restylesOfTurns, { timeout: 30_000 }).toBeLessThan(12);
});

test('who listens hears what comes in once, and reads who wrote what', async () => {
  const page = await app.open();
  await openChat(page);
  const { senderName } = write('图到了');
  const said = page.getByRole('img', { name: `${senderName}：图到了`, exact: true });
  await said.waitFor({ state: 'attached' });
  await said.waitFor({ state: 'detached' });
  await page.getByRole('textbox', { name: '发消息…' }).fill('谢谢');
  await page.getByRole('button', { name: '发送' }).tap();
  await expect
    .poll(() => list(page).ariaSnapshot())
    .toMatch(
      new RegExp(
        [
          `- button "${senderName}"`,
          `- text: ${senderName} 图到了`,
          '- time: [0-9:]+',
          '- img "我"',
          '- text: 谢谢',
          '- time: [0-9:]+$',
        ].join('\\n'),
      ),
    );
});
