import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { drawPicture } from '../server/drawing/picture';
import { TestMember } from '../server/test_member';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();

async function openTab(options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await page.getByRole('button', { name: '编辑资料' }).waitFor();
  return page;
}

async function changePassword(page: Page, old: string, fresh: string): Promise<void> {
  await page.getByTestId('me-row-password').tap();
  await page.getByLabel('当前密码').fill(old);
  await page.getByLabel('新密码', { exact: true }).fill(fresh);
  await page.getByLabel('确认新密码').fill(fresh);
  await page.getByRole('button', { name: '修改', exact: true }).tap();
}

/** Two fingers on the screen go apart, or together. */
async function pinch(page: Page, from: number, to: number) {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...xs: number[]) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: xs.map((x, id) => ({ x, y: 400, id })),
    });
  const steps = 7;
  await touch('touchStart', 195 - from, 195 + from);
  for (let step = 1; step <= steps; step++) {
    const reach = from + ((to - from) * step) / steps;
    await touch('touchMove', 195 - reach, 195 + reach);
  }
  await touch('touchEnd');
}

/** Leads to the page on which the picture is cut out. */
async function choosePicture(page: Page) {
  await page.getByRole('button', { name: '更换头像' }).tap();
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '从相册选择' }).tap();
  const buffer = drawPicture('me', 900, 600);
  await (await choosing).setFiles({ name: 'me.png', mimeType: 'image/png', buffer });
  return page.getByTestId('crop-stage').locator('img');
}

test('a picture is chosen, zoomed with two fingers and becomes the avatar, also after a failure', async () => {
  const { faults, world } = app.server;
  const page = await openTab();
  const old = world.user('usr_demo').avatar;
  const picture = await choosePicture(page);
  const before = (await picture.boundingBox())?.width ?? 0;
  await pinch(page, 35, 105);
  expect((await picture.boundingBox())?.width).toBeGreaterThan(before * 2);
  faults.fail('/api/upload', 503, {}, 1);
  await page.getByRole('button', { name: '完成' }).tap();
  await page.getByText('没能更换头像：服务器暂时出了问题，请稍后重试').waitFor();
  expect(world.user('usr_demo').avatar).toBe(old);

  await choosePicture(page);
  await page.getByRole('button', { name: '完成' }).tap();
  const avatar = page.getByRole('button', { name: '更换头像' }).locator('img[data-loaded]').last();
  const sizeOf = (image: HTMLImageElement) => image.naturalWidth;
  await expect.poll(() => avatar.evaluate(sizeOf)).toBe(512);
  expect(world.user('usr_demo').avatar).not.toBe(old);
});

test('a page that was enlarged before can be made small again over a picture', async () => {
  const page = await openTab();
  await (await choosePicture(page)).waitFor();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setPageScaleFactor', { pageScaleFactor: 2 });
  const scale = () => page.evaluate(() => window.visualViewport?.scale);
  await expect.poll(scale).toBe(2);
  await pinch(page, 105, 35);
  await expect.poll(scale).toBe(1);
});

test('a new signature shows, a wrong password is told, a new one ends the sign-in', async () => {
  const page = await openTab({ account: 'demo2' });
  const edit = page.getByRole('button', { name: '编辑资料' });
  const signature = page.getByLabel('签名');
  const { name } = app.server.world.user('usr_demo2');
  await edit.tap();
  await page.getByLabel('昵称').fill('给错了');
  await page.getByRole('button', { name: '关闭' }).tap();
  await page.getByRole('button', { name: '放弃修改' }).tap();
  await signature.waitFor({ state: 'detached' });
  await edit.tap();
  await signature.fill(' 慢慢来 ');
  // A tap beside the sheet loses nothing unasked, a new page nothing at all.
  await page.touchscreen.tap(195, 20);
  await page.getByRole('button', { name: '取消' }).last().tap();
  await page.reload();
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await edit.tap();
  app.server.faults.lose('PATCH /api/users/:userId', 1);
  await page.getByRole('button', { name: '保存' }).tap();
  await page.getByText('慢慢来').waitFor();
  expect(app.server.world.user('usr_demo2').name).toBe(name);

  await changePassword(page, 'nope', 'secret7');
  await page.getByText('当前密码不正确').waitFor();
  await page.getByLabel('当前密码').fill('demo1234');
  // The server does it, and nobody hears of it.
  app.server.faults.lose('/api/auth/change-password', 1);
  await page.getByRole('button', { name: '修改', exact: true }).tap();
  await page.getByText('密码已修改，请用新密码重新登录').waitFor();
  await page.getByPlaceholder('密码', { exact: true }).waitFor();
});

test('who is signed out before the answer comes is still told that the password has changed', async () => {
  const { faults, world } = app.server;
  const account = world.account('usr_demo2');
  account.password = 'demo1234';
  const page = await openTab({ account: 'demo2' });
  const letAnswerGo = faults.hold('/api/auth/change-password');
  await changePassword(page, 'demo1234', 'secret8');
  await expect.poll(() => account.password).toBe('secret8');
  faults.dropSockets();
  await page.getByPlaceholder('密码', { exact: true }).waitFor();
  letAnswerGo();
  await page.getByText('密码已修改，请用新密码重新登录').waitFor();
});

test('a name that this device has had no news of shows at the first look', async () => {
  const page = await app.open();
  const user = app.server.world.user('usr_demo');
  const { name } = user;
  user.name = '换了名字';
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await page.getByText('换了名字').waitFor();
  user.name = name;
});

test('a signature that is written on another device shows at once', async () => {
  app.server.world.user('usr_demo').signature = '旧的签名';
  const other = await TestMember.signIn(app.server, 'demo');
  const page = await openTab();
  await page.getByText('旧的签名').waitFor();
  await other.call('PATCH', '/api/users/usr_demo', { signature: '另一台写的签名' });
  await page.getByText('另一台写的签名').waitFor();
  await page.getByRole('button', { name: '编辑资料' }).tap();
  expect(await page.getByLabel('签名').inputValue()).toBe('另一台写的签名');
});

test('a signature that was on its way when the page went takes the place of a newer one only after a question', async () => {
  const { faults, world } = app.server;
  const user = world.user('usr_demo');
  user.signature = '旧的签名';
  const page = await openTab();
  await page.getByText('旧的签名').waitFor();
  const edit = page.getByRole('button', { name: '编辑资料' });
  const signature = page.getByLabel('签名');
  await edit.tap();
  await signature.fill('早些写的');
  const letGo = faults.hold('PATCH /api/users/:userId');
  faults.heldKinds.add('user.updated');
  const save = page.getByRole('button', { name: '保存' });
  await save.tap();
  await expect.poll(() => user.signature).toBe('早些写的');
  await page.reload();
  letGo();
  user.signature = '另一台写的';
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await page.getByText('另一台写的').waitFor();
  await edit.tap();
  expect(await signature.inputValue()).toBe('早些写的');
  await save.tap();
  await page.getByText('现在是「另一台写的」').waitFor();
  expect(user.signature).toBe('另一台写的');
  await page.getByRole('button', { name: '换成我写的' }).tap();
  await expect.poll(() => user.signature).toBe('早些写的');
});

test('the member signs out without a network', async () => {
  const page = await openTab();
  app.server.faults.cut('/api/auth/logout');
  await page.getByRole('button', { name: '退出登录' }).tap();
  await page.getByRole('button', { name: '退出', exact: true }).tap();
  await page.getByPlaceholder('密码', { exact: true }).waitFor();
  await page.reload();
  await page.getByPlaceholder('密码', { exact: true }).waitFor();
});

test('a chosen theme holds after a restart, and before the app is there', async () => {
  const page = await openTab();
  await page.getByTestId('me-row-theme').tap();
  await page.getByTestId('me-theme-dark').tap();
  await page.getByText('始终使用深色外观').waitFor();
  const colour = () =>
    page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor);
  await page.route('**/*.js', (script) => script.abort());
  await page.reload();
  expect(await colour()).toBe('rgb(0, 0, 0)');
  await page.unroute('**/*.js');
  await page.reload();
  await page.getByRole('button', { name: '我', exact: true }).waitFor();
  expect(await colour()).toBe('rgb(0, 0, 0)');
});

test('a signature that cannot be read is not shown as empty', async () => {
  const { faults, world } = app.server;
  const user = world.user('usr_demo');
  user.signature = '';
  const prepare = () => {
    user.signature = '慢慢来';
    faults.fail('GET /api/users/:userId', 500);
  };
  const page = await openTab({ prepare });
  const edit = page.getByRole('button', { name: '编辑资料' });
  await edit.tap();
  await page.getByPlaceholder('没能读取，稍后再改').waitFor();
  faults.clear();
  await page.getByRole('button', { name: '关闭', exact: true }).tap();
  await edit.tap();
  await expect.poll(() => page.getByLabel('签名').inputValue()).toBe('慢慢来');
});

test('a signature that the device knows can be changed before the server tells it', async () => {
  const { faults, world } = app.server;
  const user = world.user('usr_demo');
  user.signature = '慢慢来';
  const prepare = () => void faults.hold('GET /api/users/:userId');
  const page = await openTab({ prepare });
  await page.getByRole('button', { name: '编辑资料' }).tap();
  const signature = page.getByLabel('签名');
  expect(await signature.inputValue()).toBe('慢慢来');
  await signature.fill('改一改');
  await page.getByRole('button', { name: '保存' }).tap();
  await expect.poll(() => user.signature).toBe('改一改');
});

test('the row for a promotion code comes once the server tells of it', async () => {
  const { faults } = app.server;
  const prepare = () => faults.fail('GET /api/me/promo-backfill', 500);
  const page = await openTab({ prepare });
  await page.getByTestId('me-row-devices').getByText(/台$/).waitFor();
  faults.clear();
  await page.getByTestId('promo-open').waitFor();
});

test('the line at which agents compact holds when the page is left at once; scrolling past it changes nothing', async () => {
  const { world } = app.server;
  const page = await openTab();
  const line = () => world.account('usr_demo').autoCompactPct;
  const before = line();
  await page.getByTestId('me-row-autoCompact').tap();
  const slider = page.getByRole('slider');
  const { x = 0, y = 0 } = (await slider.boundingBox()) ?? {};
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: ys.map((y) => ({ x: x + 60, y })),
    });
  await touch('touchStart', y + 10);
  for (let way = 10; way <= 120; way += 10) await touch('touchMove', y + 10 - way);
  await touch('touchEnd');
  await expect.poll(() => slider.inputValue()).toBe(`${before}`);

  await slider.press('ArrowLeft');
  await page.reload();
  await expect.poll(line).toBe(before - 1);
});

test('on a tablet the devices stand beside the tab; one is renamed, one deleted', async () => {
  const { faults, world } = app.server;
  faults.delay('/api/devices', 400);
  const page = await openTab({ device: 'pad' });
  const entry = page.getByTestId('me-row-devices').getByRole('button');
  await entry.tap();
  expect(await entry.getAttribute('aria-current')).toBe('true');
  const [used, unused] = ['工作室的台式机', '旧办公室的电脑'].map((name) =>
    page.getByRole('button', { name }),
  );
  await used?.tap();
  await page.getByRole('button', { name: '删除设备…' }).tap();
  await page.getByRole('button', { name: '知道了' }).tap();

  await used?.tap();
  await page.getByRole('button', { name: '改名…' }).tap();
  await page.getByRole('textbox').fill('台式机');
  await page.getByRole('button', { name: '保存' }).tap();
  await page.getByRole('button', { name: /^台式机/ }).waitFor();

  const count = world.devices.size;
  await unused?.tap();
  await page.getByRole('button', { name: '删除设备…' }).tap();
  faults.lose('DELETE /api/devices/:deviceId');
  await page.getByRole('button', { name: '删除', exact: true }).tap();
  await page.getByText('已删除「旧办公室的电脑」').waitFor();
  await unused?.waitFor({ state: 'detached' });
  expect(world.devices.size).toBe(count - 1);
  await page.getByTestId('me-row-theme').tap();
  await entry.getByText('2 台').waitFor();
});

test('a device that goes only after its list was left is no longer counted', async () => {
  const { faults, world } = app.server;
  const mine = () => [...world.devices.values()].filter(({ ownerId }) => ownerId === 'usr_demo');
  const [device] = mine();
  if (!device) throw new Error('no device');
  const spare = { deviceId: 'dev_spare', deviceName: '备用的电脑', selfOnline: false };
  world.devices.set(spare.deviceId, { ...device, ...spare });
  const page = await openTab();
  const entry = page.getByTestId('me-row-devices');
  const { length: count } = mine();
  await entry.getByText(`${count} 台`).waitFor();
  await entry.getByRole('button').tap();
  await page.getByRole('button', { name: spare.deviceName }).tap();
  await page.getByRole('button', { name: '删除设备…' }).tap();
  const letServerDelete = faults.stall('DELETE /api/devices/:deviceId');
  await page.getByRole('button', { name: '删除', exact: true }).tap();
  const counted = page.waitForResponse(/\/api\/devices\?/);
  await page.goBack();
  await counted;
  letServerDelete();
  await entry.getByText(`${count - 1} 台`).waitFor();
});
