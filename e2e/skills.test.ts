/*
 * Uninstalls, restores and installs skills through the member's own page, with the server refusing
 * or losing answers on the way. `openSkills` leads to the list, and the faults decide how the next
 * request ends. A fault given a count of 1 is used up by one request, while one without a count
 * lasts until it is cleared. The page is judged by its messages and by the rows moving between the
 * `on` and `arch` groups.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp, type OpenOptions } from './support/journey_app';
import { tryAgain } from './support/try_again';

const app = journeyApp();

/**
 * Returns right after the last tap, so callers wait for the rows or the error they expect.
 */
async function openSkills(options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await page.getByTestId('me-row-skills').tap();
  return page;
}

/** As much of a zip file as the server looks at: its first entry. */
function zipOf(folder: string): Buffer {
  const name = Buffer.from(`${folder}/SKILL.md`);
  const head = Buffer.alloc(30);
  head.writeUInt32LE(0x04034b50, 0);
  head.writeUInt16LE(name.length, 26);
  return Buffer.concat([head, name, Buffer.alloc(8)]);
}

test('a skill is uninstalled after a refusal, and taken back into use', async () => {
  const { faults } = app.server;
  const page = await openSkills();
  await page.getByTestId('skills-row-on-weekly-report').tap();
  await page.getByTestId('skill-detail-md').getByText('先弄清楚要给谁看').waitFor();
  await page.getByTestId('skill-detail-usage').getByText('阿启').waitFor();
  faults.fail('POST /api/skills/uninstall', 409, { code: 'AGENT_OFFLINE' }, 1);
  // The same taps run twice: the first round uses up the refusal, the second goes through.
  for (const outcome of ['卸载失败：Agent 服务未连接，无法完成操作', '已卸载「周报」']) {
    await page.getByTestId('skill-detail-uninstall').tap();
    await page.getByRole('alertdialog').getByRole('button', { name: '卸载' }).tap();
    await page.getByText(outcome).waitFor();
  }
  await page.getByTestId('skills-row-arch-weekly-report').waitFor();
  await page.getByTestId('skills-row-on-weekly-report').waitFor({ state: 'detached' });

  // The answer to the restore gets lost, yet a single tap must end in success.
  faults.lose('POST /api/skills/restore', 1);
  await page.getByTestId('skills-restore-weekly-report').tap();
  await page.getByText('已恢复「周报」').waitFor();
  await page.getByTestId('skills-row-on-weekly-report').waitFor();
  await page.getByTestId('skills-row-arch-weekly-report').waitFor({ state: 'detached' });
});

test('beside the tab, once the agents can be reached, a skill is installed for one of them', async () => {
  const { faults, world } = app.server;
  faults.fail('GET /api/skills', 409, { code: 'AGENT_OFFLINE' });
  const page = await openSkills({ device: 'pad' });
  await page.getByText('Agent 服务离线，读不到技能').waitFor();
  expect(await page.getByTestId('skills-install').isDisabled()).toBe(true);
  await tryAgain(page.getByRole('button', { name: '重试' }), faults, 'GET /api/skills');
  await page.getByTestId('skills-active').waitFor();

  await page.getByTestId('skills-install').tap();
  const install = page.getByRole('button', { name: '安装', exact: true });
  await install.tap();
  await page.getByText('请先选择 zip 技能包').waitFor();
  // The wait starts before the tap, because a file chooser that opens earlier would be missed. It
  // is awaited only afterwards.
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('skill-install-pick').tap();
  const file = { name: 'quotes.zip', mimeType: 'application/zip', buffer: zipOf('quotes') };
  await (await chooser).setFiles(file);
  await page.getByText('53 B · 点按更换').waitFor();
  await page.getByTestId('skill-install-target').tap();
  await page.getByTestId('sheet-pick-agent:agent_xiaoman').tap();
  await page.getByTestId('skill-install-target').getByText('私有 · 小满').waitFor();
  faults.fail('POST /api/skills/install', 409, { error: '同级已有同名技能' }, 1);
  await install.tap();
  await page.getByText('同级已有同名技能', { exact: true }).waitFor();
  // Its answer is lost, and so is what tells of it at first.
  faults.lose('POST /api/skills/install', 1);
  faults.fail('GET /api/skills', 503);
  await install.tap();
  await page.getByText('技能没有安装：无法连接服务器，请检查网络后重试。').waitFor();
  faults.clear();
  // The skill is already installed by the try whose answer was lost. This one must report success
  // and not a clash of names.
  await install.tap();
  await page.getByText('技能「quotes」已安装').waitFor();
  await page.getByTestId('skills-row-on-quotes').getByText('私有 · 小满').waitFor();
  // The server must have stored the skill for the chosen agent alone, as the row on the page says.
  expect(world.skills.at(-1)).toMatchObject({ level: 'agent', agentId: 'agent_xiaoman' });
});
