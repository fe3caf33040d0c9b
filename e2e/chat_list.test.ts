import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { Channel } from '../server/world/channel';
import { listedChannels, listPosition } from '../server/world/channel_summary';
import { post } from '../server/world/posting';
import { finger } from './support/finger';
import { journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();
const me = 'usr_demo';

/** The member's conversations that are neither pinned nor with an agent, the last active first. */
const chats = () =>
  listedChannels(app.server.world, me)
    .filter((chat) => !isPinned(chat) && !app.server.world.agents.has(chat.peerOf(me) ?? ''))
    .sort((a, b) => b.lastActiveTs - a.lastActiveTs);

function chatAt(index: number): Channel {
  const chat = chats()[index];
  if (!chat) throw new Error('the member has too few conversations');
  return chat;
}

function write(chat: Channel, text: string): void {
  const { world } = app.server;
  const writer = [...chat.members.keys()].find((id) => id !== me) ?? me;
  post(world, chat, world.user(writer), { text });
}

const rowOf = (page: Page, chat: Channel) => page.locator(`[data-row="${chat.id}"]`);
const failure = (page: Page) => page.getByText('操作失败，请稍后重试');
const isPinned = (chat: Channel) => chat.members.get(me)?.pinnedAt !== undefined;

/** The keys of the rows that are there, from top to bottom. */
const order = (page: Page) =>
  page
    .locator('[data-row]')
    .evaluateAll((rows) =>
      (rows as HTMLElement[])
        .sort((a, b) => a.offsetTop - b.offsetTop)
        .map((row) => row.dataset.row),
    );

async function middleOf(page: Page, chat: Channel) {
  // Waits until the row has come to rest.
  await rowOf(page, chat).click({ trial: true });
  const box = await rowOf(page, chat).boundingBox();
  if (!box) throw new Error('the row is not on screen');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

/** Pulls the row to the left with a quick finger, and soon taps what lies behind it. */
async function swipeAndTap(page: Page, chat: Channel, action: string): Promise<void> {
  const { swipe } = await finger(page);
  // After a touch the list holds its order for a moment, and only then moves its rows.
  await page.waitForTimeout(400);
  const { x, y } = await middleOf(page, chat);
  await swipe(x, y, -160);
  await rowOf(page, chat).getByRole('button', { name: action, exact: true }).tap();
}

test('the first conversations show before those below the screen are made ready', async () => {
  const page = await app.open({
    prepare: (page) =>
      page.addInitScript(() => {
        const shown = () => document.querySelectorAll('[data-row]').length;
        new MutationObserver((_, observer) => {
          if (shown() === 0) return;
          observer.disconnect();
          document.documentElement.dataset.firstRows = `${shown()}`;
        }).observe(document, { childList: true, subtree: true });
      }),
  });
  const rows = page.locator('[data-row]');
  await expect.poll(() => rows.count()).toBeGreaterThan(20);
  const first = Number(await page.locator('html').getAttribute('data-first-rows'));
  expect(first).toBeGreaterThan(9);
  expect(first).toBeLessThan(15);
});

test('a message in a chat far down brings its row to the top, and the others make room once', async () => {
  const page = await app.open({
    prepare: async (page) => {
      await page.addInitScript(() => {
        const glides: (string | undefined)[] = [];
        const { animate } = Element.prototype;
        Element.prototype.animate = function (this: HTMLElement, ...how) {
          if (this.dataset?.row) glides.push(this.dataset.row);
          return animate.apply(this, how);
        };
        Object.assign(window, { glides });
      });
    },
  });
  const top = chatAt(0);
  await rowOf(page, top).waitFor();
  const before = await order(page);
  const far = chatAt(20);
  await page.evaluate(() => {
    (window as unknown as { glides: string[] }).glides.length = 0;
  });
  write(far, '都看一下这个');

  const row = rowOf(page, far);
  await row.getByText('都看一下这个').waitFor();
  const place = before.indexOf(top.id);
  const after = [...before.slice(0, place), far.id, ...before.slice(place)];
  await expect.poll(async () => (await order(page)).slice(0, 8)).toEqual(after.slice(0, 8));
  const glides = await page.evaluate(() => (window as unknown as { glides: string[] }).glides);
  expect(glides).toContain(top.id);
  expect(new Set(glides).size).toBe(glides.length);
});

test('a tap opens the conversation that it was meant for, whatever moves meanwhile', async () => {
  const page = await app.open();
  const chat = chatAt(2);
  await rowOf(page, chat).waitFor();
  const { down, up } = await finger(page);
  const { x, y } = await middleOf(page, chat);
  await down(x, y);
  const far = chatAt(8);
  write(far, '插一句');
  await rowOf(page, far).getByText('插一句').waitFor();
  // Longer than the order of the rows needs to change.
  await page.waitForTimeout(400);
  await up();
  await page.getByRole('heading', { name: chat.name }).waitFor();
});

test('a tap on a row that glides opens its conversation, not the one that glides there', async () => {
  const page = await app.open();
  const chat = chatAt(2);
  await rowOf(page, chatAt(8)).waitFor();
  const { down, up } = await finger(page);
  const { x } = await middleOf(page, chat);
  // What comes while the first rows are made stands in its place at once.
  await untilStill(page);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Animation.enable');
  await devtools.send('Animation.setPlaybackRate', { playbackRate: 0 });
  write(chatAt(8), '插一句');
  const glides = (row: Element) => row.getAnimations().length > 0;
  await expect.poll(() => rowOf(page, chat).evaluate(glides)).toBe(true);
  const { y, height } = (await rowOf(page, chat).boundingBox()) ?? expect.unreachable();
  const bottom = y + height - 8;
  const underFinger = () =>
    page.evaluate(
      ([x, y]) => document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-row]')?.dataset.row,
      [x, bottom] as const,
    );
  await down(x, bottom);
  const touched = (await underFinger()) ?? '';
  await devtools.send('Animation.setPlaybackRate', { playbackRate: 1 });
  await expect.poll(underFinger).not.toBe(touched);
  await up();
  const { name = '' } = app.server.world.channels.get(touched) ?? {};
  await page.getByRole('heading', { name }).waitFor();
});

test('the list comes also while there is no live link', async () => {
  app.server.faults.refuseSockets = true;
  const page = await app.open();
  await rowOf(page, chatAt(0)).waitFor();
});

test('a list that cannot be read says so where its rows would be', async () => {
  const { faults } = app.server;
  faults.refuseSockets = true;
  faults.cut('GET /api/channels');
  const page = await app.open();
  const retry = page.getByRole('button', { name: '重试' });
  await expect.poll(async () => (await retry.boundingBox())?.y).toBeLessThan(300);
  faults.clear();
  await retry.tap();
  await rowOf(page, chatAt(0)).waitFor();
});

test('swiped rows are muted, pinned and deleted; what the server refuses is undone', async () => {
  const page = await app.open();
  const chat = chatAt(1);
  const row = rowOf(page, chat);
  await row.waitFor();
  // The rows below the screen come a little later.
  const topRows = async () => (await order(page)).slice(0, 5);
  const before = await topRows();

  app.server.faults.fail('POST /api/channels/:channelId/pin', 500, {}, 1);
  await swipeAndTap(page, chat, '置顶');
  await failure(page).waitFor();
  await expect.poll(topRows).toEqual(before);
  await swipeAndTap(page, chat, '置顶');
  await expect.poll(async () => (await order(page))[0]).toBe(chat.id);
  await expect.poll(() => isPinned(chat)).toBe(true);

  await swipeAndTap(page, chat, '免打扰');
  await expect.poll(() => chat.members.get(me)?.muted).toBe(true);

  const hide = 'POST /api/channels/:channelId/hide';
  const deliver = app.server.faults.hold(hide, 1);
  await swipeAndTap(page, chat, '删除');
  await expect.poll(() => chat.members.get(me)?.hidden).toBe(true);
  post(app.server.world, chat, app.server.world.user('usr_shen'), { text: '等等，还有一件事' });
  await row.getByText('还有一件事').waitFor();
  deliver();
  await row.tap();
  await page.getByRole('button', { name: '返回' }).tap();

  app.server.faults.fail(hide, 500, {}, 1);
  await swipeAndTap(page, chat, '删除');
  await failure(page).waitFor();
  await swipeAndTap(page, chat, '删除');
  await row.waitFor({ state: 'detached' });
  await expect.poll(() => chat.members.get(me)?.hidden).toBe(true);
});

test('a conversation that a mouse has dragged open stays open', async () => {
  const page = await app.open();
  const chat = chatAt(3);
  await rowOf(page, chat).waitFor();
  const { x, y } = await middleOf(page, chat);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x - 160, y, { steps: 8 });
  await page.mouse.up();
  // Longer than it would need to snap shut.
  await page.waitForTimeout(400);
  await rowOf(page, chat).getByRole('button', { name: '置顶', exact: true }).click();
  await expect.poll(() => isPinned(chat)).toBe(true);
});

test('a tap that stops the flying list opens nothing, also soon after a row was swiped', async () => {
  const page = await app.open();
  const chat = chatAt(1);
  await rowOf(page, chat).waitFor();
  await expect.poll(() => app.server.faults.sockets.size).toBe(1);
  const { x, y } = await middleOf(page, chat);
  const { swipe, down, up } = await finger(page);
  for (const way of [-160, 160]) {
    await swipe(x, y, way);
    await page.waitForTimeout(300);
  }
  // Far and at once, so that the list still flies when a busy machine taps.
  await swipe(x, 700, 0, -600);
  await Promise.all([down(x, 500), up()]);
  // Longer than it takes to open a chat.
  await page.waitForTimeout(500);
  expect(await page.getByPlaceholder('发消息…').count()).toBe(0);
});

test('on a tablet, a long press offers the same in a menu, and all ways to show the list', async () => {
  const page = await app.open({ device: 'pad' });
  const chat = chatAt(2);
  await rowOf(page, chat).waitFor();
  const { down, up } = await finger(page);
  const { x, y } = await middleOf(page, chat);
  await down(x, y);
  await page.getByTestId('chat-row-identity-card').waitFor();
  await up();
  await page.getByRole('button', { name: '置顶', exact: true }).click();
  await expect.poll(() => isPinned(chat)).toBe(true);
  await expect.poll(async () => (await order(page))[0]).toBe(chat.id);

  const density = await page.getByTestId('chat-list-density-btn').boundingBox();
  if (!density) throw new Error('the list can only be shown in one way');
  await down(density.x + density.width / 2, density.y + density.height / 2);
  const names = page.getByRole('radio', { name: '头像 + 名字' });
  await names.waitFor();
  await up();
  await names.tap();
  await page.getByLabel('列表显示：头像 + 名字，点一下切换').waitFor();
});

test('with keys alone, a conversation is written to and deleted; none gets the focus under the tab bar', async () => {
  const page = await app.open({ device: 'pad' });
  const chat = chatAt(3);
  const row = rowOf(page, chat).getByRole('button').first();
  await row.focus();
  await page.keyboard.press('Enter');
  const field = page.getByPlaceholder('发消息…');
  await field.waitFor();
  await expect.poll(() => field.evaluate((one) => one === document.activeElement)).toBe(true);

  await row.focus();
  const bar = await page.getByRole('navigation').boundingBox();
  // Down the list, where the first rows are let go, and back up.
  for (let i = 0; i < 48; i++) {
    await page.keyboard.press(i < 24 ? 'Tab' : 'Shift+Tab');
    const bottom = await page.evaluate(
      () => document.activeElement?.closest('[data-row]')?.getBoundingClientRect().bottom,
    );
    expect(bottom).toBeLessThanOrEqual(bar?.y ?? 0);
  }
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await rowOf(page, chat).waitFor({ state: 'detached' });
});

test('scrolling on reads page after page down to the oldest conversation', async () => {
  const page = await app.open();
  const last = listedChannels(app.server.world, me)
    .map((chat) => ({ chat, place: listPosition(chat, me).slice(0, 2).map(Number) }))
    .sort(
      (a, b) => Number(a.place[0]) - Number(b.place[0]) || Number(a.place[1]) - Number(b.place[1]),
    )
    .at(-1)?.chat;
  if (!last) throw new Error('the member has no conversations');
  await page.locator('[data-row]').first().waitFor();
  await page.mouse.move(190, 500);
  await expect
    .poll(
      async () => {
        await page.mouse.wheel(0, 3000);
        return rowOf(page, last).isVisible();
      },
      { timeout: 20_000 },
    )
    .toBe(true);
});

test('messages that pour in while the member scrolls leave a list that is whole and in order', async () => {
  const page = await app.open();
  await page.locator('[data-row]').first().waitFor();
  await page.mouse.move(190, 500);
  const all = chats();
  for (let i = 0; i < 100; i++) {
    const chat = all[(i * 7) % all.length];
    if (chat) write(chat, `第 ${i} 条`);
    if (i % 5 === 0) await page.mouse.wheel(0, i < 50 ? 300 : -320);
    await page.waitForTimeout(20);
  }
  const pinned = listedChannels(app.server.world, me).filter(isPinned).length;
  await expect
    .poll(async () => {
      // A list that keeps its place for a new row ends the way that the wheel has begun.
      await page.mouse.wheel(0, -10_000);
      return (await order(page)).slice(pinned, pinned + 8);
    })
    .toEqual(
      chats()
        .slice(0, 8)
        .map((chat) => chat.id),
    );
});

test('a message that comes while the list is read again stays in it', async () => {
  const page = await app.open({ reducedMotion: true });
  const [quiet, busy] = [chatAt(1), chatAt(6)];
  await rowOf(page, quiet).waitFor();
  const { faults, world } = app.server;
  const letGo = faults.hold('GET /api/channels', 1);
  // Nobody is told of this one: only the list brings it.
  const writer = [...quiet.members.keys()].find((id) => id !== me) ?? me;
  quiet.append('m_untold', world.user(writer), { text: '列表里才有的' }, Date.now());
  const asked = page.waitForRequest(/api\/channels\?/);
  faults.dropSockets();
  await asked;
  write(busy, '读列表时来的');
  await rowOf(page, busy).getByText('读列表时来的').waitFor();
  letGo();
  await rowOf(page, quiet).getByText('列表里才有的').waitFor();
  expect(await rowOf(page, busy).getByText('读列表时来的').isVisible()).toBe(true);
  expect((await order(page)).indexOf(busy.id)).toBeLessThan((await order(page)).indexOf(quiet.id));
});

test('who is far down the list stays at the same conversations, whoever writes, after a reconnect, and after another app', async () => {
  const { faults, world } = app.server;
  const groups = Array.from({ length: 90 }, (_, i) => {
    const group = new Channel(`ch_far_${i}`, 'group', `远群 ${i}`, me, 1000 * (90 - i));
    group.join(me);
    group.join('usr_demo2');
    world.channels.set(group.id, group);
    return group;
  });
  const [beside, seen] = groups.slice(59);
  if (!seen || !beside) throw new Error('no groups');
  const page = await app.open({ reducedMotion: true });
  await page.locator('[data-row]').first().waitFor();
  await page.mouse.move(190, 500);
  const place = async () => (await rowOf(page, seen).boundingBox())?.y ?? 0;
  // Rows are there before they are on screen. Most of those on it are to be below this one.
  const scrollDown = async () => {
    const way = (await rowOf(page, seen).isVisible()) ? (await place()) - 200 : 1000;
    await page.mouse.wheel(0, way);
    await untilStill(page);
    return Math.abs(way) < 1;
  };
  await expect.poll(scrollDown, { timeout: 60_000 }).toBe(true);
  const before = await place();

  // Where a row leaves the screen, the larger part of that stays: this one is among the last, however far the list ran.
  const below = groups[60 + Math.floor((650 - before) / 72)] ?? expect.unreachable();
  write(below, '当着面来的');
  await rowOf(page, below).waitFor({ state: 'detached' });
  expect(await place()).toBe(before);

  faults.refuseSockets = true;
  faults.dropSockets();
  for (const group of groups.slice(-3)) write(group, '断线时来的');
  beside.name = '列表读过了';
  faults.refuseSockets = false;
  await rowOf(page, beside).getByText('列表读过了').waitFor({ timeout: 20_000 });
  await expect.poll(place).toBe(before);

  const turn = (state: 'hidden' | 'visible') =>
    page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, state);
  await turn('hidden');
  for (const group of groups.slice(-6, -3)) write(group, '在别的应用里时来的');
  write(beside, '也来了一条');
  // Over the link that still stands, before the page can be seen again.
  await page.waitForTimeout(300);
  await turn('visible');
  await rowOf(page, beside).waitFor({ state: 'detached' });
  await expect.poll(place).toBe(before);
});
