import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();

async function openPage(row: string, options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await page.getByTestId(`me-row-${row}`).tap();
  return page;
}

test('a provider is connected, its model tested and changed, and both are deleted', async () => {
  const { faults, world } = app.server;
  const page = await openPage('models');
  await page.getByTestId('models-count').waitFor();
  await page.getByTestId('models-new-provider').tap();
  await page.getByRole('button', { name: '创建' }).tap();
  await page.getByText('请填写厂商名称').waitFor();
  await page.getByTestId('provider-name').fill('我的豆包');
  await page.getByTestId('provider-url').fill('https://bean.example.com/v1');
  const key = page.getByTestId('provider-key');
  await key.fill('sk-secret-4321');
  expect(await key.getAttribute('type')).toBe('password');
  // A tap beside the sheet loses nothing.
  await page.touchscreen.tap(195, 20);
  await key.waitFor({ state: 'detached' });
  await page.getByTestId('models-new-provider').tap();
  faults.fail('POST /api/providers', 503, {}, 1);
  await page.getByRole('button', { name: '创建' }).tap();
  await page.getByText('厂商没有创建：服务器暂时出了问题，请稍后重试。').waitFor();
  faults.lose('POST /api/providers', 1);
  await page.getByRole('button', { name: '创建' }).tap();
  await page.getByText('厂商「我的豆包」已创建').waitFor();
  const [provider, ...others] = [...world.providers.values()].filter(
    ({ name }) => name === '我的豆包',
  );
  expect(others).toEqual([]);
  expect(provider?.apiKey).toBe('sk-secret-4321');
  await key.waitFor({ state: 'detached' });
  await page.getByTestId('models-new-provider').tap();
  expect(await key.inputValue()).toBe('');
  await page.getByRole('button', { name: '关闭', exact: true }).tap();
  await key.waitFor({ state: 'detached' });

  await page.getByTestId(`model-add-${provider?.id}`).tap();
  await page.getByTestId('model-id').fill('bean-pro');
  const address = page.getByTestId('model-base');
  const advanced = page.getByTestId('models-advanced');
  await advanced.tap();
  await address.fill('bean');
  await advanced.tap();
  await page.getByRole('button', { name: '创建' }).tap();
  await expect.poll(() => address.evaluate((field) => field === document.activeElement)).toBe(true);
  await address.fill('');
  await page.getByTestId('model-reasoning').tap();
  await page.getByTestId('model-levels').tap();
  await page.getByTestId('level-high').tap();
  await page.getByTestId('sheet-pick-medium').tap();
  await page.getByTestId('level-high').getByText('medium').waitFor();
  await page.goBack();
  await page.getByTestId('model-levels').getByText('已配置 1 档').waitFor();
  await page.getByRole('button', { name: '创建' }).tap();
  await page.getByText('模型「bean-pro」已创建').waitFor();
  const model = [...(provider?.models.values() ?? [])][0];
  expect(model?.settings).toMatchObject({ thinkingLevelMap: { high: 'medium' } });

  await page.getByTestId(`model-test-${model?.id}`).tap();
  await page.getByText(/^连接正常 · 420ms/).waitFor();
  await page.getByRole('button', { name: '编辑模型 bean-pro' }).tap();
  await page.getByTestId('model-name').fill('豆包');
  await page.getByRole('button', { name: '保存' }).tap();
  await page.getByText(/^连接正常/).waitFor({ state: 'detached' });
  await page.getByTestId('model-name').waitFor({ state: 'detached' });

  await page.getByRole('button', { name: '编辑模型 豆包' }).tap();
  await page.getByTestId('model-delete').tap();
  await page.getByText('此操作不可撤销。').waitFor();
  faults.lose('DELETE /api/providers/:providerId/models/:modelId', 1);
  await page.getByRole('button', { name: '删除', exact: true }).tap();
  await page.getByText('模型已删除').waitFor();
  await page.getByText('还没有模型').waitFor();
  await page.getByRole('button', { name: '编辑厂商 我的豆包' }).tap();
  await page.getByTestId('provider-delete').tap();
  faults.lose('DELETE /api/providers/:providerId');
  await page.getByRole('button', { name: '删除', exact: true }).tap();
  await page.getByText('厂商已删除').waitFor();
  await page.getByRole('button', { name: '编辑厂商 我的豆包' }).waitFor({ state: 'detached' });
  expect(world.providers.has(provider?.id ?? '')).toBe(false);
});

test('changes of a model and its provider wait for the next page until they are saved or given up; no key is stored', async () => {
  const page = await openPage('models');
  const name = page.getByTestId('provider-name');
  const key = page.getByTestId('provider-key');
  const open = async () => {
    await page
      .getByRole('button', { name: /^编辑厂商/ })
      .first()
      .tap();
    await name.waitFor();
  };
  const startAnew = async () => {
    await page.reload();
    await page.getByRole('button', { name: '我', exact: true }).tap();
    await page.getByTestId('me-row-models').tap();
  };
  await open();
  const before = await name.inputValue();
  await name.fill('换了名字');
  await key.fill('sk-secret-4321');
  await startAnew();

  await page
    .getByRole('button', { name: /^编辑模型/ })
    .first()
    .tap();
  await page.getByTestId('model-name').fill('换了模型');
  await startAnew();
  await page
    .getByRole('button', { name: /^编辑模型/ })
    .first()
    .tap();
  expect(await page.getByTestId('model-name').inputValue()).toBe('换了模型');
  await page.getByRole('button', { name: '保存' }).tap();
  await page.getByRole('button', { name: '编辑模型 换了模型' }).waitFor();
  await page.getByTestId('model-name').waitFor({ state: 'detached' });
  await open();
  expect(await name.inputValue()).toBe('换了名字');
  expect(await key.inputValue()).toBe('');
  await page.touchscreen.tap(195, 20);
  await page.getByRole('button', { name: '放弃修改' }).tap();
  await name.waitFor({ state: 'detached' });
  await open();
  expect(await name.inputValue()).toBe(before);
});

test('beside the tab the default line is moved; a refusal moves it back, and an agent follows it again', async () => {
  const { faults, world } = app.server;
  /** The tab's own question comes first. */
  let deliver = () => {};
  const prepare = () => {
    deliver = faults.hold('GET /api/me/auto-compact', 1);
  };
  const page = await openPage('autoCompact', { device: 'pad', prepare });
  const percent = page.getByTestId('ac-value');
  await percent.getByText('80%').waitFor();
  const slider = page.getByTestId('ac-slider');
  faults.fail('PATCH /api/me/auto-compact', 500, {}, 1);
  await slider.press('ArrowLeft');
  await percent.getByText('79%').waitFor();
  await page.getByText('默认压缩线没改成，已恢复').waitFor();
  await percent.getByText('80%').waitFor();
  // What the server does counts, also when nobody hears of it.
  faults.lose('PATCH /api/me/auto-compact', 1);
  await slider.press('ArrowRight');
  const row = page.getByTestId('me-row-autoCompact');
  await row.getByText('81%').waitFor();
  const late = page.waitForEvent('requestfinished', (call) => call.url().includes('auto-compact'));
  deliver();
  await late;
  expect(await row.textContent()).toContain('81%');
  expect(world.account('usr_demo').autoCompactPct).toBe(81);
  faults.lose('PATCH /api/agents/:agentId', 1);
  await page.getByRole('button', { name: '改回默认' }).tap();
  await page.getByText('所有同事都跟随默认').waitFor();
});
