import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { TestMember } from '../server/test_member';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();

async function openContacts(options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await page.getByRole('button', { name: /^通讯录/ }).tap();
  await page.getByTestId('contacts-new-friends').waitFor();
  return page;
}

/** Slides a finger along the letters, from the first to the wanted one. */
async function slideTo(page: Page, letter: string): Promise<void> {
  const rail = page.getByTestId('contacts-index-rail');
  // Nothing lies over it any more.
  await rail.tap({ trial: true });
  const middle = async (text: string) => {
    const cell = rail.getByText(text, { exact: true });
    const box = await cell.boundingBox();
    return { x: (box?.x ?? 0) + 8, y: (box?.y ?? 0) + 8 };
  };
  const devtools = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: object[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: touchPoints as never });
  const [from, to] = [await middle('B'), await middle(letter)];
  await send('touchStart', [from]);
  for (const part of [0.3, 0.7, 1]) {
    // Faster than a finger can, the browser would take the next tap for the end of a fling.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    await send('touchMove', [{ x: from.x, y: from.y + part * (to.y - from.y) }]);
  }
  await send('touchEnd', []);
}

test('a friend is found by the letters, and the way back leads to the same place', async () => {
  const page = await openContacts();
  const { name } = app.server.world.user('usr_shen');
  const friend = page.getByTestId('fr-usr_shen');
  expect(await friend.count()).toBe(0);
  await slideTo(page, 'S');
  await friend.tap();
  await page.getByPlaceholder('发消息…').waitFor();
  await page.getByRole('heading', { name }).waitFor();
  await page.goBack();
  await friend.tap({ trial: true });
});

test('a chat that the list has not come to yet tells whom it is with', async () => {
  const page = await openContacts();
  await page.getByTestId('fr-usr_025').tap();
  await page.getByPlaceholder('发消息…').waitFor();
  await page.getByRole('heading', { name: app.server.world.user('usr_025').name }).waitFor();
});

test('an agent that was made on another device is the member’s here, too, and so is its chat', async () => {
  const page = await openContacts({ device: 'pad' });
  const phone = await TestMember.signIn(app.server, 'demo');
  const { body } = await phone.call('POST', '/api/agents', { name: '手机上的', modelRef: 'm' });
  const { id, dmChannelId: channelId } = body.data as Record<string, string>;
  await page.getByTestId(`ag-${id}`).waitFor();
  await page.getByRole('button', { name: /^消息/ }).tap();
  await page.locator(`[data-row="${channelId}"]`).tap();
  await page.getByRole('button', { name: '工作状态' }).waitFor();
});

test('contacts that could not be loaded come by themselves', async () => {
  const { faults } = app.server;
  faults.cut('/api/friends/index');
  const page = await app.open();
  await page.getByRole('button', { name: /^通讯录/ }).tap();
  await page.getByText('通讯录加载失败').waitFor();
  faults.clear();
  await page.getByTestId('org-org_yunshan').waitFor();
});

test('a request is accepted, after a failure, and the new friend is in the list', async () => {
  const { faults, world } = app.server;
  const page = await openContacts();
  await page.getByTestId('contacts-new-friends').tap();
  const request = [...world.approvals.values()].find(({ targetId }) => targetId === 'usr_demo');
  const applicant = world.user(request?.applicantId ?? '');
  // The smallest part of the page with both the picture and the answers.
  const row = page
    .locator('div')
    .filter({ has: page.getByRole('button', { name: `查看${applicant.name}的资料` }) })
    .filter({ has: page.getByRole('button', { name: '同意' }) })
    .last();
  faults.fail('/api/friend-requests/:refId/approve', 500, {}, 1);
  await row.getByRole('button', { name: '同意' }).tap();
  await page.getByText('服务器开小差了').waitFor();
  await row.getByRole('button', { name: '同意' }).tap();
  await page.getByText('已添加').waitFor();
  expect(world.friends.get('usr_demo')?.has(applicant.id)).toBe(true);
  await page.getByRole('button', { name: '返回' }).tap();
  await slideTo(page, 'Z');
  await page.getByText(`@${applicant.account}`).waitFor();
});

test('somebody is found by their account and asked to be a friend', async () => {
  const { world } = app.server;
  const friends = world.friends.get('usr_demo');
  const stranger = [...world.users.values()].findLast(
    ({ id, memberType }) => memberType === 'human' && id !== 'usr_demo' && !friends?.has(id),
  );
  const page = await openContacts({ device: 'pad' });
  await page.getByRole('button', { name: '添加好友' }).tap();
  const field = page.getByPlaceholder('完整账号');
  await field.fill('nobody.at.all');
  await field.press('Enter');
  await page.getByText('没有找到账号为「nobody.at.all」的用户').waitFor();
  await field.fill(` @${stranger?.account}`);
  await page.getByRole('button', { name: '搜索' }).tap();
  await page.getByRole('heading', { name: stranger?.name }).waitFor();
  await page.getByTestId('add-friend-send').tap();
  await page.getByText('已发送申请').waitFor();
  const requests = [...world.approvals.values()].filter((one) => one.targetId === stranger?.id);
  expect(requests).toHaveLength(1);
});

test('on a tablet an organisation stands beside the contacts, and then the chat with a member', async () => {
  const { world } = app.server;
  const org = world.orgs.get('org_yunshan');
  const waiting = org?.joinRequests.size ?? 0;
  const page = await openContacts({ device: 'pad' });
  const entry = page.getByTestId('org-org_yunshan');
  await entry.tap();
  await page.getByRole('heading', { name: '待审批' }).waitFor();
  expect(await entry.getAttribute('aria-current')).toBe('true');
  await page.getByRole('button', { name: '同意' }).first().tap();
  await expect.poll(() => page.getByRole('button', { name: '同意' }).count()).toBe(waiting - 1);
  expect(org?.joinRequests.size).toBe(waiting - 1);

  // Further departments come as the member scrolls.
  const further = page.getByRole('heading', { name: '服务端', exact: true });
  expect(await further.count()).toBe(0);
  await expect
    .poll(async () => {
      await page.locator('[data-testid^="om-"]').last().scrollIntoViewIfNeeded();
      return further.count();
    })
    .toBe(1);
  const colleague = page
    .locator('[data-testid^="om-usr_"]:not([data-testid="om-usr_demo"])')
    .last();
  await colleague.tap();
  await page.getByPlaceholder('发消息…').waitFor();
  expect(await entry.getAttribute('aria-current')).toBeNull();

  // The second time, the chat is still open behind the organisation.
  for (const _ of ['first', 'second']) {
    await entry.tap();
    await page.getByRole('heading', { name: '待审批' }).waitFor();
    await page.getByTestId('ag-agent_aqi').tap();
    await page.getByPlaceholder('发消息…').waitFor();
  }
});

test('who wants to join an organisation comes with its members, not above them later', async () => {
  const { faults } = app.server;
  const requests = '/api/orgs/:orgId/join-requests';
  const page = await openContacts();
  const heading = page.getByRole('heading', { name: '待审批' });
  const letGo = faults.stall(requests);
  const asked = page.waitForResponse('**/nodes?*');
  await page.getByTestId('org-org_yunshan').tap();
  await asked;
  const member = page.locator('[data-testid^="om-"]').first();
  const isShown = member.waitFor();
  letGo();
  await isShown;
  expect(await heading.count()).toBe(1);
  await page.goBack();
  await member.waitFor({ state: 'detached' });

  // When they could not be read the members show all the same, and the requests come by themselves.
  faults.fail(requests, 500, {}, 1);
  await page.getByTestId('org-org_readers').tap();
  await member.waitFor();
  await heading.waitFor();
});

test('a chat that comes late does not open over what the member went on to', async () => {
  const { faults, world } = app.server;
  const goOn = {
    phone: async (page: Page) => {
      await page.getByRole('button', { name: /^消息/ }).tap();
      await page.locator('[data-row="ch_product"]').tap();
      await page.getByPlaceholder('发消息…').tap();
    },
    pad: (page: Page) => page.getByTestId('org-org_yunshan').tap(),
  };
  for (const device of ['phone', 'pad'] as const) {
    const page = await openContacts({ device });
    const letGo = faults.stall('POST /api/dms');
    const friend = device === 'pad' ? 'usr_025' : 'usr_bai';
    const { name } = world.user(friend);
    await page.getByTestId(`fr-${friend}`).tap();
    await goOn[device](page);
    const answered = page.waitForResponse('**/api/dms');
    letGo();
    await answered;
    // Longer than a page needs to come.
    await page.waitForTimeout(700);
    expect(await page.getByRole('heading', { name, exact: true }).count()).toBe(0);
    faults.clear();
  }
});
