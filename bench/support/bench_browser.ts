import react from '@vitejs/plugin-react';
import { type CDPSession, chromium, type Page } from 'playwright';
import { build, type Rolldown } from 'vite';

/** A phone's processor is about a quarter of a developer's machine. */
export const slowdown = 4;

export function launchBrowser() {
  return chromium.launch({ executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium' });
}

/** From now on the page runs as slowly as on a phone. */
export async function slowDown(page: Page): Promise<CDPSession> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  return devtools;
}

/** Opens a page of its own that consists of one module, built as for production. */
export async function openModule(page: Page, module: string): Promise<void> {
  const built = (await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react({ compiler: true })],
    build: { write: false, rolldownOptions: { input: module } },
  })) as Rolldown.RolldownOutput;
  const files = new Map(
    built.output.map((file) => [`/${file.fileName}`, 'code' in file ? file.code : file.source]),
  );
  const tags = [...files.keys()].map((path) =>
    path.endsWith('.css')
      ? `<link rel="stylesheet" href="${path}">`
      : `<script type="module" src="${path}"></script>`,
  );
  await page.route('**/*', (route) => {
    const { pathname } = new URL(route.request().url());
    const body = pathname === '/' ? `<!doctype html>${tags.join('')}` : files.get(pathname);
    if (body === undefined) return route.fulfill({ status: 404 });
    const kind = pathname.endsWith('.css') ? 'css' : pathname === '/' ? 'html' : 'javascript';
    return route.fulfill({ contentType: `text/${kind}`, body: Buffer.from(body) });
  });
  await page.goto('http://bench.test/');
}

/** Prints how smoothly the page runs while `act` goes on. */
export async function reportFrames(page: Page, name: string, act: () => Promise<unknown>) {
  await page.evaluate(`
    window.seen = { frames: [], tasks: [], on: true };
    new PerformanceObserver((list) => {
      seen.tasks.push(...list.getEntries().map((task) => task.duration));
    }).observe({ type: 'longtask' });
    let last = performance.now();
    requestAnimationFrame(function onFrame(now) {
      seen.frames.push(now - last);
      last = now;
      if (seen.on) requestAnimationFrame(onFrame);
    });
  `);
  await act();
  const { frames, tasks } = await page.evaluate<{ frames: number[]; tasks: number[] }>(
    'seen.on = false, seen',
  );
  const late = frames.filter((ms) => ms > 25).length;
  console.log(
    `${name}: ${frames.length} frames, ${late} late, longest ${Math.max(...frames).toFixed(0)} ms;`,
    `${tasks.length} tasks over 50 ms, longest ${Math.max(0, ...tasks).toFixed(0)} ms`,
  );
}
