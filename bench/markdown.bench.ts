import { launchBrowser, openModule, slowDown } from './support/bench_browser';

/*
 * An answer of 20,000 characters that arrives in 1,000 pieces, on a processor slowed to that of a phone, beside
 * a well-known renderer that reads the whole text again each time; then one that is nothing but code, which that
 * renderer leaves without colours. All times are those that the main thread worked, so that they hold on a busy
 * machine too.
 */

const pieces = 1000;
const pieceLength = 20;

const browser = await launchBrowser();
for (const answer of ['text', 'code']) {
  for (const view of ['react-markdown', 'KelvoMarkdownView']) await report(view, answer);
}
await browser.close();

async function report(view: string, answer: string): Promise<void> {
  const { total, updates } = await measure(view, answer);
  const [first = 0, ...rest] = updates;
  rest.sort((a, b) => a - b);
  const share = (part: number) => `${rest[Math.floor(rest.length * part)]?.toFixed(1)} ms`;
  console.log(
    `${answer}, ${view.padEnd(18)} in all ${total.toFixed(0).padStart(6)} ms; first update ${first.toFixed(1)} ms,`,
    `then half of them below ${share(0.5)}, 99 of 100 below ${share(0.99)}`,
  );
}

async function measure(view: string, answer: string) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  await openModule(page, 'bench/markdown_page.tsx');
  await page.waitForFunction('window.grow');
  const devtools = await slowDown(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    const ms = (name: string) => (metrics.find((one) => one.name === name)?.value ?? 0) * 1000;
    return { all: ms('TaskDuration'), update: ms('DevToolsCommandDuration') };
  };

  const updates: number[] = [];
  const begin = await worked();
  let before = begin;
  for (let piece = 1; piece <= pieces; piece++) {
    await page.evaluate(`grow('${view}', '${answer}', ${piece * pieceLength})`);
    const now = await worked();
    updates.push(now.update - before.update);
    before = now;
  }
  await page.close();
  return { total: before.all - begin.all, updates };
}
