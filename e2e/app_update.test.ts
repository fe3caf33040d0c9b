import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();
const packageSize = 5_000_000;

interface HostWindow {
  kelvoHost: unknown;
  installed?: number;
  wentToBack?: boolean;
}

/** A host app that can install packages, and a server that offers one. */
async function offer(page: Page, shell: object) {
  const { faults } = app.server;
  faults.answer('/api/desktop/update-android.json', {
    shell: { androidUrl: '/packages/new.apk', ...shell },
  });
  faults.answerPage('/packages/new.apk', '0'.repeat(packageSize));
  await page.addInitScript(() => {
    const host = window as unknown as HostWindow;
    const shared = {
      dir: '/shares/1-a',
      manifest: JSON.stringify({ createdAt: 1, items: [{ kind: 'text', text: '分享来的' }] }),
    };
    const answers: Record<string, (args: { file: File; restore: boolean }) => unknown> = {
      canInstall: () => true,
      apkInfo: () => ({ packageName: 'app', self: 'app', versionName: '0.2.0' }),
      install: ({ file }) => {
        host.installed = file.size;
      },
      moveTaskToBack: () => {
        host.wentToBack = true;
      },
      takePending: ({ restore }) => ({ batches: restore ? [shared] : [] }),
    };
    host.kelvoHost = {
      installsUpdates: true,
      call: async (_: string, method: string, args: never) => answers[method]?.(args),
    };
  });
}

const dialog = (page: Page) => page.getByRole('alertdialog');

test('a new version is fetched and handed to the system', async () => {
  const page = await app.open({ prepare: (page) => offer(page, { version: '0.2.0' }) });
  // What was shared comes first, and an update that can wait does.
  await page.getByTestId('share-close').tap();
  await dialog(page).getByText('新版本 v0.2.0').waitFor();
  await dialog(page).getByRole('button', { name: '更新' }).tap();
  await expect
    .poll(() => page.evaluate(() => (window as unknown as HostWindow).installed))
    .toBe(packageSize);
  await dialog(page).getByRole('button', { name: '稍后' }).tap();
  await page.getByRole('navigation').getByRole('button', { name: '我' }).tap();
  await page.getByTestId('me-row-update').getByText('待安装').waitFor();
});

test.each(['soon', 'late'])(
  'a version that is no longer supported cannot be used on, though what was shared comes %s',
  async (comes) => {
    const required = (page: Page) => dialog(page).getByText('需要更新').waitFor();
    const page = await app.open({
      prepare: async (page) => {
        await offer(page, { minVersion: '0.2.0' });
        if (comes === 'soon') return;
        await page.route(/share_send_sheet/, async (route) => {
          await required(page);
          await route.continue();
        });
      },
    });
    await required(page);
    // Longer than the sheet for it needs to open.
    await page.waitForTimeout(2000);
    await page.goBack();
    await expect
      .poll(() => page.evaluate(() => (window as unknown as HostWindow).wentToBack))
      .toBe(true);
    await page.touchscreen.tap(10, 10);
    await untilStill(page);
    await dialog(page).getByRole('button', { name: '更新' }).waitFor();
  },
);
