import { launchBrowser, openModule, reportFrames, slowDown } from './support/bench_browser';

/* A list of 60 rows whose order changes every 300 ms, each change a glide. */

const browser = await launchBrowser();
const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
await openModule(page, 'bench/list_motion_page.tsx');
await page.waitForFunction('window.shuffle');
await slowDown(page);
await reportFrames(page, '60 rows, 20 changes of order', async () => {
  for (let n = 0; n < 20; n++) {
    await page.evaluate('shuffle()');
    await page.waitForTimeout(300);
  }
});
await browser.close();
