import react from '@vitejs/plugin-react';
import { type Browser, chromium } from 'playwright';
import { build, type Rolldown } from 'vite';

/*
 * An answer of 20,000 characters that arrives in 1,000 pieces, on a processor slowed to that of a phone, beside
 * a well-known renderer that reads the whole text again each time. All times are those that the main thread
 * worked, so that they hold on a busy machine too.
 */

const pieces = 1000;
const pieceLength = 20;
const slowdown = 4;

interface BenchPage {
  grow(view: string, length: number): void;
}

const files = await buildPage();
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
});
for (const view of ['react-markdown', 'KelvoMarkdownView']) {
  const { total, updates } = await measure(browser, view);
  const [first = 0, ...rest] = updates;
  rest.sort((a, b) => a - b);
  const share = (part: number) => `${rest[Math.floor(rest.length * part)]?.toFixed(1)} ms`;
  console.log(
    `${view.padEnd(18)} in all ${total.toFixed(0).padStart(6)} ms; first update ${first.toFixed(1)} ms,`,
    `then half of them below ${share(0.5)}, 99 of 100 below ${share(0.99)}`,
  );
}
await browser.close();

async function measure(browser: Browser, view: string) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  await page.route('**/*', (route) => {
    const path = new URL(route.request().url()).pathname;
    if (path === '/') return route.fulfill({ contentType: 'text/html', body: html() });
    const body = files.get(path);
    if (body === undefined) return route.fulfill({ status: 404 });
    const contentType = path.endsWith('.css') ? 'text/css' : 'text/javascript';
    return route.fulfill({ contentType, body });
  });
  await page.goto('http://bench.test/');
  await page.waitForFunction(() => 'grow' in window);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    const ms = (name: string) => (metrics.find((one) => one.name === name)?.value ?? 0) * 1000;
    return {
      all: ms('TaskDuration'),
      update: ms('DevToolsCommandDuration'),
    };
  };

  const updates: number[] = [];
  const begin = await worked();
  let before = begin;
  for (let piece = 1; piece <= pieces; piece++) {
    await page.evaluate(([view, length]) => (window as unknown as BenchPage).grow(view, length), [
      view,
      piece * pieceLength,
    ] as const);
    const now = await worked();
    updates.push(now.update - before.update);
    before = now;
  }
  await page.close();
  return { total: before.all - begin.all, updates };
}

/** The built files by their path. */
async function buildPage(): Promise<Map<string, string>> {
  const output = (await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [react({ compiler: true })],
    build: { write: false, rolldownOptions: { input: 'bench/markdown_page.tsx' } },
  })) as Rolldown.RolldownOutput;
  return new Map(
    output.output.map((file) => [
      `/${file.fileName}`,
      file.type === 'chunk' ? file.code : String(file.source),
    ]),
  );
}

function html(): string {
  const tags = [...files.keys()].map((path) => {
    if (path.endsWith('.css')) return `<link rel="stylesheet" href="${path}">`;
    return path.includes('markdown_page') ? `<script type="module" src="${path}"></script>` : '';
  });
  return `<!doctype html><meta charset="utf-8"><body>${tags.join('')}`;
}
